import type {
  ModelConfig,
  ModelConfigDraft,
  ModelConfigProfile,
  ModelConfigProfileDraft,
} from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

/** Why a model doesn't answer. `detail` is the service's own word on it, which may be empty. */
export interface ModelProblem {
  kind: 'address' | 'key' | 'model' | 'time' | 'other'
  detail: string
}

export interface ModelConfigOperations {
  /** `config` is missing while no model is configured. */
  'model-config:get': Operation<NoInput, Result<{ config?: ModelConfig }>>
  'model-config:save': Operation<{ config: ModelConfigDraft }, Result>
  'model-config:profiles:get': Operation<NoInput, Result<{ profiles: ModelConfigProfile[] }>>
  'model-config:profiles:save': Operation<{ profiles: ModelConfigProfileDraft[] }, Result>
  /** `problem` is missing when the model answers. */
  'model-config:try': Operation<{ config: ModelConfig }, Result<{ problem?: ModelProblem }>>
}
