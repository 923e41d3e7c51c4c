/*
 * Drives MessageInput in a page with a stubbed bridge, through what a user does: typing, pressing
 * keys, dropping files and switching agents. renderInput gives each test its own tab id and a
 * small set of helpers; the results are read mainly from the field, the open list and the calls to
 * the two send mocks. The mocks are shared by the whole file and made ready before each test.
 * Steps within a test build on each other, so their order counts.
 */
import { act, createRef } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { AgentTabSummary } from '#types/agent-tab.ts'
import type { KorvaneBridge } from '#types/bridge.ts'
import { MessageInput } from './MessageInput.tsx'
import type { MessageInputHandle, MessageInputProps } from './message-input-props.ts'

const onSend = vi.fn()
const onDirectReply = vi.fn()
/**
 * Counts on across the tests: unsent text is kept per tab id, so a reused id could bring text from
 * an earlier test.
 */
let tabCount = 0

const uploadFile = vi.fn<KorvaneBridge['uploadFile']>()
const deleteTempFile = vi.fn(async () => ({ success: true as const }))
const getRecentFiles = async () => ({
  success: true as const,
  files: [
    {
      id: 1,
      tabId: '',
      filePath: '/work/report.md',
      fileName: 'report.md',
      action: 'edit' as const,
      updatedAt: 0,
    },
  ],
})
/**
 * Files named 'own…' have a path and are attached in place; for the rest the empty path leads to
 * an upload.
 */
const getPathForFile = ({ name }: File) => (name.startsWith('own') ? `/home/${name}` : '')

beforeEach(() => {
  vi.clearAllMocks()
  // True means the message was taken, which empties the field.
  onSend.mockReturnValue(true)
  // clearAllMocks forgets calls but keeps implementations, and one test below puts in its own
  // upload.
  uploadFile.mockImplementation(async (name, _dataUrl, size, type) => ({
    success: true,
    file: { id: name, name, path: `/uploads/${name}`, size, type },
  }))
  stubBridge(
    { ...idleHost, getPathForFile, uploadFile, deleteTempFile, getRecentFiles },
    { invoke: async () => undefined },
  )
})

/** The controls below the text have tests of their own. */
const idleHost: Partial<KorvaneBridge> = {
  getModelConfigProfiles: async () => ({ success: true, data: { success: true, profiles: [] } }),
  getTabSelectedModelConfig: async () => ({ success: true, selectedModelConfigId: null, profile: null }),
  onModelConfigUpdate: () => () => {},
  getTabSecurityBoundary: async () => ({ success: true, fullAccess: false }),
  onTabUpdated: () => () => {},
  whisperGetStatus: async () => ({ success: false, error: '' }),
  onWhisperDownloadProgress: () => () => {},
  onWhisperModelChanged: () => () => {},
}

const file = (name: string) => new File(['text'], name, { type: 'text/plain' })

/** Each has an agent of its own, unless it is given one. */
async function renderInput(first: Partial<MessageInputProps> = {}) {
  const activeTabId = `tab-${++tabCount}`
  const input = createRef<MessageInputHandle>()
  // Starts from the defaults each time: props of an earlier render are gone unless given again.
  const draw = (props: Partial<MessageInputProps>) => (
    <ShortcutProvider runtime="web" os="linux">
      <ConfirmProvider>
        <MessageInput
          ref={input}
          activeTabId={activeTabId}
          onSend={onSend}
          onDirectReply={onDirectReply}
          {...props}
        />
      </ConfirmProvider>
    </ShortcutProvider>
  )
  const page = await renderPage(draw(first))
  // Looked up at each use, since another agent gets another textarea.
  const field = () => page.control('消息') as HTMLTextAreaElement
  return {
    page,
    field,
    drop: (...names: string[]) => act(async () => input.current?.handleDroppedFiles(names.map(file))),
    /** The lines of the open list. */
    suggestions: () => [...document.querySelectorAll('[role=option]')].map(({ textContent }) => textContent),
    render: (props: Partial<MessageInputProps>) => page.render(draw(props)),
    type: (text: string) => page.fill('消息', text),
    // A '+' marks text added to a running answer. This fits only calls with a fourth argument; a
    // call without options would throw here.
    sent: () => onSend.mock.calls.map(([text, , , options]) => (options.isSupplementary ? `+${text}` : text)),
  }
}

it('Enter sends what was typed, adds it to a running answer, or waits', async () => {
  const { page, field, type, sent, render } = await renderInput()
  await type('   ')
  await page.press('Enter')
  await type(' first ')
  await page.press('Enter', { shiftKey: true })
  // Enter during composition belongs to the input method.
  await page.press('Enter', { isComposing: true })
  expect(sent()).toEqual([])
  onSend.mockReturnValueOnce(false)
  await page.press('Enter')
  expect(field().value).toBe(' first ')
  await page.press('Enter')
  // Twice, because the refused call is recorded, too. The text is sent trimmed, though the field
  // kept its blanks.
  expect(sent()).toEqual(['first', 'first'])
  expect(field().value).toBe('')

  await render({ isGenerating: true })
  await page.press('Enter')
  await type('more')
  await page.press('Enter')
  expect(sent().slice(2)).toEqual(['+more'])
})

it('each agent keeps its own unsent text, in a field with an undo of its own', async () => {
  const { field, type, render } = await renderInput({ activeTabId: 'one' })
  const first = field()
  const marked = () => document.querySelector('.highlights mark')?.textContent
  await type('for $one$')
  expect(marked()).toBe('$one$')
  await render({ activeTabId: 'two' })
  expect(marked()).toBe(undefined)
  expect(field()).not.toBe(first)
  expect(document.activeElement).toBe(field())
  expect(field().value).toBe('')
  await type('for two')
  await render({ activeTabId: 'one' })
  expect(field().value).toBe('for $one$')
  // Both agents now have the same text, so the switch must work without a change of the value.
  await type('for two')
  await render({ activeTabId: 'two' })
  expect(field().value).toBe('for two')
})

it('clearing a conversation asks first, and never clears another one', async () => {
  const { page, field, type, sent, render } = await renderInput()
  await type('/New ')
  await page.press('Enter')
  await page.click('取消')
  expect(field().value).toBe('/New ')
  await page.press('Enter')
  await page.click('确定')
  expect(sent()).toEqual(['/New'])

  await type('/new ')
  await page.press('Enter')
  // The tab changes while the dialog is open, so the answer must not reach the agent now shown.
  await render({ activeTabId: 'opened by a notice' })
  await page.click('确定')
  expect(sent()).toHaveLength(1)
})

it('the arrow keys fetch back what was sent, each text once, and the unsent text after it', async () => {
  const { page, field, type } = await renderInput()
  // Leaves a list of 'b', 'a': the second 'a' replaces the first, and '/memory' is not kept.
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
  // Offset 5 lies in the second line, which starts at 4: there ArrowUp is left to the caret.
  field().setSelectionRange(5, 5)
  expect(await shown('ArrowUp')).toBe('one\ntwo')
  field().setSelectionRange(0, 0)
  expect(await shown('ArrowUp')).toBe('a')
  expect(await shown('ArrowDown')).toBe('one\ntwo')
})

it('a direct reply goes to the customer, is no message to the agent, and comes back when it fails', async () => {
  const { page, field, type, render } = await renderInput()
  await render({ isSmartKfTab: true, wecomReplyMode: 'direct' })
  // The first reply arrives, the second fails.
  onDirectReply.mockResolvedValueOnce(true).mockResolvedValueOnce(false)
  await type('您好')
  await page.press('Enter')
  expect(onDirectReply).toHaveBeenCalledExactlyOnceWith('您好')
  expect(onSend).not.toHaveBeenCalled()
  expect(field().value).toBe('')
  await type('再见')
  await page.press('Enter')
  expect(field().value).toBe('再见')
})

it('names agents and files while they are typed', async () => {
  const tabs = ['Westbrook', '合同审阅', 'C#'].map((title) => ({ id: title, title }) as AgentTabSummary)
  const { page, field, type, suggestions, sent } = await renderInput({ tabs })
  await type('ask #')
  expect(suggestions()).toHaveLength(3)
  await type('ask #W')
  // textContent joins the parts of a line without gaps: title, kind and closing mark.
  expect(suggestions()).toEqual(['Westbrook智能体#'])
  await page.press('Enter')
  expect(field().value).toBe('ask #Westbrook#')

  await type('ask #Westbrook# about @rep')
  // The recent files come from an asynchronous call, so the list may open late.
  await vi.waitFor(() => expect(suggestions()).toEqual(['report.mdmd/work@']))
  await page.press('Tab')
  expect(field().value).toBe('ask #Westbrook# about @附件1@')

  // '#C' opens the list and Escape closes it; the finished '#C#' must not open it again, or Enter
  // would choose instead of send.
  await type('ask #Westbrook# about @附件1@ #C')
  await page.press('Escape')
  await type('ask #Westbrook# about @附件1@ #C#')
  expect(suggestions()).toEqual([])
  await page.press('Enter')
  expect(sent()).toEqual(['ask #Westbrook# about @附件1@ #C#'])
  expect(onSend.mock.lastCall?.[2]).toMatchObject([{ path: '/work/report.md', isReference: true }])
})

it('a command runs once for two quick presses, and one with an argument is only written', async () => {
  const { page, field, type, sent, suggestions } = await renderInput()
  await type('/me')
  expect(suggestions()).toHaveLength(2)
  await page.press('Enter')
  await page.press('Enter')
  expect(onSend.mock.calls).toEqual([['/memory']])
  // The '/memory' call has no options, so sent() would fail on it below.
  onSend.mockClear()

  await type('/re')
  await page.press('Enter')
  await page.press('Enter')
  expect(field().value).toBe('/review ')
  expect(sent()).toEqual([])
})

it('files go with the message, and the text counts them', async () => {
  const { page, field, type, drop } = await renderInput()
  await drop('own.txt', 'copy.txt', 'own-2.txt')
  await vi.waitFor(() => expect(field().value).toBe('@附件1@ @附件2@ @附件3@ '))
  await page.click('删除文件 copy.txt')
  // The third file moves up to number 2.
  expect(field().value).toBe('@附件1@ @附件2@ ')
  // The removed file was an upload, so its copy goes, too.
  expect(deleteTempFile).toHaveBeenCalledExactlyOnceWith('/uploads/copy.txt')

  // Overwrites the marks as well; the files still go with the message.
  await type('read')
  await page.press('Enter')
  expect(onSend.mock.lastCall?.[2]).toMatchObject([{ path: '/home/own.txt' }, { path: '/home/own-2.txt' }])
  await type('again')
  await page.press('Enter')
  expect(onSend.mock.lastCall?.[2]).toBeUndefined()
})

it('files named elsewhere on the page are attached once, also several at a time', async () => {
  const { field, type } = await renderInput()
  await type('see ')
  // One act for all three, so an event may arrive before the page is drawn again and must build on
  // the one before.
  await act(async () => {
    for (const fileName of ['a.md', 'b.md', 'a.md']) {
      sendPageEvent('korvane:add-file-reference', { filePath: `/work/${fileName}`, fileName })
    }
  })
  expect(field().value).toBe('see @附件1@@附件2@')
  expect(document.querySelectorAll('.attachments > li')).toHaveLength(2)
})

it('a message waits for its files, and they stay with their agent', async () => {
  // Holds the upload open until the test resolves it.
  const upload = Promise.withResolvers<void>()
  uploadFile.mockImplementation(async (name, _dataUrl, size, type) => {
    await upload.promise
    return { success: true, file: { id: name, name, path: `/uploads/${name}`, size, type } }
  })
  const { page, field, type, drop, render, sent } = await renderInput({ activeTabId: 'uploading' })
  await type('read')
  await drop('slow.txt')
  await page.press('Enter')
  expect(sent()).toEqual([])

  await render({ activeTabId: 'other' })
  // The upload ends while another agent is shown; its mark must go to the text of 'uploading'.
  await act(async () => upload.resolve())
  expect(field().value).toBe('')
  await render({ activeTabId: 'uploading' })
  expect(field().value).toBe('read @附件1@ ')
  await page.press('Enter')
  expect(sent()).toEqual(['read @附件1@'])
})

it.each(['dialog', 'menu', 'listbox'])('leaves the focus in an open %s', async (role) => {
  const { field, render } = await renderInput()
  // Enabling the field is a moment at which it takes the focus.
  const enableAgain = async () => {
    await render({ disabled: true })
    await render({ disabled: false })
  }
  expect(document.activeElement).toBe(field())
  const open = document.body.appendChild(document.createElement('div'))
  open.role = role
  // A plain div takes focus only with a tabindex.
  open.tabIndex = -1
  open.focus()
  await enableAgain()
  expect(document.activeElement).toBe(open)
  // Removing the focused element leaves the focus on the body, so the field may take it.
  open.remove()
  await enableAgain()
  expect(document.activeElement).toBe(field())
})
