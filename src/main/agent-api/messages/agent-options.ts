import { updateTabSelectedImageToolConfigId } from '#main/database/profiles/image-tool-config.ts'
import { updateTabSelectedVideoToolConfigId } from '#main/database/profiles/video-tool-config.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabSelectedModelConfigId } from '#main/database/tab-config.ts'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import type { RequestedAgentOptions } from './message-request.ts'

interface AppliedProfile {
  requested: string
  matched: boolean
  /** The profile now in force: the default one when none bears the name. */
  selectedName: string | null
}

export interface AppliedAgentOptions {
  model?: AppliedProfile
  imageModel?: AppliedProfile
  videoModel?: AppliedProfile
  qaMode?: boolean
}

/** Sets the agent as a choice in the window would. Nothing when nothing is asked for. */
export function applyAgentApiTabOptions(
  service: GatewayService,
  tabId: string,
  { modelName, imageModelName, videoModelName, qaMode }: RequestedAgentOptions,
): AppliedAgentOptions | undefined {
  const store = SystemConfigStore.getInstance()
  const db = store.getDb()
  const applied: AppliedAgentOptions = {}
  if (modelName) {
    const match = findFirstProfileByModelName(store.getModelConfigProfiles(), modelName)
    updateTabSelectedModelConfigId(db, tabId, match?.id ?? null)
    const selected = match ?? store.getModelConfigProfile()
    if (selected) {
      service.updateSessionModelConfig(tabId, selected)
      // The window shows each agent's model.
      service.gateway.pageEvents.send('model-config:updated', { success: true })
    }
    applied.model = describeChoice(modelName, match, selected)
  }
  if (imageModelName) {
    const match = findFirstProfileByModelName(store.getImageToolConfigProfiles(), imageModelName)
    updateTabSelectedImageToolConfigId(db, tabId, match?.id ?? null)
    applied.imageModel = describeChoice(imageModelName, match, match ?? store.getImageToolConfigProfile())
  }
  if (videoModelName) {
    const match = findFirstProfileByModelName(store.getVideoToolConfigProfiles(), videoModelName)
    updateTabSelectedVideoToolConfigId(db, tabId, match?.id ?? null)
    applied.videoModel = describeChoice(videoModelName, match, match ?? store.getVideoToolConfigProfile())
  }
  if (qaMode !== undefined) {
    service.setTabFastMode(tabId, qaMode)
    applied.qaMode = qaMode
  }
  return Object.keys(applied).length > 0 ? applied : undefined
}

/** Chat profiles have a `modelId`, those of the tools a `model`. */
interface Profile {
  name: string
  modelId?: string
  model?: string
}

function findFirstProfileByModelName<Found extends Profile>(
  profiles: readonly Found[],
  requested: string,
): Found | undefined {
  return profiles.find(({ name, modelId, model }) => [name, modelId, model].includes(requested))
}

function describeChoice(
  requested: string,
  match: Profile | undefined,
  selected: Profile | null,
): AppliedProfile {
  const selectedName = selected?.name || selected?.modelId || selected?.model || null
  return { requested, matched: match !== undefined, selectedName }
}
