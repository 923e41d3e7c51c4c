/*
 * Checks the lookups that pick a text by language: retry phrases, tool labels and the quick-start
 * guide. The cases concentrate on the fallbacks, where a language, tool name or phrase is unknown.
 */
import { expect, test } from 'vitest'
import { getQuickStartGuide } from './quick-start-guide.ts'
import { getRetryHint, localizeRetryHint } from './retry-hints.ts'
import { getToolLabel, resolveToolLabel } from './tool-labels.ts'

test('retry phrases grow with the retries and change language', () => {
  // Counts 0 and 1 share the first phrase, and 7 is capped at the fifth and last.
  expect([0, 1, 2, 7].map((retry) => getRetryHint(retry, 'en'))).toEqual([
    'Working hard on it',
    'Working hard on it',
    'Pushing through',
    'Giving it another shot',
  ])
  expect(localizeRetryHint('Pushing through', 'zh')).toBe('任务持续推进中')
  expect(localizeRetryHint('任务全力处理中', 'en')).toBe('Trying my best')
  expect(localizeRetryHint('Reading', 'zh')).toBe('Reading')
})

test('a tool shows its own label, else that of the table, else its name', () => {
  expect(getToolLabel('bash', 'en')).toBe('Run command')
  expect(getToolLabel('bash', 'fr')).toBe('执行命令')
  // Every object inherits `constructor`, so a plain index into the table would find a function
  // here instead of nothing.
  expect(getToolLabel('constructor')).toBe('constructor')
  expect(resolveToolLabel('thinking', '思考过程', 'en')).toBe('思考过程')
  // A stored label equal to the tool's name counts as none.
  expect(resolveToolLabel('bash', 'bash', 'en')).toBe('Run command')
})

test('both quick-start guides have the same sections', () => {
  // Keeps only the heading marks and section numbers, such as `## 1.`, so that guides in different
  // languages can be compared.
  const outline = (language: string) =>
    getQuickStartGuide(language)
      .match(/^#+ (\d+\.)?/gm)
      ?.map((heading) => heading.trim())
  expect(outline('en')).toEqual(outline('zh'))
  // `fr` gets the Chinese guide. Subheadings shrink to `###` and drop out of the filter, which
  // leaves the 13 numbered sections.
  expect(outline('fr')?.filter((heading) => heading.startsWith('## '))).toHaveLength(13)
})
