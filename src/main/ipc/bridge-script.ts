import { createBridge, createHostChannels, createOwnInputs } from '#shared/bridge.ts'
import { BRIDGE_CALLS, BRIDGE_EVENTS } from '#types/bridge.ts'

/**
 * The script that the window runs before the page. It turns the shell's `__korvaneHost` into the page's globals
 * `korvane` and `hostChannels`. Node has stripped the types from the functions whose source it takes.
 */
export function buildBridgeScript(): string {
  return `(() => {
'use strict'
const host = globalThis.__korvaneHost
delete globalThis.__korvaneHost
${createOwnInputs}
${createBridge}
${createHostChannels}
const publish = (name, value) => Object.defineProperty(globalThis, name, { value, enumerable: true })
publish('korvane', createBridge(${JSON.stringify(BRIDGE_CALLS)}, ${JSON.stringify(BRIDGE_EVENTS)}, host))
publish('hostChannels', createHostChannels(host))
})()
`
}
