import { ApiClient } from '#renderer/client/api-client.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { AGENT_TAB_GROUPS_SETTING_KEY, normalizeAgentTabGroups } from '#shared/agent-api/agent-groups.ts'
import { Listeners } from '#shared/utils/listeners.ts'
import type { AgentTabGroups } from '#types/agent-tab-groups.ts'

/** Answers the same document when nothing is to be changed. */
export type GroupsChange = (document: AgentTabGroups) => AgentTabGroups

/** The agent groups document. The host replaces it whole, so reading and saving wait for each other. */
export class AgentGroupsStore {
  readonly #listeners = new Listeners()
  #document = normalizeAgentTabGroups(null)
  /** Saving before the stored document is known would lose it. */
  #isLoaded = false
  /** Shown already, and made again on what is read meanwhile. */
  readonly #unsaved: GroupsChange[] = []
  #lastTask: Promise<unknown> = Promise.resolve()

  readonly getDocument = (): AgentTabGroups => this.#document

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  /** A failure keeps what is known. */
  async load(): Promise<void> {
    await this.#enqueue(() => this.#read()).catch((error) => console.error('加载智能体分组失败:', error))
  }

  /** Shows the change at once and saves it afterwards. What couldn't be saved is tried again with the next one. */
  async change(change: GroupsChange): Promise<void> {
    if (this.#isLoaded && change(this.#document) === this.#document) return
    this.#unsaved.push(change)
    this.#show(change(this.#document))
    try {
      await this.#enqueue(() => this.#saveChanges())
    } catch (error) {
      console.error('保存智能体分组失败:', error)
      showToast('error', describeFailure())
    }
  }

  /** Shows the change only once it is saved. Fails with a text for the user. */
  changeWhenSaved(change: GroupsChange): Promise<void> {
    return this.#enqueue(async () => {
      if (!this.#isLoaded) await this.#read()
      const changed = change(this.#document)
      if (changed === this.#document) return
      await this.#save(changed)
      this.#show(change(this.#document))
    })
  }

  async #read(): Promise<void> {
    const { success, value } = await ApiClient.getAppSetting(AGENT_TAB_GROUPS_SETTING_KEY)
    if (!success) throw new Error('The agent groups could not be read')
    this.#isLoaded = true
    // In a browser, a failure looks like a missing document.
    if (value === null && this.#document.groups.length > 0) return
    this.#show(this.#unsaved.reduce((document, change) => change(document), normalizeAgentTabGroups(value)))
  }

  async #saveChanges(): Promise<void> {
    if (!this.#isLoaded) await this.#read()
    if (this.#unsaved.length > 0) await this.#save(this.#document)
  }

  /** Takes the document with all that is shown. */
  async #save(document: AgentTabGroups): Promise<void> {
    const count = this.#unsaved.length
    const answer = await ApiClient.saveAppSetting(AGENT_TAB_GROUPS_SETTING_KEY, JSON.stringify(document))
    if (!answer.success) throw new Error(answer.error || describeFailure())
    this.#unsaved.splice(0, count)
  }

  #show(document: AgentTabGroups): void {
    this.#document = document
    this.#listeners.call()
  }

  #enqueue(task: () => Promise<void>): Promise<void> {
    const result = this.#lastTask.then(task)
    this.#lastTask = result.catch(() => {})
    return result
  }
}

function describeFailure(): string {
  return getLanguage() === 'zh' ? '保存智能体分组失败' : 'Failed to save the agent groups'
}
