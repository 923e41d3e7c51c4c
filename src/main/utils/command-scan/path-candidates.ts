// Decides from its text alone whether a shell word names a local path.

const X509_NAMES = [
  ...['C', 'ST', 'L', 'O', 'OU', 'CN', 'DC', 'UID', 'SN', 'GN', 'T', 'emailAddress', 'serialNumber'],
  ...['businessCategory', 'street', 'postalCode', 'jurisdictionC', 'jurisdictionST'],
]
const X509_SUBJECT = new RegExp(`^(?:/(?:${X509_NAMES.join('|')})=[^/]*)+$`, 'i')

const EMBEDDED_POSIX_PATH = /(?:^|[=(,{])(\/[^"'`<>|;&]*)/
const EMBEDDED_WINDOWS_PATH = /(?:^|[=(,{])((?:[a-z]:[\\/]|\\\\)[^"'`<>|;&]*)/i

/** Not `/c` and its like, which are options of Windows programs. */
const ABSOLUTE_POSIX_PATH = /^\/(?![a-z]$)/i
const POSIX_PATH = /^(?:\/(?![a-z]$)|~(?:\/|$)|\.\.?(?:\/|$))/i
const ABSOLUTE_WINDOWS_PATH = /^(?:[a-z]:[\\/]|\\\\)/i
const WINDOWS_PATH = /^(?:[a-z]:[\\/]|\\\\|~[\\/]|\.\.?(?:[\\/]|$))/i

/** The path that the word is, or that stands in it as in `--output=/tmp/a`. */
export function extractPathCandidate(
  word: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): string | undefined {
  const text = readPathText(word, platform, env)
  if (!text) return undefined
  const isWindows = platform === 'win32'
  if ((isWindows ? WINDOWS_PATH : POSIX_PATH).test(text)) return text

  const embedded = (isWindows ? EMBEDDED_WINDOWS_PATH : EMBEDDED_POSIX_PATH).exec(text)?.[1]
  const found = stripCodePunctuation(embedded ?? text)
  if (isWindows) return ABSOLUTE_WINDOWS_PATH.test(found) ? found : undefined
  return ABSOLUTE_POSIX_PATH.test(found) && !isX509DistinguishedName(found) ? found : undefined
}

/** For texts of several lines or sentences: only the whole of it may be a path. */
export function extractWholeStringPathCandidate(
  value: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): string | undefined {
  if (/[\r\n]/.test(value)) return undefined
  const text = readPathText(value, platform, env)
  return text && (platform === 'win32' ? WINDOWS_PATH : POSIX_PATH).test(text) ? text : undefined
}

/** Empty for what is no local path: web addresses, files of other machines, names on certificates. */
function readPathText(word: string, platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string {
  const expanded = expandEnvironmentVariables(word.trim(), platform, env)
  const isFileUrl = /^file:\//i.test(expanded)
  if (!isFileUrl && (/^(?:https?|data):\/\//i.test(expanded) || isRemotePathSpec(expanded))) return ''
  const text = stripCodePunctuation(isFileUrl ? readFileUrl(expanded, platform) : expanded)
  return isX509DistinguishedName(text) ? '' : text
}

function readFileUrl(url: string, platform: NodeJS.Platform): string {
  try {
    const text = decodeURIComponent(url)
    return platform === 'win32'
      ? text.replace(/^file:\/\/\/?/i, '').replaceAll('/', '\\')
      : text.replace(/^file:(?:\/\/[^/]*)?/i, '')
  } catch {
    return ''
  }
}

/** A variable that is unset or empty stays as written. */
export function expandEnvironmentVariables(
  text: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): string {
  const expand = (reference: string, name: string) => readVariable(env, name) ?? reference
  if (platform === 'win32') return text.replace(/%([a-z_]\w*)%/gi, expand)
  return text.replace(/\$\{([a-z_]\w*)\}/gi, expand).replace(/\$([a-z_]\w*)/gi, expand)
}

/** Longer values are no paths, and a command that repeats them thousands of times must not fill the memory. */
const MAX_VALUE_LENGTH = 1024

export function readVariable(env: NodeJS.ProcessEnv, name: string): string | undefined {
  const value = env[name]
  return value && value.length <= MAX_VALUE_LENGTH ? value : undefined
}

/** An equals sign stays: a heading framed by such signs would turn into a path without them. */
export function stripCodePunctuation(text: string): string {
  return text
    .replace(/^[(@{[,]+/, '')
    .replace(/(?<![)}\],`])[)}\],`]+$/, '')
    .trim()
}

/** `user@host:/path` and its like. */
export function isRemotePathSpec(text: string): boolean {
  return !/^[a-z]:[\\/]/i.test(text) && /^(?:[\w.-]+@)?(?:[\w.-]+|\[[^\]]*\]):[\\/]/.test(text)
}

/** `/C=US/CN=host`, as the options of certificate tools take it. */
export function isX509DistinguishedName(text: string): boolean {
  return X509_SUBJECT.test(text)
}
