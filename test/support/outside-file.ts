import { realpathSync } from 'node:fs'
import path from 'node:path'

/** A file of the system, which lies in no folder that agents may use by default, wherever the project lies. */
export const OUTSIDE_FILE = realpathSync(
  process.platform === 'win32' ? path.join(process.env.SystemRoot ?? 'C:\\Windows', 'win.ini') : '/etc/hosts',
)
