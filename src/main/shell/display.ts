import { safeJsonParse } from '#shared/utils/json.ts'

/** Where a Linux program finds the desktop of its user. */
const VARIABLES = [
  'DISPLAY',
  'WAYLAND_DISPLAY',
  'XAUTHORITY',
  'XDG_CURRENT_DESKTOP',
  'XDG_RUNTIME_DIR',
  'XDG_SESSION_TYPE',
  'DBUS_SESSION_BUS_ADDRESS',
]

export function hasDisplay(platform = process.platform, environment = process.env): boolean {
  return platform !== 'linux' || Boolean(environment.DISPLAY || environment.WAYLAND_DISPLAY)
}

export function describeDisplay(): string {
  return JSON.stringify(Object.fromEntries(VARIABLES.map((name) => [name, process.env[name]])))
}

/** Takes over the display of a later start: this host may have begun before its user's desktop. */
export function adoptDisplay(description: string): void {
  const display = safeJsonParse<NodeJS.ProcessEnv>(description, {})
  if (process.platform !== 'linux' || !hasDisplay('linux', display)) return
  for (const name of VARIABLES) {
    if (display[name]) process.env[name] = display[name]
    else delete process.env[name]
  }
}
