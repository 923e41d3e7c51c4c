/*
 * Builds the chat messages that ask a model to rewrite a memory: with a new fact in it, merged
 * with another memory, or with some entries taken out. Nothing is sent from here; memory-tool.ts
 * sends the messages and puts the answer in place of the old text. That is why the prompts ask for
 * the complete memory without any explanation around it.
 */
import type { AiMessage } from '#main/utils/ai-client/ai-client-request.ts'

/**
 * Inserted at the start of a line in two prompts, so the first entry needs the same three-space
 * indent as the others.
 */
const SECTIONS = `   - 角色：智能体的特定专业角色（如法律专家、数据挖掘专家、前端开发专家等）
   - 用户习惯：用户的偏好、使用习惯、工作流程、常用的 skill 或 tool 及其使用方式、需要的交互方式等
   - 错误总结：之前遇到的错误和解决方案、出错并纠正后的经验教训
   - 备忘事项：用户希望记住的其他任何事物（不属于上述分类）`

const NO_NAMES = '严格禁止记录任何名字相关信息（包括智能体的名字和用户的名字），名字由 api_set_name 工具管理'

/** Asks for the whole memory with a new fact in it. */
export function createRefineRequest(memory: string, userMessage: string): AiMessage[] {
  return [
    {
      role: 'system',
      content: '你是一个记忆管理助手，负责提炼和更新核心记忆。输出格式必须是 Markdown。',
    },
    {
      role: 'user',
      content: `你是一个记忆管理助手，负责提炼和更新用户的核心记忆。

当前记忆内容：
"""
${memory}
"""

用户说：
"""
${userMessage}
"""

任务：
1. 分析用户希望记住什么
2. 把新信息提炼成一个要点，不超过 50 字
3. 检查是否与现有记忆冲突：冲突时用新信息替换旧信息，补充时合并到原有要点，重复时不再添加
4. 把要点归入以下四个分类之一：
${SECTIONS}
5. 保持记忆文件原有的结构和格式
6. 确保总长度不超过 5000 字符
7. ${NO_NAMES}
8. 分类示例：
   - "你是一名法律专家" → 角色
   - "回答尽量简短" → 用户习惯
   - "写周报时先用表格列出数据" → 用户习惯
   - "上次安装失败是因为没有切换镜像源" → 错误总结
   - "不要再用已经废弃的接口" → 错误总结
   - "项目在每月 15 日发布" → 备忘事项
9. 角色冲突示例：现有角色是"法律专家"，用户说"你现在是前端开发专家"，则只保留"前端开发专家"；同时保留两个角色是错误的
10. 输出前对整个文件做一次全局去重和冲突检查

直接输出更新后的完整记忆文件内容，不要解释。`,
    },
  ]
}

/** Asks for one memory made of two, in which the agent's own facts win. */
export function createMergeRequest(memory: string, sourceMemory: string): AiMessage[] {
  // The order of the arguments matters: the conflict rules favour the first memory, so swapping
  // them would let the source win.
  return [
    {
      role: 'system',
      content: '你是一个记忆管理助手，负责合并两个记忆文件并解决冲突。输出格式必须是 Markdown。',
    },
    {
      role: 'user',
      content: `你是一个记忆管理助手，负责合并两个记忆文件。

当前智能体的记忆：
"""
${memory}
"""

源智能体的记忆：
"""
${sourceMemory}
"""

任务：
1. 将两个记忆文件合并成一个
2. 处理冲突：事实冲突时（如角色定义不同）保留当前智能体的内容，互补的内容合并，重复的内容只保留表述更清晰的一条
3. 对合并后的全部内容去重
4. 将所有内容归入以下四个分类：
${SECTIONS}
5. 保持记忆文件原有的结构和格式
6. 确保总长度不超过 20000 字符
7. ${NO_NAMES}

冲突处理规则：
- 当前智能体记忆优先级 > 源智能体记忆优先级
- 当前智能体已明确定义的角色保持不变
- 当前智能体已明确的用户习惯保持不变
- 源智能体的内容只作补充，不得覆盖当前智能体的核心内容

直接输出合并后的完整记忆文件内容，不要解释。`,
    },
  ]
}

/** Asks for the memory without the entries that fit a description. */
export function createDeleteRequest(memory: string, deleteContent: string): AiMessage[] {
  // Rule 4 keeps the heading of an emptied section, so the answer still has text after its last
  // entry goes; askForMemory refuses a blank one.
  return [
    { role: 'system', content: '你是一个记忆管理助手，负责从记忆文件中精确删除指定内容。' },
    {
      role: 'user',
      content: `你是一个记忆管理助手。请从以下记忆内容中删除与用户描述匹配的条目。

用户要求删除的内容：${deleteContent}

当前记忆内容：
${memory}

规则：
1. 只删除与用户描述匹配的条目，保留其他所有内容
2. 如果某个条目部分匹配，只删除匹配的部分
3. 保持原有的 Markdown 格式和 Section 结构
4. 如果删除后某个 Section 为空，保留 Section 标题
5. 直接输出修改后的完整记忆内容，不要添加任何解释`,
    },
  ]
}
