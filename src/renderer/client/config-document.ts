import type {
  MediaAnalysisToolConfig,
  ModelConfig,
  ModelConfigProfile,
  NameConfig,
  ToolConfigProfile,
  WebSearchToolConfig,
  WorkspaceSettings,
} from '#types/config.ts'

/** All settings as one document, which the web service reads and writes. */
export interface ConfigDocument {
  model?: ModelConfig | null
  modelProfiles?: ModelConfigProfile[]
  imageToolProfiles?: ToolConfigProfile[]
  videoToolProfiles?: ToolConfigProfile[]
  webSearch?: WebSearchToolConfig | null
  mediaAnalysis?: MediaAnalysisToolConfig | null
  workspace?: WorkspaceSettings
  names?: NameConfig
  connectors?: unknown
  /** The host runs in a container. */
  isDocker?: boolean
}
