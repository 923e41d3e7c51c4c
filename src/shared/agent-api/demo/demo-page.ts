/*
 * Builds the whole demo page as one HTML string, with styles and browser code inlined and only a
 * default address passed in. One script at the end of the body joins the imported fragments, which
 * share a single scope, so a function in one can call helpers from another. A click reads the form
 * through elements, sends a request with the shared helpers and writes the outcome to places such
 * as the response box, the log, the notice or the conversation. The start code comes last because
 * it runs at once and needs constants such as API_KEY_STORAGE_KEY to be initialised already.
 */
import { escapeHtml } from '../escape-html.ts'
import { PAGE_BASE_STYLES } from '../page-base-styles.ts'
import { DEMO_PAGE_STYLES } from './demo-page-styles.ts'
import { MANAGEMENT_DEMO_SCRIPT } from './management.ts'
import { NATIVE_MESSAGE_DEMO_BUTTONS, NATIVE_MESSAGE_DEMO_SCRIPT } from './native-message.ts'
import { NEW_AGENT_DEMO_PANEL, NEW_AGENT_DEMO_SCRIPT } from './new-agent.ts'
import { OPENAI_DEMO_BUTTONS, OPENAI_DEMO_SCRIPT } from './openai.ts'
import { DEMO_RUNTIME_SCRIPT } from './runtime.ts'
import { DEMO_SHARED_SCRIPT } from './shared-functions.ts'

/** A page on which people try every route by hand. All it needs is in it. */
export function renderAgentApiDemoPage(defaultBaseUrl: string): string {
  // The script stands after all the markup because elements is filled once, by id, when it runs;
  // an element placed below it would be absent. That line has to precede the fragments, as some of
  // them attach click listeners while loading. defaultBaseUrl is escaped since it lands in a
  // double-quoted attribute, where a bare quote would end the value. The fragments are inserted
  // unchanged, so none may contain a closing script tag. START_SCRIPT is declared below this
  // function, which works because it is read during the call, after the module has been evaluated.
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Korvane Agent API Demo</title>
<style>${PAGE_BASE_STYLES}${DEMO_PAGE_STYLES}</style>
</head>
<body>
<div class="form">
<header>
<h1>Korvane Agent API Demo</h1>
<span id="status">未连接</span>
</header>
<div id="notice" role="status" hidden><strong id="noticeTitle"></strong><span id="noticeDetail"></span></div>

<section>
<h2>连接配置<small>保存在此浏览器</small></h2>
<label>HTTP Base URL<input id="baseUrl" spellcheck="false" value="${escapeHtml(defaultBaseUrl)}"></label>
<p class="hint">桌面端默认使用本机回环地址的 16099 端口；容器或反向代理部署请填写对外地址。</p>
<label>Korvane API Key<input id="apiKey" type="password" autocomplete="off" placeholder="粘贴 Korvane 生成的 Agent API Token"></label>
<p class="hint">输入后保存在此浏览器的本地存储中，清空输入框会删除已保存的内容。</p>
</section>

<section>
<h2>公共请求参数</h2>
<div class="pair">
<label>智能体名称<input id="agentName" placeholder="留空则新建测试智能体"></label>
<label>智能体 ID（agentId）<input id="agentId" placeholder="可选，例如 default"></label>
<label>新建智能体分组名称<input id="groupName" placeholder="仅用于新建的智能体"></label>
<label>智能体分组 ID（删除用）<input id="groupId" placeholder="从智能体列表获取"></label>
</div>
<p class="hint">发送时优先使用智能体名称，其次是智能体 ID，都不填则新建测试智能体。分组名称只影响新建的智能体。</p>
<div class="pair">
<label>主模型名称<input id="modelName" list="models" value="auto"></label>
<label>生图模型名称<input id="imageModelName" list="imageModels"></label>
<label>视频模型名称<input id="videoModelName" list="videoModels"></label>
<label>问答模式<select id="qaMode">
<option value="">不修改</option>
<option value="true">开启</option>
<option value="false">关闭</option>
</select></label>
</div>
<datalist id="models"></datalist>
<datalist id="imageModels"></datalist>
<datalist id="videoModels"></datalist>
<p class="hint">auto 保持 Korvane 的默认选择；其他名称必须与配置名称或模型 ID 一致。</p>
<label>消息<textarea id="message" rows="3">请用一句话介绍 Korvane Agent API。</textarea></label>
<label>请求 timeout (ms)<input id="timeout" type="number" min="1000" step="1000" value="300000"></label>
</section>

<section>
<h2>接口测试</h2>
<div class="tabs" id="modeTabs" role="tablist" aria-label="接口测试">
<button type="button" role="tab" aria-controls="nativePanel">Korvane 原生接口<code>POST /v1/message</code></button>
<button type="button" role="tab" aria-controls="openaiPanel">OpenAI 兼容接口<code>POST /v1/chat/completions</code></button>
</div>
<div id="nativePanel" role="tabpanel">${NATIVE_MESSAGE_DEMO_BUTTONS}</div>
<div id="openaiPanel" role="tabpanel" hidden>${OPENAI_DEMO_BUTTONS}</div>
</section>

<div class="buttons">
<button type="button" id="loadAgents">读取智能体</button>
<button type="button" id="loadModels">读取模型列表</button>
<button type="button" id="loadReadme">重新加载 README</button>
<button type="button" id="clearResults">清空结果</button>
</div>

<section>
<h2>接口响应</h2>
<pre id="response">尚未调用</pre>
</section>
<section>
<h2>原始事件日志</h2>
<pre id="log"></pre>
</section>

<details>
<summary>智能体管理工具</summary>
${NEW_AGENT_DEMO_PANEL}
<fieldset>
<legend>工作提示词</legend>
<p class="hint">只有通过 Agent API 创建的智能体可以设置，Korvane 自己的智能体会返回 403。</p>
<textarea id="workPrompt" rows="3" aria-label="工作提示词"></textarea>
<div class="buttons">
<button type="button" id="saveWorkPrompt">设置工作提示词</button>
<button type="button" id="clearWorkPrompt">清空工作提示词</button>
</div>
</fieldset>
<fieldset>
<legend>停止执行</legend>
<p class="hint">优先使用智能体名称，没有名称时使用智能体 ID。</p>
<button type="button" id="stopAgent" class="danger">停止当前智能体执行</button>
</fieldset>
<fieldset>
<legend>删除智能体与分组</legend>
<p class="hint">只能删除通过 Agent API 创建的智能体和分组。删除分组会保留其中的智能体。</p>
<div class="buttons">
<button type="button" id="deleteCurrentAgent" class="danger">删除当前智能体</button>
<button type="button" id="deleteCurrentGroup" class="danger">删除智能体分组</button>
</div>
</fieldset>
</details>
</div>

<main>
<div class="tabs" id="resultTabs" role="tablist" aria-label="结果">
<button type="button" role="tab" aria-controls="conversation" aria-selected="true">对话流</button>
<button type="button" role="tab" aria-controls="readme" aria-selected="false">API README</button>
</div>
<div id="conversation" role="tabpanel"></div>
<pre id="readme" role="tabpanel" hidden>加载中…</pre>
</main>
<script>
const elements = Object.fromEntries([...document.querySelectorAll('[id]')].map((element) => [element.id, element]))
${DEMO_RUNTIME_SCRIPT}${DEMO_SHARED_SCRIPT}${MANAGEMENT_DEMO_SCRIPT}${NATIVE_MESSAGE_DEMO_SCRIPT}${OPENAI_DEMO_SCRIPT}${NEW_AGENT_DEMO_SCRIPT}${START_SCRIPT}</script>
</body>
</html>
`
}

/**
 * Each key of actions is also the id of a button, so a key without its element throws and stops
 * the start-up calls below. The send and create buttons are left out because their own fragments
 * attach the listeners; listing them here would send twice. Wrapping act keeps the click event
 * from arriving as an argument. The mode tabs strip the suffix that switchApiMode adds again:
 * openaiPanel gives openai, then openaiPanel. On load, the hash #openai selects that mode, another
 * or empty hash selects native, and false leaves the address as it is. Loading the README needs no
 * key.
 */
const START_SCRIPT = `
function clearResults() {
  elements.conversation.replaceChildren()
  elements.log.textContent = ''
  showResponse('尚未调用')
  showNotice('info', '页面内容已清空')
}

const actions = {
  loadAgents,
  loadModels,
  loadReadme,
  clearResults,
  saveWorkPrompt: () => setWorkPrompt(elements.workPrompt.value),
  clearWorkPrompt: () => setWorkPrompt(''),
  stopAgent,
  deleteCurrentAgent,
  deleteCurrentGroup,
}
for (const [id, act] of Object.entries(actions)) elements[id].addEventListener('click', () => act())
for (const tab of elements.modeTabs.children) {
  tab.addEventListener('click', () => switchApiMode(tab.getAttribute('aria-controls').replace('Panel', '')))
}
for (const tab of elements.resultTabs.children) {
  tab.addEventListener('click', () => selectTab(elements.resultTabs, tab.getAttribute('aria-controls')))
}
elements.apiKey.addEventListener('input', persistApiKey)

restoreCachedApiKey()
switchApiMode(location.hash.slice(1), false)
loadReadme()
`
