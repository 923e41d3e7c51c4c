/*
 * Reads and stores which model, image tool and video tool profile a tab uses. The three setters
 * share chooseProfile and hand it their own lookup and save function; the getters resolve the
 * stored id through the same lookups. Answers name the profile in force, which can differ from the
 * id asked for, or null when there is none. Only a model choice is passed on to the gateway as
 * well.
 */
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import type { Database } from '#main/database/database.ts'
import { updateTabSelectedImageToolConfigId } from '#main/database/profiles/image-tool-config.ts'
import { updateTabSelectedVideoToolConfigId } from '#main/database/profiles/video-tool-config.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabSelectedModelConfigId } from '#main/database/tab-config.ts'
import { storeTab } from '#main/gateway-tab/stored-tabs.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const openStore = () => SystemConfigStore.getInstance()

export const profileChoiceOperations = {
  'tab:get-selected-model-config': answerFailure(({ tabId = '' }) => {
    // A tab that is not stored, or has no choice, gives undefined here, which looks up the default
    // profile.
    const profile = openStore().getModelConfigProfile(openStore().getTabConfig(tabId)?.selectedModelConfigId)
    return { success: true, selectedModelConfigId: profile?.id ?? null, profile }
  }),
  'tab:set-selected-model-config': answerFailure(({ tabId = '', selectedModelConfigId }) => {
    const find = openStore().getModelConfigProfile
    const profile = chooseProfile(tabId, selectedModelConfigId, find, updateTabSelectedModelConfigId)
    // Clearing a choice updates the session too, as profile is then the default one. Nothing is
    // sent when no profile exists at all.
    if (profile) getGatewayInstance()?.updateSessionModelConfig(tabId, profile)
    return { success: true, selectedModelConfigId: profile?.id ?? null }
  }),

  'tab:get-selected-image-tool-config': answerFailure(({ tabId = '' }) => {
    const tab = openStore().getTabConfig(tabId)
    const profile = openStore().getImageToolConfigProfile(tab?.selectedImageToolConfigId)
    return { success: true, selectedImageToolConfigId: profile?.id ?? null, profile }
  }),
  'tab:set-selected-image-tool-config': answerFailure(({ tabId = '', selectedImageToolConfigId }) => {
    const find = openStore().getImageToolConfigProfile
    const profile = chooseProfile(tabId, selectedImageToolConfigId, find, updateTabSelectedImageToolConfigId)
    return { success: true, selectedImageToolConfigId: profile?.id ?? null }
  }),

  'tab:get-selected-video-tool-config': answerFailure(({ tabId = '' }) => {
    const tab = openStore().getTabConfig(tabId)
    const profile = openStore().getVideoToolConfigProfile(tab?.selectedVideoToolConfigId)
    return { success: true, selectedVideoToolConfigId: profile?.id ?? null, profile }
  }),
  'tab:set-selected-video-tool-config': answerFailure(({ tabId = '', selectedVideoToolConfigId }) => {
    const find = openStore().getVideoToolConfigProfile
    const profile = chooseProfile(tabId, selectedVideoToolConfigId, find, updateTabSelectedVideoToolConfigId)
    return { success: true, selectedVideoToolConfigId: profile?.id ?? null }
  }),
} satisfies Group

/** Stores the tab's choice and answers the profile that is in force then. */
function chooseProfile<Profile extends { id: string }>(
  tabId: string,
  profileId: string | null | undefined,
  find: (id?: string) => Profile | null,
  save: (db: Database, tabId: string, profileId: string | null) => void,
): Profile | null {
  // An id that is no longer stored finds the default profile.
  const chosen = profileId ? find(profileId) : null
  // Without a gateway, or when the tab is not open, this is undefined and only the save below is
  // made.
  const tab = getGatewayInstance()?.getTabManager().getTab(tabId)
  const db = openStore().getDb()
  // Saving a choice does not create the tab's configuration, so a persistent tab has to be stored
  // first or its choice would be lost. Other tabs are left unstored on purpose of this condition.
  if (tab?.isPersistent && !openStore().getTabConfig(tabId)) storeTab(db, tab)
  // With main as the default and other beside it, choosing other saves other, an unknown id saves
  // main, and null saves null.
  save(db, tabId, chosen?.id ?? null)
  // Without a choice the default is answered but not stored, so the tab follows a later change of
  // the default.
  return chosen ?? find()
}
