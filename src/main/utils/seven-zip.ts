/*
 * Collects the paths at which a 7-Zip program may lie on Windows and picks the first that is a
 * file. Environment variables, registry, usual folders and search path are put into one ordered
 * list, and each place is then turned into program paths. Duplicates are dropped last, so a path
 * keeps its earliest rank.
 */
import path from 'node:path'
import { isFile } from '#main/base/files.ts'
import type { ReadProgramOutput } from '#main/base/program-output.ts'
import { getShellPathFromLoginShell } from './shell-env/shell-env.ts'
import { readRegistryValues } from './windows-registry.ts'

const SEVEN_ZIP_REGISTRY_KEYS = [
  'HKLM\\SOFTWARE\\7-Zip',
  'HKLM\\SOFTWARE\\WOW6432Node\\7-Zip',
  'HKCU\\SOFTWARE\\7-Zip',
]
const PROGRAMS = ['7z.exe', '7za.exe', '7zz.exe']
const PATH_TIMEOUT_MS = 5_000

/** The first 7-Zip program that there is. Its installer leaves it off the search path. Only looked for on Windows. */
export async function findWindowsSevenZipExecutable(
  env: NodeJS.ProcessEnv = process.env,
): Promise<string | undefined> {
  return process.platform === 'win32' ? (await getWindowsSevenZipCandidates(env)).find(isFile) : undefined
}

/** Where it may lie, the most likely places first. */
export async function getWindowsSevenZipCandidates(
  env: NodeJS.ProcessEnv = process.env,
  readOutput?: ReadProgramOutput,
): Promise<string[]> {
  // The names' case means nothing on Windows, but a copied environment tells them apart.
  const variables = new Map(Object.entries(env).map(([name, value]) => [name.toLowerCase(), value]))
  // Gives a list of one or none, so that an unset variable adds nothing when spread. The fallback
  // serves only an unset variable, not an empty one.
  const inFolderOf = (variable: string, folder: string, fallback?: string) => {
    const parent = variables.get(variable.toLowerCase()) ?? fallback
    return parent ? [path.win32.join(parent, folder)] : []
  }
  const registered = await Promise.all(
    SEVEN_ZIP_REGISTRY_KEYS.map((key) =>
      readRegistryValues(key, ['Path', 'Path64'], readOutput).catch(() => []),
    ),
  )
  // The cached environment answers here, so `env` matters only if nothing has loaded it before.
  const searchPath =
    process.platform === 'win32'
      ? await getShellPathFromLoginShell({ env, timeoutMs: PATH_TIMEOUT_MS })
      : variables.get('path')
  const places = [
    variables.get('seven_zip_path') || variables.get('sevenzip_path') || '',
    ...registered.flat(),
    ...inFolderOf('PROGRAMFILES', '7-Zip', 'C:\\Program Files'),
    ...inFolderOf('PROGRAMFILES(X86)', '7-Zip', 'C:\\Program Files (x86)'),
    ...inFolderOf('ProgramW6432', '7-Zip'),
    ...inFolderOf('LOCALAPPDATA', '7-Zip'),
    ...inFolderOf('LOCALAPPDATA', 'Programs\\7-Zip'),
    ...inFolderOf('USERPROFILE', 'scoop\\apps\\7zip\\current'),
    ...inFolderOf('ChocolateyInstall', 'bin'),
    ...(searchPath?.split(';') ?? []),
  ]
  const candidates = new Map<string, string>()
  for (const candidate of places.flatMap(getPrograms)) {
    // The key ignores case, while the value keeps the spelling met first.
    if (!candidates.has(candidate.toLowerCase())) candidates.set(candidate.toLowerCase(), candidate)
  }
  return [...candidates.values()]
}

/** A place is the program itself or its folder. */
function getPrograms(place: string): string[] {
  // Trimmed first, since the quotes are only matched at the very ends.
  const unquoted = place.trim().replace(/^"|"$/g, '')
  if (!unquoted) return []
  if (/\.(?:exe|cmd|bat)$/i.test(unquoted)) return [unquoted]
  return PROGRAMS.map((program) => path.win32.join(unquoted, program))
}
