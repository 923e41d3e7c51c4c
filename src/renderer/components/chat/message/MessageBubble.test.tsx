/*
 * Draws whole message bubbles and checks what a reader sees and what clicks set off. Messages come
 * from makeMessage, are drawn by renderPage and are often compared as the page's whole text, so
 * labels and their order count too. Where a click would leave the page, the bridge or the
 * clipboard is replaced by a stub that records the call. Tests that switch the language set it
 * back to Chinese when they finish.
 */
import { act } from 'react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { onPageEvent, sendPageEvent } from '#renderer/state/page-events.ts'
import { storeLanguage } from '#renderer/text/language.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { MessageBubble } from './MessageBubble.tsx'

/**
 * The time is built from local parts, and month 2 is March, as months count from 0. Fields given
 * last replace the defaults.
 */
const makeMessage = (role: ChatMessage['role'], content: string, fields: Partial<ChatMessage> = {}) => ({
  ...{ id: 'm', role, content, timestamp: new Date(2024, 2, 1, 12).getTime(), roundN: 3 },
  ...fields,
})

it('shows what came with a user message, and its actions while it has no answer', async () => {
  // A refusal, so that the image's place shows an error that can be read in the page's text.
  const readImage = vi.fn(async () => ({ success: false as const, error: '路径不允许' }))
  const openPath = vi.fn(async () => ({ success: true as const, resolvedPath: '' }))
  stubBridge({ readImage, openPath })
  const preview = vi.fn()
  const end = onPageEvent('korvane:open-recent-file', preview)
  const deleteRound = vi.fn()
  const message = makeMessage(
    'user',
    '[参考文件1]: ~/report.pdf\n[参考文件2]: ~/run.bat\n\n[参考图1]: ~/a%20b.png\n\n看看 [系统提示: 隐藏]',
  )
  const page = await renderPage(
    <MessageBubble
      message={message}
      userName="Ada"
      activeTabId="tab"
      onDeleteRound={deleteRound}
      showUserDeleteAction
    />,
  )
  // Polled, as the image's error comes only once readImage has answered. The hint in brackets at
  // the end of the message must be missing here.
  await expect
    .poll(page.text)
    .toBe(
      'Ada:~>图片加载失败：路径不允许report.pdf引用run.bat引用看看状态: 未生成回复(发送于 2024-03-01 12:00:00)',
    )
  // The path reaches the bridge as it was written: its '%20' isn't decoded.
  expect(readImage).toHaveBeenCalledWith('~/a%20b.png', false, 'tab')

  await page.click('report.pdf引用')
  await page.click('run.bat引用')
  // The clicks part ways: the PDF goes to the system, the batch file to the page's own event.
  expect(openPath.mock.calls).toEqual([['~/report.pdf']])
  expect(preview.mock.calls).toEqual([[{ filePath: '~/run.bat' }]])
  end()
  await page.click('删除这条用户消息')
  // 3 is the roundN that makeMessage gives.
  expect(deleteRound).toHaveBeenCalledWith(3)
})

it('opens the very file that a link names', async () => {
  const fileDrawerCheckFile = vi.fn(async () => ({ success: true as const, allowed: true, isFile: true }))
  stubBridge({ fileDrawerCheckFile })
  // '%25' stands for a percent sign, so decoding once turns 'a%2520b.txt' into 'a%20b.txt'.
  // Decoding twice would name 'a b.txt', which is another file. The ':7' isn't part of the path.
  const message = makeMessage('assistant', '[report](/work/a%2520b.txt:7)')
  const page = await renderPage(<MessageBubble message={message} activeTabId="tab" />)
  await page.click('report')
  expect(fileDrawerCheckFile).toHaveBeenCalledWith('/work/a%20b.txt', 'tab')
})

it('tells of a file’s menu when it opens, as the conversation is held still for it', async () => {
  const page = await renderPage(
    <ShortcutProvider runtime="desktop">
      <MessageBubble message={makeMessage('assistant', '`~/a`')} activeTabId="tab" />
    </ShortcutProvider>,
  )
  const tell = vi.fn()
  // Stops listening even when an expectation fails.
  onTestFinished(onPageEvent('korvane:file-context-menu-state', tell))
  const press = (type: string) =>
    act(async () => page.control('~/a').dispatchEvent(new MouseEvent(type, { button: 2, bubbles: true })))
  // Some systems open menus when the button is released, which may happen elsewhere.
  await press('mousedown')
  expect(tell).not.toHaveBeenCalled()
  await press('contextmenu')
  expect(tell).toHaveBeenCalledWith({ open: true })
})

it('copies an answer without its thinking and markers, and follows the page’s language', async () => {
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText } })
  const page = await renderPage(
    <MessageBubble
      message={makeMessage('assistant', '<think>hm</think>**一**\n\n⟦korvane-tool:a⟧\n\n二', {
        ...{
          totalDuration: 90_000,
          sentAt: makeMessage('user', '').timestamp,
          cacheHitRate: 85.3,
          modelId: 'm-1',
        },
      })}
      activeTabId="tab"
    />,
  )
  // 90,000 milliseconds read '1m 30s'. The thinking is gone, and the marker has become a card
  // between the two paragraphs.
  expect(page.text()).toBe('Korvane:~>一工具执行二执行时间: 1m 30s(发送于 2024-03-01 12:00:00-85.3)m-1')
  await page.click('复制回答')
  // Taking out the marker leaves four line breaks in a row, which shrink to two. The asterisks
  // stay, as the Markdown source is copied.
  expect(writeText).toHaveBeenCalledWith('**一**\n\n二')

  // Registered before the switch, so that a failing expectation can't leave English behind.
  onTestFinished(() => storeLanguage('zh'))
  storeLanguage('en')
  await act(async () => sendPageEvent('korvane-lang-change'))
  expect(page.text()).toMatch(/Tool calls.*Duration: 1m 30s/)
})

it('marks an instruction that was added to an answer, in both languages', async () => {
  const message = makeMessage('assistant', '> ↗️ 补充指令: one\n> two')
  const page = await renderPage(<MessageBubble message={message} activeTabId="tab" />)
  const readHint = () => document.querySelector('.supplementary-hint')?.textContent?.trim()
  expect(readHint()).toBe('↗️ 补充指令: one\ntwo')
  onTestFinished(() => storeLanguage('zh'))
  storeLanguage('en')
  await act(async () => sendPageEvent('korvane-lang-change'))
  // Only the displayed text is translated; the content of the message is still the Chinese one.
  expect(readHint()).toBe('↗️ Added instruction: one\ntwo')
  expect(page.text()).not.toContain('补充指令')
})

it('lets the newest piece of a growing answer fade in, also in tables and between marks', async () => {
  const page = await renderPage(null)
  let content = ''
  // Adds a piece to the answer and draws the same bubble again with all the content so far. It
  // returns the text of each fading element with the class of its turn.
  const release = async (piece: string, streamRevealVersion: number) => {
    content += piece
    const fields = { isStreaming: true, streamRevealContent: piece, streamRevealVersion }
    await page.render(<MessageBubble message={makeMessage('assistant', content, fields)} activeTabId="tab" />)
    const revealed = document.querySelectorAll('.terminal-stream-reveal-content')
    return [...revealed].map(({ textContent, className }) => `${textContent} ${className.match(/even|odd/)}`)
  }
  // Odd versions give 'odd' and even ones 'even', so two releases in a row differ in class. The
  // piece is found although '&amp;' is shown as '&'.
  expect(await release('One &amp; **tw', 1)).toEqual(['One & **tw odd'])
  // The closing asterisks make 'two' bold, so the new piece lies in two elements: 'o' inside the
  // bold text and ' three' behind it.
  expect(await release('o** three\n\n', 2)).toEqual(['o even', ' three even'])
  expect(await release('|a|b|\n|-|-|', 3)).toEqual(['ab odd'])
  // In a row that comes later, each new cell fades by itself. The table has two columns, so 'e'
  // has no place in it.
  expect(await release('\n|c|d|e|', 4)).toEqual(['c even', 'd even'])
  // Without the fields of the stream, nothing of the finished answer fades.
  await page.render(<MessageBubble message={makeMessage('assistant', content)} activeTabId="tab" />)
  expect(document.querySelector('.terminal-stream-reveal-content')).toBeNull()
})

it.each([
  ['quotes that are too deep', `${'> '.repeat(5000)}a`],
  // With a search for links in it, this takes longer than a test may.
  ['data on one line', JSON.stringify(Array.from({ length: 3000 }, (_, id) => ({ id, list: [id] })))],
])('shows %s as they were written', async (_, content) => {
  const page = await renderPage(
    <MessageBubble message={makeMessage('assistant', content)} activeTabId="tab" />,
  )
  // Behind the speaker's label, the content must be unchanged to the character.
  expect(page.text()).toBe(`Korvane:~>${content}`)
})

it('draws a long message bit by bit, and shows what is still to come as it was written', async () => {
  // 2000 paragraphs of 16 characters make 32,000, well above the 10,000 from which a message is
  // drawn in parts.
  const content = 'Some **words**\n\n'.repeat(2000)
  const page = await renderPage(
    <MessageBubble message={makeMessage('assistant', content)} activeTabId="tab" />,
  )
  expect(page.text()).toContain('**words**')
  // The end is drawn already, while the line above still finds source text from earlier sections.
  expect(page.text()).toMatch(/Some words\s*$/)
  // The remaining sections are drawn on the page's own time, outside act. With the flag on, React
  // would warn of such updates.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  await expect.poll(() => document.querySelectorAll('strong').length).toBe(2000)
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  expect(page.text()).not.toContain('**')
})
