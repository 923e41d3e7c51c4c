import { existsSync } from 'node:fs'
import { readVariable, stripCodePunctuation } from './path-candidates.ts'
import { matchesWildcards } from './wildcards.ts'

const ASSIGNED_DEFAULT = /\$\{([a-z_]\w*):?[-=+?]([^{}]*)\}/gi
const PART_OF_VALUE = /\$\{([a-z_]\w*)(?:%|:[\s(]*-?\d|\/)[^{}]*\}\/?/gi
/** Other changes of a value, but `${X##*\/}`, which only leaves the last name of a path. */
const CHANGED_VALUE = /\$\{([a-z_]\w*)(?:#(?!#?\*\/)|[\^,@])[^{}]*\}/gi
const VARIABLE = /\$(?:\{([a-z_]\w*|[\d@*])\}|([a-z_]\w*|[\d@*]))/gi

/** Longer words aren't looked at for braces, which could make thousands of words of them. */
const MAX_BRACED_LENGTH = 4096
const MAX_ALTERNATIVES = 32

/**
 * What a POSIX shell or Bash may make of a word that isn't written as it is meant: with escapes, unset variables,
 * defaults and braces. Which parts stood in quotes isn't known here, so some of the results never come about.
 */
export function listShellSpellings(
  word: string,
  env: NodeJS.ProcessEnv,
  isUnknownVariable: (name: string) => boolean,
): string[] {
  if (!/[\\$]|\{[^{}]*,|^~[\w+-]|^-[a-z]*[/~.]|\.[*?[]/i.test(word)) return []
  const expanded = word
    // Homes of other users, and the folders in which the shell has been.
    .replace(/^~(?:([a-z_][\w-]*)|[+-])(?=\/|$)/i, (_, user?: string) => (user ? `/home/${user}` : '..'))
    // Some shells put the parent folder in the place of `.*` and its like.
    .replace(/(?<![^/])\.[*?[][^/]*(?=\/[^/])/g, (name) => (matchesWildcards(name, '..') ? '..' : name))
    // An option may have its file right behind it.
    .replace(/^-[a-z]*[foCKT](?=[/~]|\.\.?\/)/, '')
    // A part of a path that is known: nobody can tell here which.
    .replace(PART_OF_VALUE, (reference, name: string) => (env[name]?.startsWith('/') ? '/./' : reference))
    .replace(CHANGED_VALUE, (reference, name: string) => readVariable(env, name) ?? reference)
    .replace(ASSIGNED_DEFAULT, (_, name: string, value: string) => readVariable(env, name) ?? value)
    .replace(VARIABLE, (reference, braced?: string, plain?: string) => {
      const name = braced ?? plain ?? ''
      return readVariable(env, name) ?? (env[name] || isUnknownVariable(name) ? reference : '')
    })
  const unescaped = expanded
    // `$'…'` and `$"…"` have lost their quotes.
    .replace(/\$(?=[\\/~.])/g, '')
    .replace(/\\x([\da-f]{1,2})|\\u([\da-f]{4})/gi, (_, short?: string, long?: string) =>
      String.fromCharCode(Number.parseInt(short ?? long ?? '', 16)),
    )
    .replace(/\\([0-7]{1,4})/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 8) & 0xff))
    .replace(/\\(.)/gs, '$1')
  return [...new Set([expanded, ...expandBraces(unescaped)])].filter((spelling) => spelling !== word)
}

const COMPUTED_VALUE = /\$\([^()]*\)|`[^`]*`|\$\{[^{}]*\}|\$(?:\w+|[@*])|[)`]/y

/**
 * The path that remains when the unknown values in front of it are empty, as in `$(true)/etc/hosts`. Most such values
 * are folders, so it counts only when there is such a file.
 */
export function findPathBehindValue(word: string): string | undefined {
  const text = word.replace(/^file:\/\//i, '')
  let start = 0
  for (COMPUTED_VALUE.lastIndex = 0; COMPUTED_VALUE.test(text); ) start = COMPUTED_VALUE.lastIndex
  const rest = start > 0 ? stripCodePunctuation(text.slice(start)) : ''
  return /^\/[^/]+\/./.test(rest) && existsSync(rest) ? rest : undefined
}

function expandBraces(word: string): string[] {
  if (word.length > MAX_BRACED_LENGTH) return [word]
  const finished: string[] = []
  const pending = [word]
  while (pending.length > 0 && pending.length + finished.length <= MAX_ALTERNATIVES) {
    const next = pending.pop() ?? ''
    const match = /\{([^{}]*,[^{}]*)\}/.exec(next)
    if (!match) {
      finished.push(next)
      continue
    }
    const [braces, list = ''] = match
    const before = next.slice(0, match.index)
    const after = next.slice(match.index + braces.length)
    pending.push(...list.split(',').map((item) => before + item + after))
  }
  return [...finished, ...pending]
}
