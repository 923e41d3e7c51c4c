/** What the page's buttons have in common. */
export const DEMO_SHARED_SCRIPT = String.raw`
function format(value) {
  return JSON.stringify(value, null, 2)
}

function showResponse(value) {
  elements.response.textContent = typeof value === 'string' ? value : format(value)
}

function showFailure(error) {
  showResponse('ERROR: ' + error.message + (error.body ? '\n\n' + format(error.body) : ''))
}

function showNotice(kind, title, detail = '') {
  elements.notice.className = kind
  elements.notice.hidden = false
  elements.noticeTitle.textContent = title
  elements.noticeDetail.textContent = detail
}

function log(text, data) {
  const time = new Date().toLocaleTimeString()
  elements.log.textContent += '[' + time + '] ' + text + '\n' + (data === undefined ? '' : format(data) + '\n')
  elements.log.scrollTop = elements.log.scrollHeight
}

function addCard(role, label, text) {
  const card = document.createElement('article')
  const meta = document.createElement('header')
  const content = document.createElement('div')
  const [roleName, labelName] = [document.createElement('b'), document.createElement('span')]
  const scroll = () => { elements.conversation.scrollTop = elements.conversation.scrollHeight }
  card.className = roleName.textContent = role
  labelName.textContent = label
  content.textContent = text
  meta.append(roleName, labelName)
  card.append(meta, content)
  elements.conversation.append(card)
  scroll()
  return {
    async append(more) {
      content.textContent += more
      scroll()
      await new Promise(requestAnimationFrame)
    },
    fail() { card.className = 'error' },
  }
}

function getBaseUrl() {
  return elements.baseUrl.value.trim().replace(/\/+$/, '')
}

function requireApiKey() {
  const apiKey = elements.apiKey.value.trim()
  if (!apiKey) throw new Error('缺少 API Key')
  persistApiKey()
  return apiKey
}

function requireMessage() {
  const message = elements.message.value.trim()
  if (!message) throw new Error('请先输入要发送的消息')
  return message
}

async function send(path, options) {
  const headers = { Authorization: 'Bearer ' + requireApiKey(), 'Content-Type': 'application/json' }
  const show = (state, text) => {
    elements.status.className = state
    elements.status.textContent = text
  }
  try {
    const response = await fetch(getBaseUrl() + path, { ...options, headers: { ...headers, ...options?.headers } })
    show('connected', '已连接')
    return response
  } catch (error) {
    show('failed', '连接失败')
    throw error
  }
}

async function api(path, options) {
  const response = await send(path, options)
  const text = await response.text()
  let body
  try {
    body = Object(JSON.parse(text))
  } catch {
    body = { raw: text }
  }
  if (response.ok) return body
  const { error, errorCode } = body
  const message = (typeof error === 'string' ? error : error?.message) || errorCode || response.statusText
  throw Object.assign(new Error(message), { body, status: response.status })
}

function post(path, body) {
  return api(path, { method: 'POST', body: JSON.stringify(body) })
}

function rememberResponseAgent({ agentName, agentId, groupId }) {
  if (agentName) elements.agentName.value = agentName
  if (agentId) elements.agentId.value = agentId
  if (groupId) elements.groupId.value = groupId
}

function resolveAgentOptionsForDemo() {
  const options = {}
  for (const name of ['modelName', 'imageModelName', 'videoModelName']) {
    const value = elements[name].value.trim()
    if (value) options[name] = value
  }
  if (elements.qaMode.value) options.qaMode = elements.qaMode.value === 'true'
  return options
}

function generateAgentName() {
  return 'Agent API Demo ' + new Date().toISOString().replace(/[:.]/g, '-')
}

function resolveTargetForDemo() {
  const agentId = elements.agentId.value.trim()
  const groupName = elements.groupName.value.trim()
  let agentName = elements.agentName.value.trim()
  // The name stays, so that the next message reaches the same agent.
  if (!agentName && !agentId) elements.agentName.value = agentName = generateAgentName()
  return { ...(agentName ? { agentName } : { agentId }), ...(groupName && { groupName }) }
}

function readTimeout() {
  return Math.max(Number(elements.timeout.value) || 300000, 1000)
}

const confirmations = new Map()

function requireSecondClick(button, key, warning) {
  const waiting = confirmations.get(button)
  const label = waiting?.label ?? button.textContent
  const restore = () => {
    confirmations.delete(button)
    button.textContent = label
  }
  clearTimeout(waiting?.timer)
  if (waiting?.key === key) {
    restore()
    return true
  }
  confirmations.set(button, { key, label, timer: setTimeout(restore, 5000) })
  button.textContent = '再次点击确认'
  showNotice('warn', warning, '5 秒内再次点击该按钮才会执行')
  return false
}
`
