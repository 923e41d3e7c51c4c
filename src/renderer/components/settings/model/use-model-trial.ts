/*
 * Sends a profile to the host for a trial and keeps the outcome together with that profile. The
 * outcome isn't cleared when the user edits: each render compares the tried profile with the shown
 * one and hides the state if they differ in access. Undoing such an edit therefore brings the
 * state back.
 */
import { useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import type { ModelConfigProfile } from '#types/config.ts'
import type { ModelProblem } from '#types/operations/model-config.ts'

interface ModelTrial {
  profile: ModelConfigProfile
  state: 'asking' | 'answers' | ModelProblem
}

/** Whether the model that was saved last answers. */
export function useModelTrial(shown: ModelConfigProfile | undefined) {
  const [trial, setTrial] = useState<ModelTrial>()
  return {
    /** Nothing as soon as the user shows another model, or changes how this one is reached. */
    state: trial && shown && isSameAccess(trial.profile, shown) ? trial.state : undefined,
    async start(profile: ModelConfigProfile) {
      const finish = (state: ModelTrial['state']) =>
        setTrial((latest) => (latest?.profile === profile ? { profile, state } : latest))
      setTrial({ profile, state: 'asking' })
      try {
        const answer = await ApiClient.tryModelConfig(profile)
        // A successful reply can still carry a problem, which then becomes the state.
        if (answer.success) finish(answer.problem ?? 'answers')
        else finish({ kind: 'other', detail: answer.error })
      } catch (error) {
        finish({ kind: 'other', detail: getErrorMessage(error) })
      }
    },
  }
}

function isSameAccess(one: ModelConfigProfile, other: ModelConfigProfile): boolean {
  // Only these fields decide. A new `name` or `isDefault` leaves the outcome visible, while a new
  // `apiKey` hides it.
  const names = ['id', 'baseUrl', 'modelId', 'apiType', 'apiKey'] as const
  return names.every((name) => one[name] === other[name])
}
