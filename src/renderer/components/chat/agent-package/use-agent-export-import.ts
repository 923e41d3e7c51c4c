/*
 * Runs the export and import of agents from the choice of a file to the closing notice, and tells
 * through two flags which of them is busy. On the desktop the host's dialogs supply paths; in the
 * browser an export ends as a download, and an import reads the chosen file into the request. Both
 * handlers share one stop mark, which they clear at the start and look at after each wait that a
 * stop could fall into. The caller passes `close`, and the handlers decide whether and when the
 * dialog goes.
 */
import { useRef, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { getBridge, getHostChannels, isDesktopMode } from '#renderer/client/host.ts'
import { toDataAddress } from '#renderer/client/image-data.ts'
import { downloadFile } from '#renderer/client/web/download-file.ts'
import type { ChatWindowProps } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { sleep } from '#shared/utils/waiting.ts'

const TEXTS = {
  zh: {
    exported: '导出成功',
    exportedTo: '已导出到: ',
    exportFailed: '导出失败',
    exportFailure: '导出失败',
    imported: '导入成功',
    skipped: '以下 Skill 已存在，已跳过导入：',
    importFailed: '导入失败',
    importFailure: '导入失败',
  },
  en: {
    exported: 'Export Successful',
    exportedTo: 'Exported to: ',
    exportFailed: 'Export Failed',
    exportFailure: 'Export failed',
    imported: 'Import Successful',
    skipped: 'The following Skills already exist and were skipped:',
    importFailed: 'Import Failed',
    importFailure: 'Import failed',
  },
}

/** The page shows the new agent in its list before it is opened. */
const SWITCH_DELAY = 100

export interface ExportChoice {
  skillNames: string[]
  includeMemory: boolean
  includeHistory: boolean
  includeProjectDirectory: boolean
  /** Empty for an archive that anybody can open. */
  password: string
}

/** Brings agents out and in. What has begun goes on when its dialog is closed, and still tells how it ended. */
export function useAgentExportImport({ tabs, onTabClick }: Pick<ChatWindowProps, 'tabs' | 'onTabClick'>) {
  const texts = TEXTS[useLanguage()]
  const confirm = useConfirm()
  const [exportingAgent, setExportingAgent] = useState(false)
  const [importingAgent, setImportingAgent] = useState(false)
  // A ref and not state, because a handler that is already running must see a stop that comes
  // after it began. State would give it the value from the render in which it started.
  const isStopped = useRef(false)
  const tell = (title: string, message: string) => confirm({ title, message, isNotice: true })

  /** Nothing is left of what was stopped, and its dialog stays for another try. */
  const stopAgentPackages = () => {
    // Set before the host is told, so that the mark is there by the time the ended request
    // answers.
    isStopped.current = true
    void getHostChannels().invoke('page:stop-agent-packages')
  }

  const handleExportAgent = async (tabId: string, choice: ExportChoice, close: () => void) => {
    const { skillNames, password, ...included } = choice
    const title = tabs.find(({ id }) => id === tabId)?.title || 'Agent'
    // Characters that file systems refuse become underscores: "Q/A: x" gives "Q_A_ x-agent.zip".
    const fileName = `${title.replace(/[/\\:*?"<>|]/g, '_')}-agent.zip`
    isStopped.current = false
    setExportingAgent(true)
    try {
      const place = isDesktopMode() ? await getBridge().showSaveDialog(fileName) : undefined
      // A cancelled dialog brings no error and ends the attempt silently; a real error is told
      // first. Either way `close` isn't called, so the choices stay for another try.
      if (place && !place.success) {
        if (place.error) await tell(texts.exportFailed, place.error)
        return
      }
      // The stop may have come while the save dialog was open, when no export had been requested
      // yet.
      if (isStopped.current) return
      const options = { ...included, password: password || undefined, savePath: place?.path }
      const answer = await ApiClient.exportAgent(tabId, skillNames, options)
      // Only a failed answer is kept quiet after a stop. An export that was finished before the
      // stop took effect is still reported as done.
      if (!answer.success && isStopped.current) return
      if (!answer.success) await tell(texts.exportFailed, answer.error || texts.exportFailure)
      else if (place) await tell(texts.exported, texts.exportedTo + answer.savedPath)
      else await downloadFile(`/api/skills/download?path=${encodeURIComponent(answer.zipPath)}`, fileName)
      // Reached after a reported failure as well as after a success, and only once the notice has
      // been answered.
      close()
    } catch (error) {
      console.error('导出智能体 失败:', error)
      await tell(texts.exportFailed, texts.exportFailure)
      close()
    } finally {
      // Runs for the early returns too. Without it a cancelled or stopped attempt would leave the
      // dialog busy.
      setExportingAgent(false)
    }
  }

  const handleImportAgent = async (password: string, close: () => void) => {
    isStopped.current = false
    setImportingAgent(true)
    try {
      const archive = await (isDesktopMode() ? chooseArchive() : readArchive())
      // Nothing was chosen, or the stop came while the user was choosing. The dialog stays open.
      if (!archive || isStopped.current) return
      const answer = await ApiClient.importAgent({ ...archive, password: password || undefined })
      if (!answer.success && isStopped.current) return
      // Thrown so that a refused import and an error from the file dialog end in the same notice.
      // `close` is skipped, so the password can be corrected.
      if (!answer.success) throw new Error(answer.error || texts.importFailure)
      close()
      await sleep(SWITCH_DELAY)
      onTabClick(answer.tab.id)
      if (answer.skippedSkills.length > 0) {
        await tell(texts.imported, `${texts.skipped}\n${answer.skippedSkills.join(', ')}`)
      }
    } catch (error) {
      await tell(texts.importFailed, (error as Error | undefined)?.message || texts.importFailure)
    } finally {
      setImportingAgent(false)
    }
  }

  return { exportingAgent, handleExportAgent, importingAgent, handleImportAgent, stopAgentPackages }
}

/** Nothing when the user chose none. */
async function chooseArchive(): Promise<{ zipPath: string } | undefined> {
  const answer = await getBridge().showOpenZipDialog()
  if (answer.success) return { zipPath: answer.path }
  if (answer.error) throw new Error(answer.error)
  return undefined
}

async function readArchive(): Promise<{ zipData: string; fileName: string } | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = '.zip'
  const file = await new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0])
    // Without this a cancelled choice would never settle the promise, and the import would stay
    // marked as running.
    input.oncancel = () => resolve(undefined)
    input.click()
  })
  if (!file) return undefined
  // Keeps what follows the first comma of the data address: "data:application/zip;base64,AAAA"
  // gives "AAAA". Without a comma the data is an empty string.
  const [, zipData = ''] = (await toDataAddress(file)).split(',')
  return { zipData, fileName: file.name }
}
