/*
 * Merges the operation families into a single group and binds it to the window in one go. The
 * order of the spreads settles who serves a name that occurs twice: the later family replaces the
 * earlier one. That is why the unavailable operations come first, and a name that no other family
 * claims keeps its entry from there. The desktop's file operations are created here because they
 * need the shell; the other families are ready-made objects.
 */
import { agentApiOperations } from '#main/operations/agent-api.ts'
import { agentPackageOperations } from '#main/operations/agent-packages.ts'
import { connectorOperations } from '#main/operations/connectors.ts'
import { fileDrawerOperations } from '#main/operations/file-drawer.ts'
import { createDesktopFileOperations, fileOperations } from '#main/operations/files.ts'
import { messageOperations } from '#main/operations/messages.ts'
import { modelConfigOperations } from '#main/operations/model-config.ts'
import { profileChoiceOperations } from '#main/operations/profile-choices.ts'
import { providerRoutingOperations } from '#main/operations/provider-routing.ts'
import { settingOperations } from '#main/operations/settings.ts'
import { systemToolOperations } from '#main/operations/system-tools.ts'
import { tabSettingOperations } from '#main/operations/tab-settings.ts'
import { tabOperations } from '#main/operations/tabs.ts'
import { toolConfigOperations } from '#main/operations/tool-config.ts'
import { unavailableOperations } from '#main/operations/unavailable.ts'
import { usageOperations } from '#main/operations/usage.ts'
import { workspaceOperations } from '#main/operations/workspace.ts'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { bindWindow } from './bind-window.ts'

/** Serves all that the page may call. Called once, before there is a window. */
export function registerWindowOperations(shell: DesktopShell): void {
  // Merging comes before binding, so a name shared by two families still gets one handler. Binding
  // family by family would register its channel twice.
  bindWindow(shell, {
    // The families below take their operations' places.
    ...unavailableOperations,
    ...agentApiOperations,
    ...agentPackageOperations,
    ...connectorOperations,
    ...createDesktopFileOperations(shell),
    ...fileDrawerOperations,
    ...fileOperations,
    ...messageOperations,
    ...modelConfigOperations,
    ...profileChoiceOperations,
    ...providerRoutingOperations,
    ...settingOperations,
    ...tabOperations,
    ...tabSettingOperations,
    ...systemToolOperations,
    ...toolConfigOperations,
    ...usageOperations,
    ...workspaceOperations,
  })
}
