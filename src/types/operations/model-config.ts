import type {
  ModelConfig,
  ModelConfigDraft,
  ModelConfigProfile,
  ModelConfigProfileDraft,
} from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

export interface ModelConfigOperations {
  /** `config` is missing while no model is configured. */
  'model-config:get': Operation<NoInput, Result<{ config?: ModelConfig }>>
  'model-config:save': Operation<{ config: ModelConfigDraft }, Result>
  'model-config:profiles:get': Operation<NoInput, Result<{ profiles: ModelConfigProfile[] }>>
  'model-config:profiles:save': Operation<{ profiles: ModelConfigProfileDraft[] }, Result>
}
