import type { ModelApiType } from './provider-preset.ts'

export type { ModelApiType } from './provider-preset.ts'

/** What is needed to talk to a model. Limits that are absent come from the model catalogue. */
export interface ModelConfig {
  /** The provider preset chosen in the settings. */
  providerType: string
  providerId: string
  providerName: string
  baseUrl: string
  modelId: string
  apiType: ModelApiType
  apiKey: string
  contextWindow?: number
  maxTokens?: number
  /** When the limits were last filled. */
  lastFetched?: number
}

export interface ModelConfigProfile extends ModelConfig {
  id: string
  name: string
  isDefault: boolean
  sortOrder: number
  createdAt: number
  updatedAt: number
}

/** A configuration as it is handed in for saving, which fills an empty wire format. */
export type ModelConfigDraft = Omit<ModelConfig, 'apiType'> & { apiType?: ModelApiType | '' }

/** A profile as it is handed in for saving, which fills what is missing. */
export type ModelConfigProfileDraft = ModelConfigDraft & Partial<Omit<ModelConfigProfile, keyof ModelConfig>>

/** An image or video generation profile. */
export interface ToolConfigProfile {
  id: string
  name: string
  /** The key of a provider preset. */
  provider: string
  model: string
  apiUrl: string
  apiKey: string
  isDefault: boolean
  sortOrder: number
  createdAt: number
  updatedAt: number
}

export type ImageToolConfigProfile = ToolConfigProfile
export type VideoToolConfigProfile = ToolConfigProfile

/** A tool profile as it is handed in for saving, which fills what is missing or empty. */
export type ToolConfigProfileDraft = Pick<ToolConfigProfile, 'model' | 'apiUrl' | 'apiKey'> &
  Partial<ToolConfigProfile>

export interface WebSearchToolConfig {
  apiKey: string
}

export interface MediaAnalysisToolConfig {
  model: string
}

/** Which upstream providers the hosted gateway tries for a model, and in which order. */
export interface ModelProviderRouting {
  /** Provider names separated by commas. */
  providerOrder: string
  allowFallbacks: boolean
}

/** Folders may begin with `~`, except the knowledge base's. */
export interface WorkspaceSettings {
  /** The main workspace folder: the first of `workspaceDirs`. */
  workspaceDir: string
  /** The folders that agents may reach. */
  workspaceDirs: string[]
  scriptDir: string
  skillDirs: string[]
  defaultSkillDir: string
  imageDir: string
  memoryDir: string
  sessionDir: string
  knowledgeBaseDir: string
  /** The environment fixes the knowledge-base folder. */
  knowledgeBaseDirManaged: boolean
}

export interface NameConfig {
  agentName: string
  userName: string
  userNameCustomized: boolean
}

/** One platform user of one connector instance. */
export interface PairingRecord {
  connectorId: string
  userId: string
  openId?: string
  userName?: string
  pairingCode: string
  approved: boolean
  isAdmin: boolean
  createdAt: number
  approvedAt: number | null
}

export type RecentFileAction = 'write' | 'edit'

export interface RecentFileRecord {
  id: number
  tabId: string
  filePath: string
  fileName: string
  action: RecentFileAction
  updatedAt: number
}

export interface TokenUsageRecord {
  /** The local day, `YYYY-MM-DD`. */
  date: string
  modelId: string
  inputTokens: number
  outputTokens: number
  requestCount: number
}

export interface ImageUsageRecord {
  date: string
  provider: string
  count: number
}

export interface VideoUsageRecord extends ImageUsageRecord {
  seconds: number
}

/** How customer-service tabs answer: by the agent, or by a person who reads the messages. */
export type TabReplyMode = 'agent' | 'direct'
