/*
 * Turns the state of an update into one icon button, whose icon, label and readiness follow from
 * `status`. It can be clicked to start a download or to retry a failed one, but not during a
 * download or before the restart.
 */
import { Download, LoaderCircle, TriangleAlert } from 'lucide-react'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { fillText } from '#renderer/text/translate.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { UpdateHint } from './use-update-hint.ts'

const TEXTS = {
  zh: {
    available: '下载更新 v{version}',
    downloading: '正在下载更新... {percent}%',
    restarting: '下载完成，正在重启更新',
    error: '下载失败，点击重试',
  },
  en: {
    available: 'Download v{version}',
    downloading: 'Downloading update... {percent}%',
    restarting: 'Download complete, restarting',
    error: 'Download failed. Click to retry',
  },
}
const ICONS = {
  available: Download,
  downloading: LoaderCircle,
  restarting: LoaderCircle,
  error: TriangleAlert,
}

interface UpdateButtonProps {
  hint: UpdateHint
  onDownload: () => void
}

/** Shows only while there is a newer version. */
export function UpdateButton({ hint: { status, percent, version }, onDownload }: UpdateButtonProps) {
  const texts = TEXTS[useLanguage()]
  // 'hidden' has no entry in `TEXTS` or `ICONS`, so this return has to come before both are looked
  // up by status. The label also needs a known version.
  if (status === 'hidden' || version === undefined) return null
  const isBusy = status === 'downloading' || status === 'restarting'
  return (
    <IconButton
      icon={ICONS[status]}
      small
      className={isBusy ? 'busy' : ''}
      label={fillText(texts[status], { version, percent })}
      disabled={isBusy}
      onClick={onDownload}
    />
  )
}
