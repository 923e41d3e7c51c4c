/*
 * Holds an editable list of model profiles in React state, loads it from storage and writes it
 * back as a whole. Edits go through `show`, which replaces the list object, and the dirty tracker
 * compares the profiles with those last passed to `markClean`. Loading runs on mount and on a tab
 * change, but not over unsaved edits. Saving checks the fields, merges in stored profiles that
 * were not read before, and loads again afterwards. The identity of the `profiles` array tells
 * both load and save whether the user has edited in the meantime.
 */
import { useEffect, useRef, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { unwrapResultData } from '#renderer/client/unwrap-result-data.ts'
import { useDirtyTracker } from '#renderer/components/UnsavedChangesProvider/use-dirty-tracker.ts'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import type { ModelConfigProfile } from '#types/config.ts'
import { getKeptModelEdits, keepModelEdits, type ModelProfileList } from './kept-model-edits.ts'
import { loadModelProfiles, readModelProfiles, readSelectedProfileId } from './load-model-profiles.ts'
import { copyModelProfile, createDefaultModelProfile, withDefaultProfile } from './model-profile.ts'

/**
 * The 10 in `full` is written out here, so it has to change together with MAX_MODEL_PROFILES.
 */
const TEXTS = {
  zh: {
    full: '最多只能配置 10 条模型记录',
    copied: '配置已复制，请选择模型 ID',
    incomplete: 'API 地址、模型 ID、API Key 不能为空',
    saved: '✅ 模型配置已保存',
    refused: '保存失败',
    failed: '保存失败，请重试',
  },
  en: {
    full: 'Up to 10 model configs allowed',
    copied: 'Config copied. Select a model ID.',
    incomplete: 'API URL, Model ID and API Key are required',
    saved: '✅ Model configs saved',
    refused: 'Save failed',
    failed: 'Save failed, please try again',
  },
}

/** The page's own copy of all model profiles. Only `save` brings it to the host. */
export function useModelProfiles(tabId: string | undefined) {
  const [list, setList] = useState<ModelProfileList>()
  const [isSaving, setIsSaving] = useState(false)
  const [incompleteId, setIncompleteId] = useState<string>()
  const { isDirty, markClean } = useDirtyTracker(list?.profiles)
  const latest = useLatest({ list, isDirty })
  const latestLoad = useRef(0)
  // Read once, on mount, because the effects below later overwrite or clear what is kept.
  const [kept] = useState(getKeptModelEdits)

  const profiles = list?.profiles ?? []
  // An id that matches nothing falls back to the first profile, so `selected` is undefined only
  // while the list is empty or not loaded.
  const selected = profiles.find(({ id }) => id === list?.selectedId) ?? profiles[0]
  const isFull = profiles.length >= MAX_MODEL_PROFILES

  // Selecting passes the same `profiles` array, while an edit passes a new one. `load` and `save`
  // rely on that difference. `isUnread` is carried along, since an edit doesn't make the stored
  // profiles known.
  const show = (profiles: ModelConfigProfile[], selectedId = selected?.id ?? '') =>
    setList({ profiles, selectedId, isUnread: list?.isUnread === true })
  const append = (create: (index: number) => ModelConfigProfile): boolean => {
    if (isFull) {
      showToast('error', TEXTS[getLanguage()].full)
      return false
    }
    // The index is the position of the new profile: with three profiles present, `create` gets 3.
    const added = create(profiles.length)
    show([...profiles, added], added.id)
    return true
  }

  /** Neither an older load nor a slow one replaces what has been shown or typed since. */
  const load = useStableCallback(async ({ keepsSelection = false } = {}) => {
    // Each call takes a number, so that after the await a call can tell whether a later one has
    // started.
    latestLoad.current += 1
    const number = latestLoad.current
    const before = latest.current.list
    const [loaded, tabProfileId] = await Promise.all([
      loadModelProfiles().catch((error) => {
        console.error('加载模型配置失败:', error)
      }),
      !keepsSelection && tabId ? readSelectedProfileId(tabId) : undefined,
    ])
    // A change of selection alone keeps the array and doesn't make the load outdated. A failed
    // load replaces nothing that is already shown.
    const isOutdated = number !== latestLoad.current || latest.current.list?.profiles !== before?.profiles
    if (isOutdated || (before && !loaded)) return
    // Reached without loaded profiles only when nothing was shown before. The page then starts
    // with one default profile, marked `isUnread`, so that `save` looks up the stored ones first.
    const profiles = loaded ?? [createDefaultModelProfile(0)]
    // The selection is read after the await, so one made during the load counts.
    const wantedId = keepsSelection ? latest.current.list?.selectedId : tabProfileId
    const chosen = profiles.find(({ id }) => id === wantedId) ?? profiles.find(({ isDefault }) => isDefault)
    const read = { profiles, selectedId: chosen?.id ?? '', isUnread: !loaded }
    setList(before ? read : (kept ?? read))
    // Gets the loaded profiles even when kept edits are shown, so that those are measured against
    // what was loaded and not against themselves.
    markClean(profiles)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each agent runs with its own profile.
  useEffect(() => {
    // A tab change while there are unsaved edits leaves the list as it is.
    if (!latest.current.isDirty) void load()
  }, [load, latest, tabId])

  useEffect(() => {
    // A clean list clears what was kept. Before the first load there is no list, and what was kept
    // stays untouched.
    if (list) keepModelEdits(isDirty ? list : undefined)
  }, [list, isDirty])
  useEffect(() => () => keepModelEdits(undefined), [])

  const save = async (): Promise<boolean> => {
    const texts = TEXTS[getLanguage()]
    const refuse = (text: string) => {
      showToast('error', text)
      return false
    }
    // One incomplete profile stops the whole save. It gets selected, so that the user sees which
    // one is meant.
    const incomplete = profiles.find(({ baseUrl, modelId, apiKey }) => !baseUrl || !modelId || !apiKey)
    if (incomplete) {
      show(profiles, incomplete.id)
      setIncompleteId(incomplete.id)
      return refuse(texts.incomplete)
    }
    setIsSaving(true)
    try {
      // After a failed load the page doesn't know what is stored. Saving its list alone would drop
      // those profiles, so they are read now; if that fails too, nothing is saved.
      const stored = list?.isUnread ? await readModelProfiles() : []
      const others = stored.filter(({ id }) => !profiles.some((profile) => profile.id === id))
      // With a limit of 10, eight stored others and three edited profiles make 11 and are refused.
      if (others.length + profiles.length > MAX_MODEL_PROFILES) return refuse(texts.full)
      const answer = unwrapResultData(await ApiClient.saveModelConfigProfiles(prepare(others, profiles)))
      if (!answer.success) return refuse(answer.error || texts.refused)
      showToast('success', texts.saved)
      sendPageEvent('korvane:model-profiles-updated')
      markClean(profiles)
      // What was typed meanwhile stays, and is unsaved.
      if (latest.current.list?.profiles === profiles) await load({ keepsSelection: true })
      return true
    } catch (error) {
      console.error('保存模型配置失败:', error)
      return refuse(texts.failed)
    } finally {
      setIsSaving(false)
    }
  }

  return {
    profiles,
    selected,
    isFull,
    isDirty,
    isSaving,
    /** Its empty fields have kept the list from being saved. */
    incompleteId,
    save,
    select: (id: string) => show(profiles, id),
    add: () => void append(createDefaultModelProfile),
    copy() {
      if (!selected || !append((index) => copyModelProfile(selected, index))) return
      showToast('success', TEXTS[getLanguage()].copied)
    },
    change: (fields: Partial<ModelConfigProfile>) =>
      show(profiles.map((profile) => (profile === selected ? { ...profile, ...fields } : profile))),
    // Sets the flag on each profile anew, so exactly the selected one has it.
    setDefault: () => show(profiles.map((profile) => ({ ...profile, isDefault: profile === selected }))),
    remove() {
      // The default is settled before the positions are numbered from 0, and the first of the
      // remaining profiles becomes the selected one.
      const rest = withDefaultProfile(profiles.filter((profile) => profile !== selected))
      show(
        rest.map((profile, sortOrder) => ({ ...profile, sortOrder })),
        rest[0]?.id,
      )
    },
  }
}

/** The whole list as it will be stored. A default among the others stays the only one. */
function prepare(others: ModelConfigProfile[], edited: ModelConfigProfile[]): ModelConfigProfile[] {
  // If a stored other is the default, an edited profile that is marked as default loses the mark.
  // Only edited profiles get a new `updatedAt`.
  const hasDefault = others.some(({ isDefault }) => isDefault)
  const added = edited.map((profile) => ({
    ...profile,
    isDefault: profile.isDefault && !hasDefault,
    updatedAt: Date.now(),
  }))
  // Numbers the merged list from 0, others first, and overwrites each name with the model ID.
  return withDefaultProfile([...others, ...added]).map((profile, sortOrder) => ({
    ...profile,
    name: profile.modelId,
    sortOrder,
  }))
}
