/*
 * Delivers a message from one agent to another and reports back as soon as it is handed over. The
 * target is looked up by name, the text gets a line naming the sender, and the gateway then
 * handles it like a message sent to the target's tab. Problems up to the handover become a failed
 * result for the caller. Those that come later can only be logged, since the caller has its answer
 * by then.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { requireGateway } from '#main/base/gateway-slot.ts'
import { getMcpInvocationSource } from '#main/base/mcp-invocation-source.ts'
import { createFailedResult } from '#main/tools/failed-result.ts'
import { findAgentByName } from '#main/tools/find-agent.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'

const logger = createLogger('Cross Agent Call')

const DESCRIPTION = '向其他智能体发送消息。用于多 Agent 协作场景，智能体之间可以互相对话'
/**
 * Goes to the model with each message. It tells the target to reply only when asked, which keeps
 * two agents from answering each other without end, and to take the name for a reply from the
 * sender line.
 */
const REPLY_HINT =
  '[系统提示: 这是来自其他智能体的消息。除非消息中明确要求你回复，否则不需要回复；如需回复，必须使用 cross_agent_call，并将最新一条 [来自 XXX] 中的 XXX 作为目标智能体。]'

type CrossAgentCallParams = { targetAgentName: string; message: string; senderAgentName?: string }

export const CrossAgentCallSchema = {
  type: 'object',
  required: ['targetAgentName', 'message'],
  properties: {
    targetAgentName: {
      type: 'string',
      description: '目标智能体的名称（如"市场分析助理"、"产品经理"等）',
    },
    message: { type: 'string', description: '要发送的消息内容' },
    senderAgentName: {
      type: 'string',
      description: '发送者智能体的名称（由系统自动填充，Agent 无需提供）',
    },
  },
}

export const crossAgentCallToolPlugin: ToolPlugin = {
  metadata: {
    id: 'cross-agent-call',
    name: '跨智能体调用',
    version: '1.0.0',
    description: DESCRIPTION,
    author: 'Korvane',
    category: 'system',
    tags: ['cross-agent', 'agent', 'collaboration'],
    requiresConfig: false,
  },
  create: () => [createCrossAgentCallTool()],
}

/** Sends another agent a message without waiting for its answer. A reply comes as a message of its own. */
function createCrossAgentCallTool(): AgentTool<CrossAgentCallParams> {
  return {
    name: TOOL_NAMES.CROSS_AGENT_CALL,
    label: '跨智能体消息',
    description: DESCRIPTION,
    parameters: CrossAgentCallSchema,
    async execute(_toolCallId, params, signal) {
      try {
        // Returned without an await, which is enough as long as sendToAgent is synchronous. Were
        // it made async, its errors would get past this catch.
        return sendToAgent(params, signal)
      } catch (error) {
        const message = getErrorMessage(error)
        return createFailedResult(`❌ 跨智能体消息失败: ${message}`, message)
      }
    },
  }
}

function sendToAgent(params: CrossAgentCallParams, signal?: AbortSignal) {
  // The fallback name stands in the sender line when none was filled in, and a reply to it would
  // have to find an agent of that name.
  const { targetAgentName, message, senderAgentName: senderName = '未知智能体' } = params
  const gateway = requireGateway()
  // Thrown inside the caller's try, so a cancelled call also comes back as a failed result. Once
  // the message is handed over, the signal has no effect on it.
  if (signal?.aborted) throw new DOMException('跨智能体消息操作被取消', 'AbortError')
  const target = findAgentByName(gateway, targetAgentName)

  // A message "看看报告" from "助理" becomes "[来自 助理]" with the message on the next line. This form is
  // what is displayed, while the model also gets the hint.
  const shown = `[来自 ${senderName}]\n${message}`
  // Deliberately not awaited: the target's turn may take long and may even call back to this
  // agent. The catch keeps a failed turn from becoming an unhandled rejection.
  gateway
    .handleSendMessage(`${shown}\n\n${REPLY_HINT}`, target.id, {
      displayContent: shown,
      // What the caller may not use, it can't have used for it either.
      mcpSource: getMcpInvocationSource(),
    })
    .catch((error) => logger.error('❌ 消息处理失败:', getErrorMessage(error)))
  // Success means handed over, not answered. The name is repeated as the caller wrote it, and the
  // id tells which tab it led to.
  return {
    content: [
      { type: 'text' as const, text: `✅ 消息已发送到 ${targetAgentName}\n\n消息内容：\n${message}` },
    ],
    details: { success: true, targetAgentName, targetAgentId: target.id, message, senderName },
  }
}
