import { createLogger } from '#shared/utils/logger.ts'
import { type ParsedLine, type Pipeline, parseCommandLine } from './command-line.ts'
import { type CustomerRules, prepareCommand } from './prepared-command.ts'

const logger = createLogger('SmartKf沙箱')

const SKILL_MANAGER_ACTIONS = ['list', 'info', 'get-env']

// Longer lines are no one's honest question.
const MAX_COMMAND_LENGTH = 32 * 1024
const MAX_COMMANDS = 100
const MAX_WILDCARDS = 50

const FILE_WRITE = '智能客服会话禁止文件写入操作'
const SYNTAX = '智能客服会话禁止使用子 shell 语法'

/**
 * Decides about a tool call in a tab that outside customers drive: no file is written, and only harmless commands and
 * the scripts of the tab's own skills run. Answers why a call is refused.
 */
export function checkCustomerServiceCall(
  toolName: string,
  args: Record<string, unknown>,
  rules: CustomerRules,
): string | undefined {
  switch (toolName) {
    case 'write':
    case 'edit':
      return refuse(toolName, FILE_WRITE)
    case 'bash':
      return checkCommandLine(String(args.command ?? ''), rules)
    case 'skill_manager':
      return checkSkillRequest(args, rules)
    case 'scheduled_task':
      // A task runs outside the sandbox, with all that the user's own agents may do.
      return refuse(toolName, '智能客服会话禁止管理定时任务')
    case 'cross_agent_call':
      // So does the agent that is called.
      return refuse(toolName, '智能客服会话禁止向其他智能体发送消息')
    case 'read_agent_context':
      return args.targetAgentName ? refuse(toolName, '智能客服会话禁止读取其他智能体的对话') : undefined
    case 'memory':
      return args.action === 'merge' || args.updateMainMemory
        ? refuse(toolName, '智能客服会话禁止使用其他智能体的记忆')
        : undefined
    default:
      return undefined
  }
}

function refuse(subject: string, reason: string): string {
  logger.warn(`🚫 拦截 ${subject}`)
  return reason
}

function checkSkillRequest(
  args: Record<string, unknown>,
  { skillWhitelist }: CustomerRules,
): string | undefined {
  const action = String(args.action ?? '')
  if (!SKILL_MANAGER_ACTIONS.includes(action)) {
    return refuse(`skill_manager: ${action}`, `智能客服会话禁止 Skill 管理操作: ${action}`)
  }
  const skill = String(args.name ?? '')
  if (action === 'list' || skillWhitelist.includes(skill)) return undefined
  return refuse(`Skill: ${skill}`, `Skill "${skill}" 不在白名单中`)
}

/** Goes through the line as if each `cd` were carried out. What really runs is checked again in its own folder. */
function checkCommandLine(line: string, rules: CustomerRules): string | undefined {
  const parsed = readCustomerLine(line)
  if ('reason' in parsed) return parsed.reason
  let folder = rules.workspaceDir
  for (const { commands } of parsed.pipelines) {
    for (const command of commands) {
      const prepared = prepareCommand(command, folder, rules)
      if (prepared.kind === 'refused') return refuse(prepared.subject, prepared.reason)
      if (prepared.kind === 'folder' && commands.length === 1) folder = prepared.folder
    }
  }
  return undefined
}

export function readCustomerLine(
  line: string,
): Extract<ParsedLine, { pipelines: unknown }> | { reason: string } {
  const parsed: ParsedLine =
    line.length > MAX_COMMAND_LENGTH ? { problem: 'syntax' } : parseCommandLine(line.trim())
  if ('pipelines' in parsed && !isTooLong(parsed.pipelines)) return parsed
  return 'problem' in parsed && parsed.problem === 'file-write'
    ? { reason: refuse('bash: 重定向', FILE_WRITE) }
    : { reason: refuse('bash: 子 shell 语法', SYNTAX) }
}

function isTooLong(pipelines: readonly Pipeline[]): boolean {
  const commands = pipelines.flatMap((pipeline) => pipeline.commands)
  const wildcards = commands.flatMap(({ words }) => words.filter(({ hasWildcard }) => hasWildcard))
  return commands.length > MAX_COMMANDS || wildcards.length > MAX_WILDCARDS
}
