/*
 * Types the pair of operations that read and save one model's provider routing by `modelId`; a
 * read can succeed with a null `routing`.
 */
import type { ModelProviderRouting } from '#types/config.ts'
import type { Operation, Result } from './operation.ts'

export interface ProviderRoutingOperations {
  'model-config:get-provider-routing': Operation<
    { modelId: string },
    Result<{ routing: ModelProviderRouting | null }>
  >
  /** An empty order brings the model's built-in routing back. */
  'model-config:save-provider-routing': Operation<
    { modelId: string; providerOrder: string | string[]; allowFallbacks: boolean },
    Result
  >
}
