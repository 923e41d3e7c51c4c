import { homedir } from 'node:os'
import path from 'node:path'

/** The folder for files that belong to the desktop application. */
export function applicationDataFolder(platform = process.platform, environment = process.env): string {
  return path.join(applicationDataRoot(platform, environment), 'korvane')
}

function applicationDataRoot(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): string {
  if (platform === 'darwin') return path.join(homedir(), 'Library', 'Application Support')
  if (platform === 'win32') return environment.APPDATA || path.join(homedir(), 'AppData', 'Roaming')
  const configured = environment.XDG_CONFIG_HOME
  // A relative value would lead to a different folder from every working folder. The standard ignores it, too.
  return configured && path.isAbsolute(configured) ? configured : path.join(homedir(), '.config')
}
