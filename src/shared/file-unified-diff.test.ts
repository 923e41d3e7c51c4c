/*
 * Pins the exact patch text, including its tabs and line feeds, and the name used when a path has
 * nothing left.
 */
import { expect, test } from 'vitest'
import { createFileUnifiedDiff } from './file-unified-diff.ts'

test('a patch as git writes it, with 4 lines of context and a harmless path', () => {
  const before = '1\n2\n3\n4\n5\n6\n'
  expect(createFileUnifiedDiff('C:\\proj\\a b.txt', before, `${before}7\n`, 'Original', 'Current')).toBe(
    [
      'diff --git a/C_/proj/a_b.txt b/C_/proj/a_b.txt',
      '--- a/C_/proj/a_b.txt\tOriginal',
      '+++ b/C_/proj/a_b.txt\tCurrent',
      '@@ -3,4 +3,5 @@',
      ' 3\n 4\n 5\n 6\n+7\n',
    ].join('\n'),
  )
  // Stripping the leading slash leaves an empty path, which becomes `file`.
  expect(createFileUnifiedDiff('/', '', 'a\n', '', '')).toMatch(/^diff --git a\/file b\/file\n/)
})
