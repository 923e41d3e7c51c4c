/**
 * The addresses that this build of Korvane talks to. Host and page share them, so they are settings of the
 * build: change them here. Our own domain is reserved by RFC 2606 until the build names a real one;
 * no key can reach a stranger's server through it.
 */
export const KORVANE_DOMAIN = 'korvane.example'

/** The hosted model gateway. It must lie on `KORVANE_DOMAIN`. */
export const KORVANE_GATEWAY_HOST = `gateway.${KORVANE_DOMAIN}`
export const KORVANE_GATEWAY_ORIGIN = `https://${KORVANE_GATEWAY_HOST}`
/** The second image gateway, which bills by itself: keep it off the hosted gateway's host and its subdomains. */
export const KORVANE_IMAGE_GATEWAY_ORIGIN = `https://images.${KORVANE_DOMAIN}`
/** Where users look after their accounts at the hosted gateway. */
export const KORVANE_WEBSITE_ORIGIN = `https://www.${KORVANE_DOMAIN}`
/** Where the maker answers questions, in WeChat too. The settings show it as a QR code. */
export const KORVANE_CONTACT_URL = `${KORVANE_WEBSITE_ORIGIN}/contact`
/** Where users of Qwen look after their keys. */
export const QWEN_CONSOLE_URL = 'https://bailian.console.aliyun.com'

export const ANTHROPIC_ORIGIN = 'https://api.anthropic.com'
export const OPENAI_ORIGIN = 'https://api.openai.com'
export const VOLCENGINE_ARK_HOST = 'ark.cn-beijing.volces.com'
export const VOLCENGINE_ARK_ORIGIN = `https://${VOLCENGINE_ARK_HOST}`
export const DASHSCOPE_ORIGIN = 'https://dashscope.aliyuncs.com'
export const DEEPSEEK_ORIGIN = 'https://api.deepseek.com'
export const GOOGLE_GENERATIVE_LANGUAGE_ORIGIN = 'https://generativelanguage.googleapis.com'
export const MINIMAX_ORIGIN = 'https://api.minimaxi.com'
export const OPENROUTER_ORIGIN = 'https://openrouter.ai'

/** True for the domain itself and its subdomains. */
export function isUrlOnDomain(url: string, domain: string): boolean {
  const host = URL.parse(url)?.hostname.toLowerCase()
  return host === domain || host?.endsWith(`.${domain}`) === true
}
