/*
 * Types the operations that read and save the settings of the agents' tools. Image and video tools
 * have lists of profiles, web search and media analysis a single config each, and the disabled
 * tools a list of names.
 */
import type {
  MediaAnalysisToolConfig,
  ToolConfigProfile,
  ToolConfigProfileDraft,
  WebSearchToolConfig,
} from '#types/config.ts'
import type { NoInput, Operation, Result } from './operation.ts'

/**
 * Profiles are read as `ToolConfigProfile` but saved as drafts, a type of their own. A single
 * config has one type both ways, and a read can succeed with null.
 */
export interface ToolConfigOperations {
  'image-tool-config:profiles:get': Operation<NoInput, Result<{ profiles: ToolConfigProfile[] }>>
  'image-tool-config:profiles:save': Operation<{ profiles: ToolConfigProfileDraft[] }, Result>
  'video-tool-config:profiles:get': Operation<NoInput, Result<{ profiles: ToolConfigProfile[] }>>
  'video-tool-config:profiles:save': Operation<{ profiles: ToolConfigProfileDraft[] }, Result>

  'tool-config:web-search:get': Operation<NoInput, Result<{ config: WebSearchToolConfig | null }>>
  'tool-config:web-search:save': Operation<{ config: WebSearchToolConfig }, Result>
  'tool-config:media-analysis:get': Operation<NoInput, Result<{ config: MediaAnalysisToolConfig | null }>>
  'tool-config:media-analysis:save': Operation<{ config: MediaAnalysisToolConfig }, Result>

  /** The names of the built-in tools that the user has switched off. */
  'tool-config:disabled:get': Operation<NoInput, Result<{ disabledTools: string[] }>>
  'tool-config:disabled:save': Operation<{ disabledTools: string[] }, Result>
}
