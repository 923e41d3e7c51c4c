/*
 * Loads the profiles of one source together with a tab's selected id, reloads them when the tab or
 * the profiles change, and stores a new choice. A choice is shown at once and corrected by the
 * host's answer.
 */
import { useEffect, useRef, useState } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import type { ProfileSource } from './profile-source.ts'

const TEXTS = {
  zh: { refused: '切换失败', failed: '切换失败，请重试' },
  en: { refused: 'Switch failed', failed: 'Switch failed, please try again' },
}

interface ProfileChoice<Profile> {
  profiles: Profile[]
  selectedId: string
  isLoaded: boolean
  choose: (id: string) => Promise<void>
}

/** The profiles of a kind, and which of them the agent on screen uses. */
export function useProfileChoice<Profile extends { id: string; isDefault: boolean }>(
  source: ProfileSource<Profile>,
  tabId: string,
): ProfileChoice<Profile> {
  const [profiles, setProfiles] = useState<Profile[]>()
  const [selectedId, setSelectedId] = useState('')
  // Counts the loads, so that only the latest may write the state: if load 2 starts before load 1
  // has ended, the result of 1 is dropped.
  const latestLoad = useRef(0)
  const shownTabId = useLatest(tabId)

  const load = useStableCallback(async () => {
    latestLoad.current += 1
    const number = latestLoad.current
    const loaded = await loadChoice(source, tabId)
    // Another agent is on screen, or the profiles have changed again.
    if (number !== latestLoad.current) return
    setProfiles(loaded.profiles)
    setSelectedId(loaded.selectedId)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each agent has its own choice.
  useEffect(() => void load(), [load, source, tabId])
  useEffect(() => source.follow(load), [load, source])

  return {
    profiles: profiles ?? [],
    selectedId,
    isLoaded: profiles !== undefined,
    async choose(id) {
      const texts = TEXTS[getLanguage()]
      const show = (id: string) => {
        // The choice belongs to the tab it was made in. If another is on screen by now, its
        // selection is left alone, though the toast still appears.
        if (shownTabId.current === tabId) setSelectedId(id)
      }
      show(id)
      try {
        const answer = await source.select(tabId, id)
        // The host has the last word: asked for large and answered small, the list shows small.
        // With null the asked id stays, and a refusal brings back the earlier one.
        show(answer.success ? (answer.selectedId ?? id) : selectedId)
        if (answer.success) showToast('success', source.selectedText[getLanguage()])
        else showToast('error', answer.error || texts.refused)
      } catch (error) {
        console.error('The profile was not chosen:', error)
        show(selectedId)
        showToast('error', texts.failed)
      }
    },
  }
}

async function loadChoice<Profile extends { id: string; isDefault: boolean }>(
  source: ProfileSource<Profile>,
  tabId: string,
): Promise<{ profiles: Profile[]; selectedId: string }> {
  try {
    // If either request rejects, both results are given up and the list is empty.
    const [answer, selectedId] = await Promise.all([source.getProfiles(), source.getSelectedId(tabId)])
    const profiles = answer.success ? answer.profiles : []
    // The tab's own choice comes first, then the profile marked as default, then the first one,
    // and an empty id if there are none.
    const standard = profiles.find(({ isDefault }) => isDefault) ?? profiles[0]
    return { profiles, selectedId: selectedId ?? standard?.id ?? '' }
  } catch (error) {
    console.error('The profiles were not read:', error)
    return { profiles: [], selectedId: '' }
  }
}
