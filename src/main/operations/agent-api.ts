/*
 * Lets the window read where the agent API is, renew its token and fetch its guide. Whatever a
 * handler throws is left to `answerFailure` to turn into an answer.
 */
import { getAgentApiInfo } from '#main/agent-api/server.ts'
import { regenerateToken } from '#main/agent-api/token.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

export const agentApiOperations = {
  'agent-api:get-info': answerFailure(() => ({ success: true, info: getAgentApiInfo() })),
  'agent-api:refresh-token': answerFailure(() => ({ success: true, token: regenerateToken() })),
  'agent-api:fetch-readme': answerFailure(async () => {
    const { running, readmeUrl } = getAgentApiInfo()
    if (!running) throw new Error('Agent API 服务未运行')
    const response = await fetch(readmeUrl)
    // `fetch` resolves for a 404 or 500 too; without this check the error page would be returned
    // as the guide.
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    return { success: true, content: await response.text() }
  }),
} satisfies Group
