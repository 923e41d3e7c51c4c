/**
 * Provides the buttons and browser code that send the same form through the OpenAI-style route
 * /v1/chat/completions. One builder shapes the body for both handlers; the JSON one reads the
 * first choice's message, and the streaming one appends each delta to a card as it arrives.
 */
export const OPENAI_DEMO_BUTTONS = `
<p class="route"><b>POST</b><code>/v1/chat/completions</code>OpenAI Chat Completions</p>
<p class="hint">主模型写入 model，其余参数写入 korvane 对象。</p>
<div class="buttons">
<button type="button" id="sendOpenAiSync" class="primary">同步 JSON</button>
<button type="button" id="sendOpenAiStream" class="primary">流式 SSE</button>
</div>
`

/**
 * requireMessage runs first in the builder, so an empty message throws before resolveTargetForDemo
 * can put a generated name into the form. That is why the builder is called inside try. modelName
 * is taken out of the options: with m1 and qaMode on, model is m1 and korvane holds qaMode true,
 * the target and the timeout. A chunk is logged before its error is checked, so a failing one
 * still shows in the log.
 */
export const OPENAI_DEMO_SCRIPT = String.raw`
function buildOpenAiBody(isStream) {
  const content = requireMessage()
  const { modelName, ...options } = resolveAgentOptionsForDemo()
  return {
    model: modelName ?? 'auto',
    messages: [{ role: 'user', content }],
    stream: isStream,
    korvane: { ...resolveTargetForDemo(), ...options, timeout: readTimeout() },
  }
}

async function sendOpenAiSync() {
  try {
    const body = buildOpenAiBody(false)
    addCard('user', 'openai', body.messages[0].content)
    showResponse(format(body) + '\n\n等待响应…')
    const answer = await post('/v1/chat/completions', body)
    showResponse(answer)
    addCard('assistant', answer.id, answer.choices?.[0]?.message?.content ?? '')
    if (answer.korvane) rememberResponseAgent(answer.korvane)
    log('POST /v1/chat/completions', answer)
    showNotice('success', 'OpenAI 同步请求完成', '模型：' + answer.model)
  } catch (error) {
    showResponse('ERROR: ' + error.message)
    showNotice('error', 'OpenAI 同步请求失败', error.message)
  }
}

async function sendOpenAiStream() {
  let card
  try {
    requireApiKey()
    const body = buildOpenAiBody(true)
    showResponse(format(body) + '\n\n正在接收 OpenAI SSE…')
    addCard('user', 'openai-sse', body.messages[0].content)
    card = addCard('assistant', 'openai-sse', '')
    const response = await send('/v1/chat/completions', { method: 'POST', body: JSON.stringify(body) })
    await consumeSse(response, async (event) => {
      log('chat.completion.chunk', event)
      if (event.error) throw new Error(event.error.message || 'SSE 返回错误')
      const content = event.choices?.[0]?.delta?.content
      if (content) await card.append(content)
    })
    showNotice('success', 'OpenAI SSE 回复完成')
  } catch (error) {
    card?.fail()
    showNotice('error', 'OpenAI SSE 请求失败', error.message)
  }
}

elements.sendOpenAiSync.addEventListener('click', sendOpenAiSync)
elements.sendOpenAiStream.addEventListener('click', sendOpenAiStream)
`
