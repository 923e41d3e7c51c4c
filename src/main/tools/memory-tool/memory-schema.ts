/*
 * Tells the model how to call the memory tool, through a schema with a description per parameter
 * and a longer text on sections, merging and limits. memory-tool.ts puts both into the tool and
 * looks the chosen action up in its ACTIONS.
 */
import { describeChoices } from '#main/tools/describe-choices.ts'

export type MemoryToolParams = {
  action: string
  userMessage?: string
  deleteContent?: string
  updateMainMemory?: boolean
  sourceTabName?: string
}

/**
 * Just the action is required, because the need for the others depends on it; update and delete
 * refuse a missing text themselves. A choice listed here needs an entry of the same name in
 * ACTIONS, or the call ends in 未知操作.
 */
export const MemoryToolSchema = {
  type: 'object',
  required: ['action'],
  properties: {
    action: describeChoices({
      read: '读取记忆内容',
      update: '更新记忆内容（需要 userMessage 参数）',
      delete: '删除记忆中的指定内容（需要 deleteContent 参数）',
      merge: '合并指定智能体的记忆到当前智能体',
    }),
    userMessage: { type: 'string', description: '用户消息（用于 update 操作）' },
    deleteContent: {
      type: 'string',
      description: '要删除的记忆内容描述（用于 delete 操作）。大模型会根据描述从记忆中移除匹配的条目',
    },
    updateMainMemory: {
      type: 'boolean',
      default: false,
      description:
        '是否同时更新主记忆（用于 update/delete 操作，默认 false）。设为 true 时会同时操作当前智能体记忆和主记忆',
    },
    sourceTabName: {
      type: 'string',
      description: '源智能体名称（用于 merge 操作）。不指定时默认合并主记忆（memory.md）',
    },
  },
}

export const MEMORY_TOOL_DESCRIPTION = `管理智能体的核心记忆。

功能：
- read: 读取当前记忆内容
- update: 更新记忆（自动提炼用户消息和执行结果）
- merge: 合并指定智能体的记忆到当前智能体

记忆分类：
- 角色：智能体的特定专业角色
- 用户习惯：用户的偏好、使用习惯、工作流程和交互方式
- 错误总结：遇到过的错误、解决方案和经验教训
- 备忘事项：用户希望记住的其他任何事物

分类示例：
- "你是一名数据分析师" → 角色
- "我喜欢简短的回答" → 用户习惯
- "这个命令要先激活环境才能运行" → 错误总结
- "每周五下午开例会" → 备忘事项

主记忆更新：
- 默认只更新当前智能体的记忆
- 设置 updateMainMemory=true 可同时更新主记忆和当前智能体记忆
- 主记忆只影响默认智能体，其他智能体使用各自的记忆文件

记忆合并：
- 不指定 sourceTabName 时合并主记忆（memory.md）
- 发生冲突时以当前智能体的记忆为准
- 合并结果会自动去重并重新分类

注意：
- 记忆文件最大 20000 字符
- 内容会自动精简和分类
- 避免记录相近的重复内容
- ⚠️ 严格禁止记录任何名字相关信息（名字由 api_set_name 工具管理）`
