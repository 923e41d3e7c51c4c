/*
 * Gives the chat model, image tool and video tool profiles one common shape, so that a single hook
 * can load, follow and choose any of them. Each source wraps its own client calls and brings the
 * differently named id in the answers to selectedId. A refused selection is passed on with its
 * error, whereas a refused question for the selected id becomes null.
 */
import { ApiClient, type Unsubscribe } from '#renderer/client/api-client.ts'
import { unwrapResultData } from '#renderer/client/unwrap-result-data.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import type { Language } from '#renderer/text/language.ts'
import type { ImageToolConfigProfile, ModelConfigProfile, VideoToolConfigProfile } from '#types/config.ts'
import type { Result } from '#types/operations/operation.ts'

/** One kind of profile. Each agent uses one of them. */
export interface ProfileSource<Profile> {
  getProfiles: () => Promise<Result<{ profiles: Profile[] }>>
  /**
   * Null stands for no choice as well as for a refused question. useProfileChoice then falls back
   * to the default profile.
   */
  getSelectedId: (tabId: string) => Promise<string | null>
  /** Answers the id that holds afterwards. */
  select: (tabId: string, id: string) => Promise<Result<{ selectedId: string | null }>>
  /** Tells when the profiles have changed. */
  follow: (listener: () => void) => Unsubscribe
  /**
   * The toast shown once a selection has succeeded.
   */
  selectedText: Record<Language, string>
}

export const chatModelSource: ProfileSource<ModelConfigProfile> = {
  // The profiles may come inside data or directly in the answer, as the tests have it; unwrapping
  // brings both to one shape.
  getProfiles: async () => unwrapResultData(await ApiClient.getModelConfigProfiles()),
  async getSelectedId(tabId) {
    const answer = await ApiClient.getTabSelectedModelConfig(tabId)
    return answer.success ? answer.selectedModelConfigId : null
  },
  async select(tabId, id) {
    const answer = await ApiClient.setTabSelectedModelConfig(tabId, id)
    // The failed answer goes through unchanged, so its error text can reach the toast.
    return answer.success ? { success: true, selectedId: answer.selectedModelConfigId } : answer
  },
  follow(listener) {
    // Changes are announced in two ways, by the host and by an event within the page. Both
    // subscriptions must be ended together, or the listener would still be called after the
    // component is gone. If one change arrives by both, the listener runs twice, which only means
    // another load.
    const ends = [
      ApiClient.onModelConfigUpdate(listener),
      onPageEvent('korvane:model-profiles-updated', listener),
    ]
    return () => {
      for (const end of ends) end()
    }
  },
  selectedText: { zh: '已切换模型', en: 'Model switched' },
}

export const imageToolSource: ProfileSource<ImageToolConfigProfile> = {
  getProfiles: async () => unwrapResultData(await ApiClient.getImageToolConfigProfiles()),
  async getSelectedId(tabId) {
    const answer = await ApiClient.getTabSelectedImageToolConfig(tabId)
    return answer.success ? answer.selectedImageToolConfigId : null
  },
  async select(tabId, id) {
    const answer = await ApiClient.setTabSelectedImageToolConfig(tabId, id)
    // A success is rebuilt under the common name selectedId; a failure needs no rebuilding.
    return answer.success ? { success: true, selectedId: answer.selectedImageToolConfigId } : answer
  },
  // There is a single subscription here, so its own end function is handed on.
  follow: (listener) => onPageEvent('korvane:image-tool-profiles-updated', listener),
  selectedText: { zh: '已切换生图工具', en: 'Image tool switched' },
}

export const videoToolSource: ProfileSource<VideoToolConfigProfile> = {
  getProfiles: async () => unwrapResultData(await ApiClient.getVideoToolConfigProfiles()),
  async getSelectedId(tabId) {
    const answer = await ApiClient.getTabSelectedVideoToolConfig(tabId)
    // With null, the row shows the default video tool, or the first one if none is marked.
    return answer.success ? answer.selectedVideoToolConfigId : null
  },
  async select(tabId, id) {
    const answer = await ApiClient.setTabSelectedVideoToolConfig(tabId, id)
    return answer.success ? { success: true, selectedId: answer.selectedVideoToolConfigId } : answer
  },
  follow: (listener) => onPageEvent('korvane:video-tool-profiles-updated', listener),
  selectedText: { zh: '已切换视频工具', en: 'Video tool switched' },
}
