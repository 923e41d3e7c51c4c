/*
 * Loads the info and readme of the Agent API on mount and on demand, and renews its token. The
 * readme is requested only after the info has arrived, and a failure of either ends up in the
 * shared error state. Renewing reports by toast instead and patches the new token into the info
 * already held, without another load.
 */
import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import type { AgentApiInfo } from '#types/operations/agent-api.ts'
import { AGENT_API_TEXTS } from './agent-api-texts.ts'

/** What the host tells of its Agent API. */
export function useAgentApi() {
  const [info, setInfo] = useState<AgentApiInfo>()
  const [readme, setReadme] = useState('')
  const [error, setError] = useState<string>()
  const [isLoading, setIsLoading] = useState(true)
  const [isRenewing, setIsRenewing] = useState(false)

  // The effect below depends on this function, so its identity has to last across renders; a new
  // one each time would start another load after every state change.
  const load = useStableCallback(async () => {
    const texts = AGENT_API_TEXTS[getLanguage()]
    setIsLoading(true)
    setError(undefined)
    try {
      const answer = await ApiClient.agentApiGetInfo()
      if (!answer.success) {
        setError(answer.error || texts.infoFailed)
        return
      }
      // Set before the readme is requested, so the rows appear without waiting for it and survive
      // its failure.
      setInfo(answer.info)
      const text = await ApiClient.agentApiFetchReadme()
      if (text.success && text.content) setReadme(text.content)
      else setError((!text.success && text.error) || texts.readmeFailed)
    } catch (error) {
      setError(getErrorMessage(error))
    } finally {
      // Also reached by the early return above, so a refused info request doesn't leave the button
      // busy.
      setIsLoading(false)
    }
  })
  useEffect(() => void load(), [load])

  const renewToken = async () => {
    const texts = AGENT_API_TEXTS[getLanguage()]
    setIsRenewing(true)
    try {
      const answer = await ApiClient.agentApiRefreshToken()
      if (answer.success && answer.token) {
        const { token } = answer
        // The updater works on the latest info, which a load may have replaced during the request.
        // Without any info it stays undefined, as a token alone can't fill the rows.
        setInfo((info) => info && { ...info, token })
        showToast('success', texts.renewed)
      } else {
        showToast('error', (!answer.success && answer.error) || texts.renewFailed)
      }
    } catch (error) {
      showToast('error', getErrorMessage(error))
    } finally {
      setIsRenewing(false)
    }
  }
  return { info, readme, error, isLoading, load, isRenewing, renewToken }
}
