/*
 * Checks how a step is summed up on one line, and how the group card moves between its
 * placeholder, its latest step and the full list. One card is rendered again with further steps,
 * as happens while an answer runs.
 */
import { expect, it } from 'vitest'
import { renderPage } from '#test/support/render.tsx'
import type { ExecutionStep } from '#types/execution-step.ts'
import { InlineToolGroupCard } from './InlineToolGroupCard.tsx'
import { summarizeToolParams } from './tool-step.ts'

const makeStep = (id: string, fields: Partial<ExecutionStep> = {}): ExecutionStep => ({
  id,
  toolName: 'read',
  status: 'success',
  timestamp: 1,
  ...fields,
})

// Sixty characters stay whole and 61 are cut. The path of 61 characters keeps its last 57, which
// drops the 'b' at its start. In the fourth row the empty 'first' is already a string, so 'second'
// isn't reached.
it.each([
  ['bash', { command: 'a'.repeat(60) }, 'a'.repeat(60)],
  ['bash', { command: 'a'.repeat(61) }, `${'a'.repeat(60)}…`],
  ['bash', { path: `b${'a'.repeat(60)}` }, `…${'a'.repeat(57)}`],
  ['edit', { count: 3, first: '', second: 'x' }, ''],
  ['edit', { count: 3, second: 'x' }, 'x'],
  ['edit', undefined, ''],
])('sums up %s with %j', (toolName, params, summary) => {
  expect(summarizeToolParams(makeStep('a', { toolName, params }))).toBe(summary)
})

it('shows the latest step, and all of them with their details on demand', async () => {
  const card = (...steps: ExecutionStep[]) => (
    <InlineToolGroupCard stepIds={['a', 'b']} stepLookup={new Map(steps.map((step) => [step.id, step]))} />
  )
  // Neither id is in the lookup yet, so only the placeholder is drawn.
  const page = await renderPage(card())
  expect(document.querySelector('[aria-hidden=true]')?.textContent).toBe('工具执行')

  const first = makeStep('a', { params: {}, result: 'text', error: 'gone', status: 'error' })
  await page.render(card(first, makeStep('b', { toolName: 'my_tool', status: 'running' })))
  page.control('工具执行中')
  expect(page.text()).toContain('my_tool')
  expect(page.text()).not.toContain('读取文件')

  const last = makeStep('b', { toolName: 'my_tool', result: 'x'.repeat(12_001) })
  await page.render(card(first, last))
  expect(page.text()).toBe('工具执行2✓my_tool')
  await page.click('✓my_tool')
  expect(page.text()).toBe(
    `工具执行2✗1.读取文件✓2.my_tool结果${'x'.repeat(12_000)}\n…内容较长，仅显示前 12,000 字符，共 12,001 字符。`,
  )
  // Rows open and close on their own: this press folds step 2, the next one opens step 1, whose
  // error takes the place of its result.
  await page.click('✓2.my_tool')
  await page.click('✗1.读取文件')
  expect(page.text()).toBe('工具执行2✗1.读取文件参数{}错误gone✓2.my_tool')
  await page.click('工具执行2')
  expect(page.text()).toBe('工具执行2✓my_tool')
})

it('a single step without details can only be listed', async () => {
  const page = await renderPage(
    <InlineToolGroupCard stepIds={['a', 'lost']} stepLookup={new Map([['a', makeStep('a')]])} />,
  )
  // The id 'lost' has no step and isn't counted. One step without details gives the head nothing
  // to expand, yet a press on the step's own row still leads to the list.
  expect(page.control('工具执行1')).toHaveProperty('disabled', true)
  await page.click('✓读取文件')
  expect(page.control('✓1.读取文件')).toHaveProperty('disabled', true)
  await page.click('工具执行1')
  page.control('✓读取文件')
})
