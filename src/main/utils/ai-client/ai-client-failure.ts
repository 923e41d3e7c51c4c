import { KORVANE_WEBSITE_ORIGIN } from '#shared/config/endpoints.ts'

/** A service refused the request, or its answer holds nothing. */
export class ServiceFailure extends Error {
  /** The HTTP status and the error's own codes. */
  readonly codes: readonly (string | number | undefined)[]
  /** The same request would meet it again. */
  readonly isLasting: boolean

  constructor(message: string, codes: ServiceFailure['codes'], isLasting: boolean) {
    super(message)
    this.codes = codes
    this.isLasting = isLasting
  }
}

export const TIMEOUT_MESSAGE = 'API 请求超时，请检查网络连接'

/** Numbers count only as codes: in a text, a port or an id may hold the same digits. */
const EXPLANATIONS: readonly { codes: (string | number)[]; words: RegExp; text: string }[] = [
  {
    codes: [401, 'invalid_api_key', 'authentication_error', 'UNAUTHENTICATED', 'API_KEY_INVALID'],
    words: /Unauthorized|API key not valid/,
    text: 'API Key 无效，请在系统设置中检查配置',
  },
  {
    codes: [404, 'model_not_found'],
    words: /Not Found/,
    text: '模型不存在，请在系统设置中检查模型 ID',
  },
  { codes: [], words: /timeout/, text: TIMEOUT_MESSAGE },
  {
    codes: [403],
    words: /额度不足|quota/,
    text: `API Key 额度不足，请访问 ${KORVANE_WEBSITE_ORIGIN} 查看详情`,
  },
]

/** What the user can do about it, if that is known. */
export function explainFailure(codes: ServiceFailure['codes'], reason: string): string | undefined {
  return EXPLANATIONS.find(
    (explanation) =>
      explanation.words.test(reason) || codes.some((code) => code && explanation.codes.includes(code)),
  )?.text
}
