import { useCallback, useState } from 'react'
import { getKeptState, setKeptState } from '#renderer/state/kept-state.ts'
import { PANELS } from './panels.ts'

/** What is open beside the conversation. */
export type RightPanel = 'files' | 'knowledge'

const KEPT_NAME = 'right-panel'
/** The knowledge base's own place in the address. */
const KNOWLEDGE_PARAMETERS = ['group', 'document', 'index']

interface RightPanelState {
  openPanel: RightPanel | undefined
  showPanel: (panel: RightPanel | undefined) => void
}

/** The page's address names the open panel, so that it can be linked to. */
export function useRightPanelState(): RightPanelState {
  const [openPanel, setOpenPanel] = useState(() =>
    toPanel(new URLSearchParams(location.search).get('panel') ?? getKeptState(KEPT_NAME)),
  )
  const showPanel = useCallback((panel: RightPanel | undefined) => {
    setOpenPanel(panel)
    setKeptState(KEPT_NAME, panel)
    updatePanelUrl(panel)
  }, [])
  return { openPanel, showPanel }
}

function toPanel(value: unknown): RightPanel | undefined {
  return (value === 'files' || value === 'knowledge') && PANELS[value] ? value : undefined
}

function updatePanelUrl(panel: RightPanel | undefined): void {
  const url = new URL(location.href)
  if (panel) url.searchParams.set('panel', panel)
  else url.searchParams.delete('panel')
  if (panel !== 'knowledge') for (const name of KNOWLEDGE_PARAMETERS) url.searchParams.delete(name)
  history.replaceState(history.state, '', url)
}
