/*
 * Shows one assistant message full of active markup in the built page, with a played host in place
 * of the real one, and then presses every link and button in it. What counts afterwards is what
 * the page did: whether a script set the flag, which pages opened, whether the address changed and
 * which host channels were called.
 */
import { chromium } from 'playwright-core'
import { preview } from 'vite'
import { expect, test } from 'vitest'
import { findBrowser } from '#main/shell/window/find-browser.ts'
import { playHost } from '#test/support/played-host.ts'

/**
 * Every script below sets this same flag, so one look at the end covers them all.
 */
const ACT = 'window.acted=true'
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" onload="${ACT}"><script>${ACT}</script></svg>`

/**
 * Blank lines make each attempt a block of its own in Markdown. The last one defines the target
 * for the [f] in the third.
 */
const ATTEMPTS = [
  `<script>${ACT}</script> <img src="x" onerror="${ACT}"> <a href="javascript:${ACT}">a</a> <iframe src="/"></iframe>`,
  `<style>* { display: none }</style>\n\n<form action="/"><button>b</button></form>`,
  `[c](javascript:${ACT}) [d](vbscript:x) [e](data:text/html,<script>${ACT}</script>) [f] <javascript:${ACT}>`,
  '[g](docs/readme.md) [h](//example.com/a.exe) [i](file:///bin/sh) [j](~/run.bat) `~/run.bat`',
  `![k](~/run.bat) ![l](javascript:${ACT}) ![m](data:text/html;base64,${btoa(`<script>${ACT}</script>`)})`,
  `![n](data:image/svg+xml;base64,${btoa(SVG)})`,
  '⟦korvane-file:write:step=s:~/run.bat⟧',
  `[f]: javascript:${ACT}`,
].join('\n\n')

test('nothing that a model writes acts in the page, leaves it or starts a program, whatever the user presses', async () => {
  const server = await preview({ logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage()
    const message = { id: 'answer', role: 'assistant' as const, content: ATTEMPTS, timestamp: 1, roundN: 1 }
    // The host answers that any file exists and is allowed, and passes off plain text as a JPEG,
    // so its replies hold nothing back.
    await playHost(page, [{ id: 'default', title: 'Korvane', messages: [message] }], {
      'file-drawer:check-file': { success: true, allowed: true, isFile: true },
      'image:read': { success: true, data: `data:image/jpeg;base64,${btoa('a program')}` },
    })
    const address = server.resolvedUrls!.local[0]!
    await page.goto(address)
    const answer = page.locator('.message-bubble')
    await answer.getByText('run.bat').last().waitFor()
    expect(await answer.locator('script, style, iframe, form').count()).toBe(0)

    const openedTypes: Promise<unknown>[] = []
    // The handler can't wait, so it keeps the promises; they are resolved and sorted below because
    // pages may open in either order.
    page.context().on('page', (opened) => openedTypes.push(opened.evaluate('document.contentType')))
    const controls = answer.locator('a, button, [role=button]')
    for (const control of await controls.all()) {
      // A middle click can open a link in a new page where a left click would not. With force, a
      // control that is covered is pressed too.
      for (const button of ['left', 'middle'] as const) await control.click({ button, force: true })
    }
    // The image that is none, and a picture drawn of the SVG.
    await expect
      .poll(async () => (await Promise.all(openedTypes)).sort())
      .toEqual(['image/jpeg', 'image/png'])
    expect(await page.evaluate('window.acted')).toBeUndefined()
    expect(page.url().split('?')[0]).toBe(address)
    const calls = (await page.evaluate('hostCalls')) as string[]
    // This call proves that the clicks reached the host; without it, the empty list of shell calls
    // would prove nothing.
    expect(calls).toContain('file-drawer:check-file')
    expect(calls.filter((channel) => channel.startsWith('shell:'))).toEqual([])
  } finally {
    await browser.close()
    await server.close()
  }
})
