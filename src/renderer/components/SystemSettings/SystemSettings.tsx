import { memo } from 'react'
import { UnsavedChangesProvider } from '#renderer/components/UnsavedChangesProvider/UnsavedChangesProvider.tsx'
import { ShortcutLayerOwner } from '#renderer/shortcuts/use-shortcuts.ts'
import { SETTINGS_LAYER_ID, SystemSettingsDialog, type SystemSettingsProps } from './SystemSettingsDialog.tsx'

/** All settings. The commands that open them work as long as the page lives, also while the dialog is open. */
export const SystemSettings = memo(function SystemSettings(props: SystemSettingsProps) {
  return (
    <ShortcutLayerOwner value={SETTINGS_LAYER_ID}>
      <UnsavedChangesProvider>
        <SystemSettingsDialog {...props} />
      </UnsavedChangesProvider>
    </ShortcutLayerOwner>
  )
})
