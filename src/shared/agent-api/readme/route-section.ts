import { bulletList, jsonBlock, table } from './markdown.ts'

/** What the text fills in for the service that shows it. */
export interface RouteValues {
  version: string
  /** Without a slash at the end. */
  baseUrl: string
  /** The schemes that a `callbackUrl` may have, in words. */
  callbackProtocols: string
}

/** Every route is described by the same parts. Texts are Markdown. */
export interface RouteSection {
  route: string
  purpose: string
  /** A token is needed unless it says otherwise. */
  authentication?: string
  parameters?: string
  examples: string[]
  success: string[]
  errors: string[]
  notes: string | string[]
}

export function renderRouteSection(section: RouteSection): string {
  const { route, purpose, authentication, parameters, examples, success, errors, notes } = section
  const parts: [title: string, ...texts: string[]][] = [
    ['用途', purpose],
    ['鉴权', authentication ?? '需要 Bearer Token。'],
    ['请求参数', parameters ?? '无。'],
    ['请求示例', ...examples],
    ['成功响应', ...success],
    ['错误响应', ...errors],
    ['注意事项', typeof notes === 'string' ? notes : bulletList(notes)],
  ]
  return [`## ${route}`, ...parts.flatMap(([title, ...texts]) => [`### ${title}`, ...texts])].join('\n\n')
}

type BodyField = [name: string, type: string, required: string, standard: string, meaning: string]

export function bodyTable(...fields: BodyField[]): string {
  return table(['参数', '类型', '必填', '默认值', '说明'], fields)
}

export function pathTable(name: string, meaning: string): string {
  return table(['位置', '参数', '类型', '必填', '说明'], [['Path', `\`${name}\``, 'string', '是', meaning]])
}

export function errorTable(...errors: [status: number, code: string, trigger: string][]): string {
  return table(
    ['HTTP', 'errorCode', '触发条件'],
    errors.map(([status, code, trigger]) => [`${status}`, `\`${code}\``, trigger]),
  )
}

export const UNAUTHORIZED: [number, string, string] = [401, 'UNAUTHORIZED', 'Token 缺失或错误']

/** What a native route answers, with these fields of its own. */
export function answerBlock(fields: object): string {
  return jsonBlock({ success: true, requestId: 'req_xxxxxxxx', ...fields })
}

/** A shell command that sends the request with its token. */
export function curl(method: string, url: string, body?: object, options = ''): string {
  const command = ['curl', options, method === 'GET' ? '' : `-X ${method}`, url].filter(Boolean).join(' ')
  const lines = [command, '-H "Authorization: Bearer $TOKEN"']
  if (body) {
    const json = JSON.stringify(body, null, 2).replaceAll('\n', '\n  ')
    lines.push('-H "Content-Type: application/json"', `-d '${json}'`)
  }
  return lines.join(' \\\n  ')
}
