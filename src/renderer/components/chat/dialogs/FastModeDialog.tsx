/*
 * Shows a switch that takes effect at once, without a save button. The value belongs to the page:
 * a change is first reported through onChange, then sent to the host, and reported back the other
 * way if the host fails. Only the error text is kept here.
 */
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import { Switch } from '#renderer/components/ui/Switch.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { saveForTabs } from './agent-dialog.ts'

const TEXTS = {
  zh: {
    title: '问答模式',
    explanation: '开启后不加载工具详细描述和 Agent 详细指令，大幅减少 Token 消耗，适合简单任务、问答场景。',
    enable: '启用问答模式',
  },
  en: {
    title: 'Q&A Mode',
    explanation:
      'When enabled, detailed tool descriptions and agent instructions are skipped, significantly reducing token usage. Suitable for simple tasks and Q&A.',
    enable: 'Enable Q&A Mode',
  },
}

interface FastModeDialogProps {
  tabId: string
  isEnabled: boolean
  /** Tells the page; the host is told here. */
  onChange: (tabId: string, isEnabled: boolean) => void
  onClose: () => void
}

export function FastModeDialog({ tabId, isEnabled, onChange, onClose }: FastModeDialogProps) {
  const texts = TEXTS[useLanguage()]
  const [error, setError] = useState<string>()
  // Runs with the wanted value. Switching on calls onChange with true, and if saving then fails,
  // with false, beside the reason.
  const change = async (isWanted: boolean) => {
    setError(undefined)
    // Comes before the wait so that the switch moves right away, as isEnabled is all it shows.
    onChange(tabId, isWanted)
    try {
      // Saves for this one agent only, unlike the settings shared by several chats.
      await saveForTabs([tabId], (id) => ApiClient.setTabFastMode(id, isWanted))
    } catch (error) {
      onChange(tabId, !isWanted)
      setError(getErrorMessage(error))
    }
  }
  return (
    <Dialog layerId="tab-dialogs" className="fast-mode-dialog" title={texts.title} onClose={onClose}>
      <p>{texts.explanation}</p>
      <div className="row">
        <span className="grow">{texts.enable}</span>
        <Switch label={texts.enable} checked={isEnabled} onChange={change} />
      </div>
      {error && <Notice kind="error">{error}</Notice>}
    </Dialog>
  )
}
