/**
 * Provides the buttons and browser code that send one message to /v1/message, either for a single
 * JSON answer or for an event stream. Both handlers build the body with the same function, which
 * sets waitReply and stream to opposite values. The JSON path goes through post, which parses the
 * answer and throws on a failure status, while the stream path hands the raw response to
 * consumeSse. The button ids must match the keys used on elements.
 */
export const NATIVE_MESSAGE_DEMO_BUTTONS = `
<p class="route"><b>POST</b><code>/v1/message</code>Korvane JSON / SSE</p>
<p class="hint">使用智能体名称或 ID、三个模型名称、问答模式、消息和 timeout。</p>
<div class="buttons">
<button type="button" id="sendSync" class="primary">同步 JSON</button>
<button type="button" id="sendNativeStream" class="primary">流式 SSE</button>
</div>
`

/**
 * String.raw keeps each \n as two characters, so the browser reads an escape; a real line break
 * inside those quotes would stop the script from parsing. Building the body can write a generated
 * agent name into the form, so both handlers check the message first. In the stream, card is
 * declared outside the try so that catch can mark it, and it is still undefined if a check fails
 * early. Throwing on message:error leaves consumeSse, which cancels the reader.
 */
export const NATIVE_MESSAGE_DEMO_SCRIPT = String.raw`
function buildNativeMessageBody(isStream) {
  return {
    ...resolveTargetForDemo(),
    ...resolveAgentOptionsForDemo(),
    message: elements.message.value.trim(),
    waitReply: !isStream,
    stream: isStream,
    timeout: readTimeout(),
    metadata: { source: 'agent-api-demo-page', mode: isStream ? 'native-sse' : 'sync', sentAt: Date.now() },
  }
}

function findReply(answer) {
  return answer.reply ?? answer.message ?? answer.messages?.at(-1)?.content ?? format(answer)
}

async function sendSync() {
  if (!elements.message.value.trim()) {
    showNotice('warn', '无法发送', '请先输入要发送的消息')
    return
  }
  const body = buildNativeMessageBody(false)
  addCard('user', 'sync', body.message)
  showResponse('等待响应…')
  showNotice('info', '同步消息已发送', 'timeout: ' + body.timeout + ' ms')
  log('POST /v1/message', body)
  elements.sendSync.disabled = true
  try {
    const answer = await post('/v1/message', body)
    rememberResponseAgent(answer)
    showResponse(answer)
    addCard('sync', 'sync-reply', findReply(answer))
    const group = answer.grouped ? '，分组：' + answer.groupName : ''
    showNotice('success', '同步发送成功', '智能体：' + answer.agentName + group)
  } catch (error) {
    showFailure(error)
    addCard('error', 'sync', error.message)
    log('同步发送失败', error.body ?? error.message)
    showNotice('error', '同步发送失败', error.message)
  } finally {
    elements.sendSync.disabled = false
  }
}

async function sendNativeStream() {
  let card
  elements.sendNativeStream.disabled = true
  try {
    requireMessage()
    requireApiKey()
    const body = buildNativeMessageBody(true)
    showResponse(format(body) + '\n\n正在接收 Korvane 原生 SSE…')
    addCard('user', 'native-sse', body.message)
    card = addCard('assistant', 'native-sse', '')
    const response = await send('/v1/message', { method: 'POST', body: JSON.stringify(body) })
    await consumeSse(response, async (event) => {
      if (event.type === 'message:error') throw new Error(event.error || 'SSE 返回错误')
      showResponse(event)
      log(event.type, event)
      if (event.type === 'message:start') rememberResponseAgent(event)
      if (event.type === 'message:stream' && event.content) await card.append(event.content)
    })
    showNotice('success', 'Korvane 原生 SSE 回复完成')
  } catch (error) {
    card?.fail()
    showResponse('ERROR: ' + error.message)
    showNotice('error', 'Korvane 原生 SSE 请求失败', error.message)
  } finally {
    elements.sendNativeStream.disabled = false
  }
}

elements.sendSync.addEventListener('click', sendSync)
elements.sendNativeStream.addEventListener('click', sendNativeStream)
`
