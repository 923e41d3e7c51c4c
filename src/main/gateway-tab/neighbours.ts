import type { AgentTool } from '#main/agent-loop/contract.ts'

// What the registry needs of parts that aren't built yet, to be replaced here by exports of the real things.

/** Stand-in: there are no scheduled tasks yet, so each request fails. */
export function createScheduledTaskTool(): Pick<AgentTool<{ action: string; taskId: string }>, 'execute'> {
  return {
    execute: async () => ({ content: [{ type: 'text', text: '错误: 定时任务功能尚未提供' }], isError: true }),
  }
}
