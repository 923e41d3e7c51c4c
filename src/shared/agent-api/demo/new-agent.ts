/**
 * Provides the form and browser code that create a persistent agent through /v1/agent/new. The
 * fields have ids of their own, apart from the common request fields, and a successful answer is
 * copied into the common ones, so that later messages go to the new agent.
 */
export const NEW_AGENT_DEMO_PANEL = `
<fieldset>
<legend>创建智能体</legend>
<p class="route"><b>POST</b><code>/v1/agent/new</code>创建持久化智能体</p>
<p class="hint">每次调用都会新建智能体。workspace 同时设置智能体的工作目录、安全边界和项目目录。</p>
<div class="pair">
<label>智能体名称<input id="newAgentName" placeholder="留空则自动生成"></label>
<label>智能体分组名称<input id="newAgentGroup" placeholder="不存在时自动创建"></label>
</div>
<label>工作提示词<textarea id="newAgentWorkPrompt" rows="3"></textarea></label>
<label>workspace<input id="newAgentWorkspace" spellcheck="false" placeholder="例如 /path/to/project，容器内例如 /data/project"></label>
<p class="hint">workspace 留空时继承系统目录。容器模式只允许 /data、/tmp 或 /private/tmp 下的路径。</p>
<button type="button" id="createAgent">创建智能体</button>
</fieldset>
`

/**
 * Spreading an empty string adds nothing, so a blank group, prompt or workspace is left out of the
 * body instead of being sent as ''. The prompt is not trimmed, so one made of spaces alone is
 * still sent. A blank name is replaced by a generated one, and on success the name stays in the
 * field for the next click.
 */
export const NEW_AGENT_DEMO_SCRIPT = String.raw`
async function createAgent() {
  const groupName = elements.newAgentGroup.value.trim()
  const workPrompt = elements.newAgentWorkPrompt.value
  const workspace = elements.newAgentWorkspace.value.trim()
  const body = {
    agentName: elements.newAgentName.value.trim() || generateAgentName(),
    ...(groupName && { groupName }),
    ...(workPrompt && { workPrompt }),
    ...(workspace && { workspace }),
  }
  elements.createAgent.disabled = true
  showResponse(format(body) + '\n\n正在创建智能体…')
  showNotice('info', '创建智能体请求已发送', 'POST /v1/agent/new')
  log('POST /v1/agent/new', body)
  try {
    const answer = await post('/v1/agent/new', body)
    rememberResponseAgent(answer)
    if (answer.groupName) elements.groupName.value = answer.groupName
    const name = answer.agentName ?? body.agentName
    elements.newAgentName.value = name
    showResponse(answer)
    addCard('event', 'create-agent', '已创建智能体：' + name)
    showNotice('success', '智能体创建成功', name + (answer.boundFolder ? '，目录：' + answer.boundFolder : ''))
  } catch (error) {
    showFailure(error)
    log('创建智能体失败', error.body ?? error.message)
    showNotice('error', '创建智能体失败', error.message)
  } finally {
    elements.createAgent.disabled = false
  }
}

elements.createAgent.addEventListener('click', createAgent)
`
