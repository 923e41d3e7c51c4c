/*
 * Checks how argument names and edits written as text are brought into shape, including texts that
 * are cut off or go on behind the list.
 */
import { expect, test } from 'vitest'
import { normalizeToolParams } from './file-arguments.ts'

/**
 * Holds brackets, a quote and a backslash inside strings, so a search for the end of the list
 * succeeds only if it skips strings and their escapes.
 */
const list = [{ oldText: 'a "]" \\', newText: '{' }]
const json = JSON.stringify(list)

test.each<[args: object, normalized: object]>([
  [
    { file_path: 'a', old_string: '', new_string: 'b' },
    { path: 'a', oldText: '', newText: 'b' },
  ],
  [
    { path: '', file_path: 'a' },
    { path: '', file_path: 'a' },
  ],
  [{ edits: ` ${json} ` }, { edits: list }],
  [{ edits: `${json}, "file_path": "a\\"\\u0062" } …` }, { edits: list, path: 'a"b' }],
  [
    { file_path: 'top', edits: `${json},"path":"inner"}` },
    { edits: list, path: 'top' },
  ],
  [{ edits: `${json}, "path": "a\\x"}` }, { edits: list }],
  [{ edits: `${json} and more` }, { edits: list }],
  [{ edits: '[{]}' }, { edits: '[{]}' }],
  [{ edits: '[1, "a' }, { edits: '[1, "a' }],
  [{ edits: 'text' }, { edits: 'text' }],
])('%j is read as %j', (args, normalized) => {
  expect(normalizeToolParams(args)).toEqual(normalized)
})
