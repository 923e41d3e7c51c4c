import { beforeEach, expect, it, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { MessageInput } from './MessageInput.tsx'
import type { MessageInputProps } from './message-input-props.ts'

const onSend = vi.fn()
const onDirectReply = vi.fn()
let tabCount = 0

beforeEach(() => {
  vi.resetAllMocks()
  stubBridge({}, { invoke: async () => undefined })
})

/** Each has an agent of its own, unless it is given one. */
async function renderInput(first: Partial<MessageInputProps> = {}) {
  const activeTabId = `tab-${++tabCount}`
  const draw = (props: Partial<MessageInputProps>) => (
    <ShortcutProvider runtime="web" os="linux">
      <ConfirmProvider>
        <MessageInput activeTabId={activeTabId} onSend={onSend} onDirectReply={onDirectReply} {...props} />
      </ConfirmProvider>
    </ShortcutProvider>
  )
  const page = await renderPage(draw(first))
  const field = () => page.control('消息') as HTMLTextAreaElement
  return {
    page,
    field,
    render: (props: Partial<MessageInputProps>) => page.render(draw(props)),
    type: (text: string) => page.fill('消息', text),
    sent: () => onSend.mock.calls.map(([text, , , options]) => (options.isSupplementary ? `+${text}` : text)),
  }
}

it('Enter sends what was typed, adds it to a running answer, or waits', async () => {
  const { page, field, type, sent, render } = await renderInput()
  await type('   ')
  await page.press('Enter')
  await type(' first ')
  await page.press('Enter', { shiftKey: true })
  await page.press('Enter', { isComposing: true })
  expect(sent()).toEqual([])
  await page.press('Enter')
  expect(sent()).toEqual(['first'])
  expect(field().value).toBe('')

  await render({ isGenerating: true })
  await page.press('Enter')
  await type('more')
  await page.press('Enter')
  expect(sent()).toEqual(['first', '+more'])

  await render({ isGenerating: true, isSummarizing: true })
  await type('later')
  await page.press('Enter')
  expect(sent()).toHaveLength(2)
  expect(field().value).toBe('later')
})

it('each agent keeps its own unsent text', async () => {
  const { field, type, render } = await renderInput({ activeTabId: 'one' })
  await type('for one')
  await render({ activeTabId: 'two' })
  expect(field().value).toBe('')
  await type('for two')
  await render({ activeTabId: 'one' })
  expect(field().value).toBe('for one')
  await render({ activeTabId: 'two' })
  expect(field().value).toBe('for two')
})

it('clearing the conversation asks first, and a refusal keeps the text', async () => {
  const { page, field, type, sent } = await renderInput()
  await type('/New ')
  await page.press('Enter')
  await page.click('取消')
  expect(field().value).toBe('/New ')
  await page.press('Enter')
  await page.click('确定')
  expect(sent()).toEqual(['/New'])
})

it('the arrow keys fetch back what was sent, each text once, and the unsent text after it', async () => {
  const { page, field, type } = await renderInput()
  for (const text of ['a', 'b', 'a', '/memory']) {
    await type(text)
    await page.press('Enter')
  }
  const shown = async (key: string) => {
    await page.press(key)
    return field().value
  }
  for (const [key, text] of [
    ['ArrowDown', ''],
    ['ArrowUp', 'a'],
    ['ArrowUp', 'b'],
    ['ArrowUp', 'b'],
    ['ArrowDown', 'a'],
    ['ArrowDown', ''],
  ] as const) {
    expect(await shown(key)).toBe(text)
  }

  await type('one\ntwo')
  field().setSelectionRange(5, 5)
  expect(await shown('ArrowUp')).toBe('one\ntwo')
  field().setSelectionRange(0, 0)
  expect(await shown('ArrowUp')).toBe('a')
  expect(await shown('ArrowDown')).toBe('one\ntwo')
})

it('a direct reply goes to the customer and is no message to the agent', async () => {
  const { page, field, type, render } = await renderInput()
  await render({ isSmartKfTab: true, isConnectorTab: true, wecomReplyMode: 'direct' })
  await type('您好')
  await page.press('Enter')
  expect(onDirectReply).toHaveBeenCalledExactlyOnceWith('您好')
  expect(onSend).not.toHaveBeenCalled()
  expect(field().value).toBe('')
})
