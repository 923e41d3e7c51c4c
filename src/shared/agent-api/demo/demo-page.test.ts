import { expect, it, vi } from 'vitest'
import { renderAgentApiDemoPage } from './demo-page.ts'
import { DEMO_RUNTIME_SCRIPT } from './runtime.ts'
import { DEMO_SHARED_SCRIPT } from './shared-functions.ts'

type Fields = Record<string, { value: string }>

/** The page's functions, with fields that hold these values. */
function loadScript(values: Record<string, string> = {}) {
  // Makes a field when it is first asked for, so the script finds each id it looks up. The same
  // object comes back later, so a value that the script writes is still there at the next read.
  const fields: Fields = new Proxy({} as Fields, {
    get: (known, id: string) => {
      known[id] ??= { value: values[id] ?? '' }
      return known[id]
    },
  })
  const names =
    'consumeSse, readTimeout, resolveAgentOptionsForDemo, resolveTargetForDemo, requireSecondClick, requireApiKey'
  // The script's functions are declared inside this function's body, where `elements` is a
  // parameter; the added return hands them out.
  const run = new Function('elements', `${DEMO_RUNTIME_SCRIPT}${DEMO_SHARED_SCRIPT}return { ${names} }`)
  return { fields, ...run(fields) }
}

it('has a script that can be read, and the address of its service', () => {
  // The address holds a quote and a tag: unescaped, it would end the attribute and open a script
  // of its own.
  const page = renderAgentApiDemoPage('https://a.example/"><script>')
  const [, script = ''] = /<script>(.*)<\/script>/s.exec(page) ?? []
  // `new Function` parses the script without running it, so a syntax error shows and no document
  // is needed.
  expect(() => new Function(script)).not.toThrow()
  expect(page).toContain('value="https://a.example/&quot;&gt;&lt;script&gt;"')
  const ids = [...page.matchAll(/ id="([^"]+)"/g)].map(([, id]) => id)
  const used = [...script.matchAll(/\belements\.(\w+)/g)].map(([, id]) => id)
  // An id that the script uses but the markup lacks would be undefined in the browser.
  expect(used.filter((id) => !ids.includes(id))).toEqual([])
})

it('reads events however they are cut, and stops at a handler that fails', async () => {
  const { consumeSse } = loadScript()
  // Covers a comment, both kinds of line ends, one event spread over two data lines, the [DONE]
  // mark, and a last event without the blank line after it. The expected events show that the mark
  // is skipped and doesn't end the reading.
  const text =
    ': keep-alive\n\ndata: {"a":"你"}\r\n\r\ndata: {"a":\ndata: 2}\n\ndata: [DONE]\n\ndata: {"a":3}'
  const respond = () => {
    const bytes = new TextEncoder().encode(text)
    // One byte per chunk cuts even the character 你, which has three bytes in UTF-8.
    return new Response(ReadableStream.from(Array.from(bytes, (byte) => Uint8Array.of(byte))))
  }
  const events: unknown[] = []
  await consumeSse(respond(), (event: unknown) => events.push(event))
  expect(events).toEqual([{ a: '你' }, { a: 2 }, { a: 3 }])

  // Three events are in the stream, so a single call proves that the rejection ended the reading.
  const fail = vi.fn(() => Promise.reject(new Error('stop')))
  await expect(consumeSse(respond(), fail)).rejects.toThrow('stop')
  expect(fail).toHaveBeenCalledOnce()
  await expect(consumeSse(new Response('no', { status: 401 }))).rejects.toThrow('401 no')
})

it('builds requests from its fields, and names a new agent once', () => {
  const { fields, resolveTargetForDemo, resolveAgentOptionsForDemo, requireApiKey } = loadScript({
    modelName: ' m ',
    qaMode: 'false',
    groupName: 'g',
  })
  const { agentName } = resolveTargetForDemo()
  expect(agentName).toMatch(/^Agent API Demo \d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/)
  // The name carries the time, so getting it again shows that it was kept and not made anew.
  expect(resolveTargetForDemo()).toEqual({ agentName, groupName: 'g' })
  // Values are trimmed, “false” becomes a boolean, and fields left empty don't appear.
  expect(resolveAgentOptionsForDemo()).toEqual({ modelName: 'm', qaMode: false })
  expect(requireApiKey).toThrow('缺少 API Key')
  // The fields are the ones the script holds, so this acts like the user clearing the name and
  // entering an id, which then takes the name's place.
  Object.assign(fields, { agentName: { value: '' }, agentId: { value: 'a' } })
  expect(resolveTargetForDemo()).toEqual({ agentId: 'a', groupName: 'g' })
  // Empty and 0 give the default of 300,000; 500 is raised to the minimum of 1000.
  const timeouts = ['', '0', '500', '2000'].map((timeout) => loadScript({ timeout }).readTimeout())
  expect(timeouts).toEqual([300_000, 300_000, 1000, 2000])
})

it('deletes only with a second click for the same thing within five seconds', () => {
  vi.useFakeTimers()
  const { requireSecondClick } = loadScript()
  const button = { textContent: 'Delete' }
  const click = (id: string) => requireSecondClick(button, id, 'Sure?')
  // The click for b doesn't confirm the one for a, but starts a new wait; the next click for b
  // confirms it.
  expect([click('a'), click('b'), click('b')]).toEqual([false, false, true])
  // This starts a wait for a, which the five seconds below let run out: the button has its own
  // text again, and the next click counts as a first one.
  expect(click('a')).toBe(false)
  vi.advanceTimersByTime(5000)
  expect([button.textContent, click('a')]).toEqual(['Delete', false])
  vi.useRealTimers()
})
