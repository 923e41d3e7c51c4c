import type { AgentOptions } from '@earendil-works/pi-agent-core'
import type { AgentLoop, AgentLoopOptions } from './contract.ts'

/**
 * Builds an agent. To replace one whose run is stuck, build a new one with the `messages` of the old one's state:
 * nothing that the old run still does reaches the new transcript.
 */
export async function createAgentLoop(options: AgentLoopOptions): Promise<AgentLoop> {
  const { Agent } = await import('@earendil-works/pi-agent-core')
  const { systemPrompt, model, tools, messages, streamFunction, prepareNextTurnWithContext, ...rest } =
    options
  // The library's types are wider than ours in places (any model, any wire format) and stricter in others (times).
  const agentOptions = {
    ...rest,
    initialState: { systemPrompt, model, tools, messages, thinkingLevel: 'medium' },
    streamFn: streamFunction,
    toolExecution: 'parallel',
    identity: { attribution: null },
    // The library reads the agent's state only when a run starts.
    prepareNextTurnWithContext: async (turn, signal) => {
      const context = await prepareNextTurnWithContext?.(turn.context, signal)
      const { state } = agent
      return { model: state.model, context: context ?? { ...turn.context, tools: state.tools } }
    },
  } as AgentOptions
  const agent = new Agent(agentOptions) as AgentLoop
  return agent
}
