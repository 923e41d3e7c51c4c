import type { HostChannels, KorvaneBridge } from '#types/bridge.ts'

declare global {
  interface Window {
    /** Published by the bridge script, before the page's own scripts run. */
    readonly korvane: KorvaneBridge
    readonly hostChannels: HostChannels
  }
}

export const { korvane } = window
