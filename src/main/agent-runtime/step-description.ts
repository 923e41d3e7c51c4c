/**
 * Turns a tool's name and arguments into one short line of text. A switch over the tool name hands
 * browser calls on to a second switch over the action, and page actions to a third over the kind.
 * Argument values are untyped, so paths, commands, addresses and selectors pass through one helper
 * that lets only non-empty strings by.
 */
type Arguments = Record<string, unknown>

/** What a tool call does, in a few Chinese words. */
export function generateStepDescription(toolName: string, args: Arguments | undefined): string {
  // Missing arguments skip the switch, so even `browser` gets the generic line then.
  const description = args && describeCall(toolName, args)
  return description ?? `执行工具: ${toolName}`
}

function describeCall(toolName: string, args: Arguments): string | undefined {
  switch (toolName) {
    case 'read':
      return `读取文件: ${firstText(args.path) || '未知文件'}`
    case 'write':
      return `写入文件: ${firstText(args.path) || '未知文件'}`
    case 'edit':
      return `编辑文件: ${firstText(args.path) || '未知文件'}`
    case 'bash': {
      const command = firstText(args.command, args.cmd)
      return `执行命令: ${command.length > 50 ? `${command.slice(0, 50)}...` : command}`
    }
    case 'browser':
      return describeBrowserAction(args)
  }
  return undefined
}

function describeBrowserAction(args: Arguments): string {
  const address = firstText(args.targetUrl, args.url)
    .replace(/^https?:\/\//, '')
    .replace(/\/$/, '')
  switch (args.action) {
    case 'start':
      return '启动浏览器'
    case 'open':
      return `打开网页: ${address}`
    case 'navigate':
      return `导航到: ${address}`
    case 'snapshot':
      return '获取页面快照'
    case 'act':
      return describePageAction((args.request ?? {}) as Arguments)
    case 'wait':
      // `||` lets a zero `timeoutMs` fall through to `timeout`. Seconds are rounded down: 2500
      // gives 2.
      return `等待 ${Math.floor(Number(args.timeoutMs || args.timeout || 0) / 1000)} 秒`
    case 'screenshot':
      return '截取屏幕截图'
    case 'saveScreenshot':
      // `shots/` splits into `shots` and an empty last part, which selects the fallback.
      return `保存截图: ${firstText(args.path).split('/').at(-1) || '截图'}`
    case 'close':
      return '关闭浏览器'
    default:
      return `浏览器操作: ${args.action}`
  }
}

function describePageAction({ kind, selector }: Arguments): string {
  switch (kind) {
    case 'click': {
      const target = firstText(selector)
      return target.startsWith('@') ? '点击元素' : `点击: ${target}`
    }
    case 'type':
      return '输入文本'
    case 'scroll':
      return '滚动页面'
    default:
      return '执行页面操作'
  }
}

function firstText(...candidates: unknown[]): string {
  // Never undefined, so callers can chain string methods on the result.
  return candidates.find((value): value is string => typeof value === 'string' && value !== '') ?? ''
}
