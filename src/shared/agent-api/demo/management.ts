/** Lists, work prompts, stopping and deleting. */
export const MANAGEMENT_DEMO_SCRIPT = String.raw`
async function loadAgents() {
  try {
    const answer = await api('/v1/agent')
    const { agents = [], groups = [] } = answer
    log('GET /v1/agent', answer)
    const agentLines = agents.map((agent) => agent.agentName + ' (' + agent.agentId + ')')
    const groupLines = groups.map((group) => group.name + ' (' + group.id + ') apiCreated=' + group.apiCreated)
    if (agentLines.length === 0) agentLines.push('暂无智能体')
    if (groupLines.length === 0) groupLines.push('暂无智能体分组')
    addCard('event', 'agents', [...agentLines, '', ...groupLines].join('\n'))
    showNotice('success', '读取智能体成功', agents.length + ' 个智能体，' + groups.length + ' 个分组')
  } catch (error) {
    log('读取智能体失败', error.body ?? error.message)
    addCard('error', 'agents', error.message)
    showNotice('error', '读取智能体失败', error.message)
  }
}

function fillSuggestions(list, models) {
  list.replaceChildren(
    ...models.map(({ name, model, isDefault }) => {
      const option = document.createElement('option')
      option.value = name || model
      option.label = model + (isDefault ? '（默认）' : '')
      return option
    }),
  )
}

async function loadModels() {
  try {
    const answer = await api('/v1/models')
    const { models = [], imageModels = [], videoModels = [] } = answer
    fillSuggestions(elements.models, [{ name: 'auto', model: '使用 Korvane 默认模型' }, ...models])
    fillSuggestions(elements.imageModels, imageModels)
    fillSuggestions(elements.videoModels, videoModels)
    showResponse(answer)
    const counts = [models.length + ' 个主模型', imageModels.length + ' 个生图模型', videoModels.length + ' 个视频模型']
    showNotice('success', '读取模型列表成功', counts.join('，'))
  } catch (error) {
    showResponse('ERROR: ' + error.message)
    showNotice('error', '读取模型列表失败', error.message)
  }
}

async function loadReadme() {
  elements.readme.textContent = '加载中…'
  try {
    const response = await fetch(getBaseUrl() + '/v1/readme?format=text', { headers: { Accept: 'text/plain' } })
    const text = await response.text()
    if (!response.ok) throw new Error(response.status + ' ' + text)
    elements.readme.textContent = text
    log('README: ' + text.length)
    showNotice('success', 'README 加载成功', text.length + ' 个字符')
  } catch (error) {
    elements.readme.textContent = '加载 README 失败: ' + error.message
    showNotice('error', 'README 加载失败', error.message)
  }
}

async function setWorkPrompt(workPrompt) {
  const agentName = elements.agentName.value.trim()
  const groupName = elements.groupName.value.trim()
  if (!agentName) {
    showNotice('warn', '缺少智能体名称', '请先填写智能体名称；不存在的智能体会作为 API 智能体创建')
    return
  }
  try {
    const answer = await post('/v1/agent/work-prompt', { agentName, workPrompt, ...(groupName && { groupName }) })
    showResponse(answer)
    rememberResponseAgent(answer)
    log('POST /v1/agent/work-prompt', answer)
    showNotice('success', workPrompt ? '工作提示词已设置' : '工作提示词已清空', agentName)
  } catch (error) {
    showFailure(error)
    log('设置工作提示词失败', error.body ?? error.message)
    showNotice('error', '设置工作提示词失败', error.message)
  }
}

async function stopAgent() {
  const agentName = elements.agentName.value.trim()
  const agentId = elements.agentId.value.trim()
  try {
    const answer = await post('/v1/stop', agentName ? { agentName } : agentId ? { agentId } : {})
    showResponse(answer)
    rememberResponseAgent(answer)
    log('POST /v1/stop', answer)
    showNotice('success', '停止请求已发送', answer.agentName ?? 'default')
  } catch (error) {
    showFailure(error)
    showNotice('error', '停止执行失败', error.message)
  }
}

async function deleteCurrentAgent() {
  const agentId = elements.agentId.value.trim()
  if (!agentId) {
    showNotice('warn', '缺少智能体 ID')
    return
  }
  if (!requireSecondClick(elements.deleteCurrentAgent, agentId, '删除会清理该智能体的会话和记忆')) return
  try {
    const answer = await api('/v1/agent/' + encodeURIComponent(agentId), { method: 'DELETE' })
    showResponse(answer)
    elements.agentId.value = elements.agentName.value = ''
    log('DELETE /v1/agent', answer)
    showNotice('success', '智能体已删除', answer.agentName || agentId)
  } catch (error) {
    showFailure(error)
    showNotice('error', '删除智能体失败', error.message)
  }
}

async function deleteCurrentGroup() {
  const groupId = elements.groupId.value.trim()
  if (!groupId) {
    showNotice('warn', '缺少智能体分组 ID')
    return
  }
  if (!requireSecondClick(elements.deleteCurrentGroup, groupId, '删除只会解散分组，组内智能体不会被删除')) return
  try {
    const answer = await api('/v1/agent-groups/' + encodeURIComponent(groupId), { method: 'DELETE' })
    showResponse(answer)
    elements.groupId.value = ''
    log('DELETE /v1/agent-groups', answer)
    showNotice('success', '智能体分组已删除', answer.groupName || groupId)
  } catch (error) {
    showFailure(error)
    showNotice('error', '删除智能体分组失败', error.message)
  }
}
`
