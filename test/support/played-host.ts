import type { Page } from 'playwright-core'
import { buildBridgeScript } from '#main/ipc/bridge-script.ts'
import { toAgentTabSummary } from '#shared/agent-tab-summary.ts'
import type { OperationName } from '#types/channels.ts'
import type { OperationAnswer } from '#types/operations.ts'
import type { UIMessage } from '#types/ui-message.ts'

export interface PlayedAgent {
  id: string
  title: string
  messages: UIMessage[]
}

type PlayedAnswers = { [Name in OperationName]?: OperationAnswer<Name> }

/**
 * Plays the host for a page in a real browser, before the page is opened: it has these agents with their
 * conversations and these further answers, and refuses whatever else it is asked for. The page's `hostCalls` tell the
 * operations that it has asked for, its `sendHostEvent(name, payload)` tells an event.
 */
export async function playHost(
  page: Page,
  agents: PlayedAgent[],
  further: PlayedAnswers = {},
): Promise<void> {
  const tabs = agents.map(({ id, title }, index) =>
    toAgentTabSummary({ id, title, messages: [], isLoading: false, createdAt: 1, lastActiveAt: 100 - index }),
  )
  const answers: PlayedAnswers = {
    ...further,
    'tab:get-all': { success: true, tabs },
    'name-config:get-tab-agent-name': {
      success: true,
      agentName: 'Korvane',
      userName: 'Ada',
      userNameCustomized: true,
    },
  }
  await page.addInitScript(connectPlayedHost, [answers, agents] as const)
  await page.addInitScript(buildBridgeScript())
}

/** Runs in the page. */
function connectPlayedHost([answers, agents]: readonly [Record<string, unknown>, PlayedAgent[]]): void {
  const events = new EventTarget()
  const hostCalls: string[] = []
  Object.assign(globalThis, {
    __korvaneHost: {
      platform: 'linux',
      async invoke(channel: string, input?: { tabId?: string }) {
        hostCalls.push(channel)
        // It outlives the page, as in the host.
        const kept = JSON.parse(sessionStorage.getItem('page-state') ?? '{}')
        if (channel === 'page-state:load') return kept
        if (channel === 'page-state:save') {
          const entries = Object.entries({ ...kept, ...input }).filter(([, text]) => text !== null)
          sessionStorage.setItem('page-state', JSON.stringify(Object.fromEntries(entries)))
        }
        if (channel === 'tab:switch') {
          const messages = agents.find(({ id }) => id === input?.tabId)?.messages
          return { success: true, messages }
        }
        return answers[channel] ?? { success: false, error: `Not played: ${channel}` }
      },
      on(name: string, listener: (payload: unknown) => void) {
        const tell = (event: Event) => listener((event as CustomEvent).detail)
        events.addEventListener(name, tell)
        return () => events.removeEventListener(name, tell)
      },
    },
    hostCalls,
    sendHostEvent: (name: string, detail: unknown) => events.dispatchEvent(new CustomEvent(name, { detail })),
  })
}
