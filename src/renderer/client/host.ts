import type { HostChannels, KorvaneBridge } from '#types/bridge.ts'

declare global {
  interface Window {
    /** Both are published by the bridge script before the page's own scripts run, and missing in a browser. */
    korvane?: KorvaneBridge
    hostChannels?: HostChannels
  }
}

/** The desktop's bridge. Ask for it at each use: a test may have put another one in its place. */
export function getBridge(): KorvaneBridge {
  if (!window.korvane) throw new Error('This page runs without the desktop window.')
  return window.korvane
}

export function getHostChannels(): HostChannels {
  if (!window.hostChannels) throw new Error('This page runs without the desktop window.')
  return window.hostChannels
}

/** False for a page in a browser, which the web service serves. */
export function isDesktopMode(): boolean {
  return window.hostChannels !== undefined
}

export function isMacPlatform(): boolean {
  return navigator.platform.toUpperCase().includes('MAC') || navigator.userAgent.includes('Macintosh')
}

/** As Node names it in the desktop, as the browser does elsewhere. */
export function getHostPlatform(): string {
  return window.hostChannels?.platform ?? navigator.platform
}
