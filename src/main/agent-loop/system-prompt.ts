import { toToolDeclaration } from '@earendil-works/pi-ai/utils/transcript'
import type { AgentLoop, SystemMessage } from './contract.ts'

/**
 * Writes the prompt as the transcript's leading message. That message also declares the agent's tools; what the
 * loop declared later is dropped, or it would be replayed on top.
 */
export function setAgentSystemPrompt(agent: AgentLoop, prompt: string): void {
  const { messages, tools } = agent.state
  const leading = messages[0]?.role === 'system' ? messages[0] : undefined
  if (!leading && !prompt) return

  const systemMessage: SystemMessage = {
    role: 'system',
    content: prompt,
    toolsAdded: tools.map(toToolDeclaration),
    timestamp: leading?.timestamp ?? Date.now(),
  }
  agent.state.messages = [systemMessage, ...messages.filter((message) => message.role !== 'system')]
}
