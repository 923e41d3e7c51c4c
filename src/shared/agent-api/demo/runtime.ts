/** What both message modes share: the choice between them, the kept token, and the reader of event streams. */
export const DEMO_RUNTIME_SCRIPT = String.raw`
const API_KEY_STORAGE_KEY = 'korvane.agent-api-demo.api-key.v1'

function persistApiKey() {
  const apiKey = elements.apiKey.value.trim()
  try {
    if (apiKey) localStorage.setItem(API_KEY_STORAGE_KEY, apiKey)
    else localStorage.removeItem(API_KEY_STORAGE_KEY)
  } catch {
    // Some browsers keep nothing. The typed token works all the same.
  }
}

function restoreCachedApiKey() {
  try {
    elements.apiKey.value = localStorage.getItem(API_KEY_STORAGE_KEY) ?? ''
  } catch {
    // As above.
  }
}

function selectTab(tabList, panelId) {
  for (const tab of tabList.children) {
    const panel = tab.getAttribute('aria-controls')
    tab.setAttribute('aria-selected', String(panel === panelId))
    elements[panel].hidden = panel !== panelId
  }
}

function switchApiMode(mode, changesAddress = true) {
  const selected = mode === 'openai' ? 'openai' : 'native'
  selectTab(elements.modeTabs, selected + 'Panel')
  if (changesAddress) history.replaceState(null, '', '#' + selected)
}

async function consumeSse(response, onEvent) {
  if (!response.ok) throw new Error(response.status + ' ' + (await response.text()))
  if (!response.body) throw new Error('浏览器未返回可读取的 SSE body')
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let buffer = ''
  try {
    for (let isDone = false; !isDone; ) {
      const { done, value } = await reader.read()
      isDone = done
      buffer += decoder.decode(value, { stream: !done })
      // The last event may come without its blank line.
      if (done && buffer) buffer += '\n\n'
      const blocks = buffer.split(/\r?\n\r?\n/)
      buffer = blocks.pop()
      for (const block of blocks) {
        const lines = block.split(/\r?\n/).filter((line) => line.startsWith('data:'))
        const data = lines.map((line) => line.replace(/^data:\s*/, '')).join('\n')
        if (data && data !== '[DONE]') await onEvent(JSON.parse(data))
      }
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}
`
