import type { ComponentType } from 'react'
import type { RightPanel } from './use-right-panel-state.ts'

/** What can be opened beside the conversation. A panel that isn't built yet is missing, and with it its button. */
export const PANELS: Partial<Record<RightPanel, ComponentType<{ onClose: () => void }>>> = {}
