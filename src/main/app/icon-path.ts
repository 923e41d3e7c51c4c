/*
 * Resolves the platform's icon file from this module's own location; Linux, for example, gets
 * s-logo.png.
 */
import { fileURLToPath } from 'node:url'

const ICONS: Partial<Record<NodeJS.Platform, string>> = { win32: 's-logo-win.png', darwin: 's-logo-mac.png' }

export function resolveAppIconPath(): string {
  const name = ICONS[process.platform] ?? 's-logo.png'
  return fileURLToPath(new URL(`../../renderer/assets/${name}`, import.meta.url))
}
