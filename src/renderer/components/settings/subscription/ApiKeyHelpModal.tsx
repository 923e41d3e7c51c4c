/*
 * Wraps the shared key guide in a dialog, with a smaller QR code and a last step that tells the
 * user to paste the key right where the dialog was opened.
 */
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { ApiKeyGuide } from './ApiKeyGuide.tsx'

const TEXTS = {
  zh: { title: '如何获取 API Key', lastStep: '4. 粘贴到此处保存即可' },
  en: { title: 'How to Get an API Key', lastStep: '4. Paste it here and save' },
}

export function ApiKeyHelpModal({ onClose }: { onClose: () => void }) {
  const texts = TEXTS[useLanguage()]
  return (
    <Dialog layerId="api-key-help" className="api-key-help" title={texts.title} onClose={onClose}>
      <ApiKeyGuide qrCodeSize={140} lastStep={texts.lastStep} />
    </Dialog>
  )
}
