/*
 * Renders two ways to obtain an API key: a QR code for a contact, and numbered steps for applying
 * at a provider's console. The texts follow the current language. The caller supplies the size of
 * the code and the closing step, because where the key gets pasted depends on the place that shows
 * the guide.
 */
import { QRCodeSVG } from 'qrcode.react'
import { useLanguage } from '#renderer/text/use-language.ts'
import { KORVANE_CONTACT_URL, QWEN_CONSOLE_URL } from '#shared/config/endpoints.ts'
import './subscription.css'

const TEXTS = {
  zh: {
    ask: '方式一：扫码咨询 Korvane Token 优惠套餐',
    note: '选择 Korvane 提供商时，可用微信扫描二维码添加联系人，咨询 Token 套餐。',
    qrCode: '扫码咨询 Korvane Token 优惠套餐',
    apply: '方式二：自行申请（以 Qwen 为例）',
    visit: '1. 访问 ',
    steps: ['2. 进入控制台 →「API-KEY 管理」', '3. 创建 API-KEY，复制密钥'],
  },
  en: {
    ask: 'Option 1: Scan to Ask About Korvane Token Plans',
    note: 'If you choose Korvane as the provider, scan the QR code with WeChat to add our contact and ask about token plans.',
    qrCode: 'Ask about Korvane Token plans via WeChat',
    apply: 'Option 2: Apply Yourself (e.g. Qwen)',
    visit: '1. Visit ',
    steps: ['2. Go to Console → "API-KEY Management"', '3. Create an API-KEY and copy the key'],
  },
}

interface ApiKeyGuideProps {
  /** In pixels. */
  qrCodeSize: number
  /**
   * Already translated, and with its own number: the texts above end at "3.", so this one starts
   * with "4.". It must differ from the other steps, since the step text is also the React key.
   */
  lastStep: string
}

/** The two ways to a key for a model. */
export function ApiKeyGuide({ qrCodeSize, lastStep }: ApiKeyGuideProps) {
  const texts = TEXTS[useLanguage()]
  return (
    <div className="api-key-guide">
      <h3>{texts.ask}</h3>
      <p>{texts.note}</p>
      <QRCodeSVG value={KORVANE_CONTACT_URL} size={qrCodeSize} marginSize={2} title={texts.qrCode} />
      <hr />
      <h3>{texts.apply}</h3>
      <ol>
        <li>
          {texts.visit}
          <span className="address">{QWEN_CONSOLE_URL}</span>
        </li>
        {[...texts.steps, lastStep].map((step) => (
          <li key={step}>{step}</li>
        ))}
      </ol>
    </div>
  )
}
