import type { Language } from '#renderer/text/language.ts'

export interface SlashCommand {
  name: string
  description: Record<Language, string>
  /** What is written for it when it needs more than its name. */
  prefill?: string
  /** Only where the agent answers customers. */
  isForCustomerService?: boolean
}

const SLASH_COMMANDS: SlashCommand[] = [
  {
    name: 'new',
    description: { zh: '清空当前会话历史，开始新对话', en: 'Clear session history and start fresh' },
  },
  {
    name: 'review',
    description: {
      zh: '回顾历史消息（默认 50 轮，最多 100 轮）',
      en: 'Review past messages (default 50 rounds, max 100)',
    },
    prefill: '/review ',
  },
  { name: 'memory', description: { zh: '查看和管理记忆', en: 'View and manage memory' } },
  {
    name: 'merge-memory',
    description: {
      zh: '合并其他智能体的记忆（用法：/merge-memory #智能体名字#）',
      en: 'Merge memory from another agent (usage: /merge-memory #agent name#)',
    },
    prefill: '/merge-memory #',
  },
  {
    name: 'clone',
    description: {
      zh: '克隆历史、记忆、工作提示词、安全边界和项目目录（用法：/clone #智能体名字#）',
      en: 'Clone history, memory, work prompt, security boundaries, and project directory (usage: /clone #agent name#)',
    },
    prefill: '/clone #',
  },
  {
    name: 'reload-path',
    description: { zh: '刷新环境变量（外部安装工具后使用）', en: 'Reload PATH environment variables' },
  },
  {
    name: 'stop',
    description: { zh: '停止当前正在执行的任务', en: 'Stop the current running task' },
    isForCustomerService: true,
  },
]

/** Those that the text can still become. A blank ends the name. */
export function matchSlashCommands(text: string, isCustomerService: boolean): SlashCommand[] {
  // Most texts are none, and some are very long.
  if (!/^\s*\//.test(text)) return []
  const typed = text.trimStart().toLowerCase()
  return SLASH_COMMANDS.filter(
    ({ name, isForCustomerService }) =>
      `/${name}`.startsWith(typed) && (isCustomerService || !isForCustomerService),
  )
}
