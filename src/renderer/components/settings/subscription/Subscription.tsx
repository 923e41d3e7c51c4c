/*
 * Shows the shared key guide as a settings section, with a last step that sends the user to the
 * model settings to paste the key.
 */
import { useLanguage } from '#renderer/text/use-language.ts'
import { ApiKeyGuide } from './ApiKeyGuide.tsx'

const TEXTS = {
  zh: { title: '订阅及付费', lastStep: '4. 粘贴到模型配置中保存即可' },
  en: { title: 'Subscription', lastStep: '4. Paste it in Model Settings and save' },
}

export function Subscription() {
  const texts = TEXTS[useLanguage()]
  return (
    <section className="subscription">
      <h2>{texts.title}</h2>
      <ApiKeyGuide qrCodeSize={160} lastStep={texts.lastStep} />
    </section>
  )
}
