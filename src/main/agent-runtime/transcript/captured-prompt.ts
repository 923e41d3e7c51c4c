/*
 * Writes the request given to a model into one Markdown file in the workspace: its prompts, tools,
 * conversation and token statistics. The write is put off by a timer, and the function handed back
 * brings it forward; whichever comes first does the work and the other does nothing. The tab's
 * settings are read at that moment and supply the work prompt. Messages are formatted for reading,
 * while their tokens are estimated from the unformatted content.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { AgentTool, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { describeProjectFolder } from '#main/agent-runtime/prompt/work-prompt.ts'
import { ensureDirectoryExists, PRIVATE_FOLDER } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'
import { estimateTextTokens } from '#main/utils/token-estimator.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'

export interface CapturedRequest {
  sessionId: string
  modelId: string
  /**
   * Without it, or with 0, the file shows N/A and leaves out the usage.
   */
  contextWindow?: number
  systemPrompt: string
  tools: readonly AgentTool[]
  /** The transcript as it is sent, before the new message. */
  messages: readonly TranscriptMessage[]
  newMessage: string
}

/** Long enough for the request to leave, which the writing would hold up. */
const WRITING_DELAY_MS = 100

/** Has the request written while the model works on it. The answer's function does it at once, unless it's done. */
export function captureRequest(request: CapturedRequest): () => void {
  // The request is read when it is written, not now, so its arrays must not be changed until then.
  const timer = setTimeout(finish, WRITING_DELAY_MS)
  let isWritten = false
  function finish() {
    if (isWritten) return
    // Set before the saving, so a second call can't write again, and a failed write isn't repeated
    // either.
    isWritten = true
    clearTimeout(timer)
    saveCapturedPrompt(request)
  }
  return finish
}

/**
 * Writes the request into a file of the workspace, for people who want to know what the model was given. There is
 * one file for all tabs. Never fails.
 */
export function saveCapturedPrompt(request: CapturedRequest): void {
  // The formatting is inside as well, since a value that JSON can't hold, such as a circular one,
  // makes it throw.
  try {
    const store = SystemConfigStore.getInstance()
    const workspaceDir = expandUserPath(store.getWorkspaceSettings().workspaceDir)
    const folder = path.join(workspaceDir, '.korvane', 'debug')
    ensureDirectoryExists(folder, PRIVATE_FOLDER)
    const text = formatCapturedPrompt(request, store.getTabConfig(request.sessionId))
    // Replaces what the last request left, so the file holds one request and doesn't grow with the
    // conversation's turns.
    writeFileSync(path.join(folder, 'captured-prompt.md'), text)
  } catch {
    // The answer matters more than its record.
  }
}

function formatCapturedPrompt(request: CapturedRequest, tab: TabConfig | null): string {
  const { sessionId, modelId, messages, newMessage } = request
  // A prompt of nothing but spaces counts as missing. The text chosen here also goes to the
  // statistics, so they fit what the file shows.
  const systemPrompt = request.systemPrompt.trim() ? request.systemPrompt : '[系统提示词未初始化]'
  const tools = request.tools.map(({ name, description, parameters }) => ({ name, description, parameters }))
  const workPrompt = formatWorkPrompt(tab)
  // The system prompt has its own section above, so it isn't repeated here. The statistics still
  // get the unfiltered messages.
  const conversation = messages.filter((message) => message.role !== 'system')
  return [
    '# Captured Prompt\n',
    `生成时间: ${new Date().toISOString()}\nSession ID: ${sessionId}\nModel: ${modelId}\n`,
    `## System Prompt\n\n${fence(systemPrompt)}`,
    `## Tools\n\n${jsonFence(tools)}`,
    ...(workPrompt ? [`## Work Prompt (transformContext)\n\n${fence(workPrompt)}`] : []),
    '## Messages\n',
    ...conversation.map(formatMessage),
    `## New User Message\n\n${fence(newMessage)}`,
    `## Statistics\n\n${formatStatistics({ ...request, systemPrompt }, tab?.workPrompt)}\n`,
  ].join('\n')
}

/**
 * The line break at the end, together with the one that joins the sections, makes the blank line
 * between them.
 */
const fence = (text: string) => `\`\`\`\n${text}\n\`\`\`\n`
const jsonFence = (value: unknown) => `\`\`\`json\n${JSON.stringify(value, null, 2)}\n\`\`\`\n`

function formatWorkPrompt(tab: TabConfig | null): string {
  // Either part may be missing, and without a tab both are; an empty result leaves the whole
  // section out of the file.
  const folder = tab?.boundFolder ? `${describeProjectFolder(tab.boundFolder)}\n\n` : ''
  return folder + (tab?.workPrompt ?? '')
}

function formatMessage({ role, content }: TranscriptMessage): string {
  // Plain text becomes a single text part, so both forms of content take the same path.
  const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content
  const blocks = parts.map((part) => {
    // Notices are taken off for the reader, though the token estimate still counts them.
    if (part.type === 'text') return fence(removeAppendedNotices(part.text))
    return `${part.type === 'toolCall' ? '**Tool Call:**' : '**Other:**'}\n${jsonFence(part)}`
  })
  return [`### ${role}\n`, ...blocks].join('\n')
}

function formatStatistics(request: CapturedRequest, workPrompt: string | undefined): string {
  const { messages, contextWindow } = request
  const countOf = (role: TranscriptMessage['role']) =>
    messages.filter((message) => message.role === role).length
  const users = countOf('user')
  const assistants = countOf('assistant')
  const tokens = {
    '系统提示词 Token': estimateTextTokens(request.systemPrompt),
    '历史消息 Token': messages.reduce((sum, message) => sum + estimateContentTokens(message), 0),
    '新消息 Token': estimateTextTokens(request.newMessage),
    '工具定义 Token': estimateTextTokens(JSON.stringify(request.tools)),
    '工作提示词 Token': estimateTextTokens(workPrompt),
  }
  const total = Object.values(tokens).reduce((sum, count) => sum + count, 0)
  const group = (count: number) => count.toLocaleString('en-US')
  // A round needs both sides: three questions with two answers make 2, and two questions with five
  // answers, as tool calls cause, make 2 as well. With a window of 128,000 tokens, a total of
  // 3,200 gives a usage of 2.50%.
  const lines = {
    对话轮数: `${Math.min(users, assistants)} 轮`,
    用户消息数: `${users} 条`,
    助手消息数: `${assistants} 条`,
    ...Object.fromEntries(Object.entries(tokens).map(([label, count]) => [label, group(count)])),
    '总 Token 数': group(total),
    模型上下文窗口: contextWindow ? group(contextWindow) : 'N/A',
    ...(contextWindow && { 上下文使用率: `${((total / contextWindow) * 100).toFixed(2)}%` }),
  }
  return Object.entries(lines)
    .map(([label, value]) => `- **${label}**: ${value}\n`)
    .join('')
}

function estimateContentTokens({ role, content }: TranscriptMessage): number {
  // Counted already as the request's system prompt.
  if (role === 'system') return 0
  if (typeof content === 'string') return estimateTextTokens(content)
  // Takes the JSON of each part, so that a tool call's name and arguments count too, not text
  // alone.
  return content.reduce((sum, part) => sum + estimateTextTokens(JSON.stringify(part)), 0)
}
