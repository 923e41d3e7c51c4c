import type { ModelConfigProfile, ToolConfigProfile } from '#types/config.ts'
import type { Operation, Result } from './operation.ts'

// A tab without a choice of its own follows the default profile, whose id is answered then.

export interface ProfileChoiceOperations {
  'tab:get-selected-model-config': Operation<
    { tabId: string },
    Result<{ selectedModelConfigId: string | null; profile: ModelConfigProfile | null }>
  >
  'tab:set-selected-model-config': Operation<
    { tabId: string; selectedModelConfigId: string | null },
    Result<{ selectedModelConfigId: string | null }>
  >
  'tab:get-selected-image-tool-config': Operation<
    { tabId: string },
    Result<{ selectedImageToolConfigId: string | null; profile: ToolConfigProfile | null }>
  >
  'tab:set-selected-image-tool-config': Operation<
    { tabId: string; selectedImageToolConfigId: string | null },
    Result<{ selectedImageToolConfigId: string | null }>
  >
  'tab:get-selected-video-tool-config': Operation<
    { tabId: string },
    Result<{ selectedVideoToolConfigId: string | null; profile: ToolConfigProfile | null }>
  >
  'tab:set-selected-video-tool-config': Operation<
    { tabId: string; selectedVideoToolConfigId: string | null },
    Result<{ selectedVideoToolConfigId: string | null }>
  >
}
