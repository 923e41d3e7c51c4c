/*
 * Carries out the slash commands of a chat, with texts in the language of the settings. A command
 * either does its work here and returns a text, or passes a request to the tab's agent and returns
 * nothing. `executeSystemCommand` shows a returned text on the page and turns a thrown error into
 * an error message there. Commands that change the history go through the Gateway or discard the
 * tab's runs themselves, so that a running answer can't write into the new state.
 */
import { isFile } from '#main/base/files.ts'
import type { Gateway } from '#main/base/gateway.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabMemoryFile } from '#main/database/tab-config.ts'
import type { GatewayMessageHandler } from '#main/gateway-message/gateway-message-handler.ts'
import { copyMemory, getMemoryFilePath } from '#main/tools/memory-tool/memory-files.ts'
import type { PageEvents } from '#main/utils/page-events.ts'
import { resetShellPathCache } from '#main/utils/shell-env/shell-env.ts'
import { CUSTOMER_SERVICE_ID, MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateMessageId, generateUserMessageId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { resolveTabReferenceName } from '#shared/utils/tab-title.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { SYSTEM_COMMAND_TEXTS } from './system-command-texts.ts'

const logger = createLogger('SystemCommands')

/** The page applies an emptied conversation before the result arrives in it. */
const CLEARING_PAUSE = 200

interface CommandHost {
  gateway: Gateway
  pageEvents: PageEvents
  messageHandler: Pick<GatewayMessageHandler, 'sendError' | 'discardRuns'>
}

/**
 * The union of both languages: just keys that exist in both can be read from it, so a text missing
 * in one shows up as a type error.
 */
type Texts = (typeof SYSTEM_COMMAND_TEXTS)[keyof typeof SYSTEM_COMMAND_TEXTS]

/**
 * Runs a chat command on the tab and shows its result there. Answers the result too, for the tab's chat conversation;
 * it is empty when the agent answers instead, or when the command failed. Never fails.
 */
export async function executeSystemCommand(
  host: CommandHost,
  command: string,
  argument: string | undefined,
  tabId: string,
): Promise<string> {
  // Any value but 'en', a missing one too, gives Chinese.
  const isEnglish = SystemConfigStore.getInstance().getAppSetting('language') === 'en'
  try {
    const result = await run(host, command, argument, tabId, SYSTEM_COMMAND_TEXTS[isEnglish ? 'en' : 'zh'])
    // An empty result means that the agent will answer, so no empty message is shown.
    if (result) showResult(host.pageEvents, tabId, result)
    return result
  } catch (error) {
    logger.error(`❌ 执行系统命令失败: /${command}`, error)
    host.messageHandler.sendError(`执行命令失败: ${getErrorMessage(error)}`, tabId)
    return ''
  }
}

async function run(
  host: CommandHost,
  command: string,
  argument: string | undefined,
  tabId: string,
  texts: Texts,
): Promise<string> {
  // Resolved for each command, though just two use it; without a name these two answer with their
  // usage text.
  const name = resolveTabReferenceName(argument)
  // Upper case is accepted, so /NEW works like /new.
  switch (command.toLowerCase()) {
    case 'new':
      await host.gateway.clearConversation(tabId)
      await sleep(CLEARING_PAUSE)
      return texts.cleared
    case 'memory':
      askAgent(host, tabId, texts.showMemory, '查询记忆失败')
      return ''
    case 'merge-memory':
      if (!name) return texts.mergeUsage
      askAgent(host, tabId, texts.mergeRequest(name), '合并记忆失败')
      return ''
    case 'reload-path':
      resetShellPathCache()
      return texts.reloaded
    case 'clone':
      return name ? cloneTab(host, tabId, name, texts) : texts.cloneUsage
    default:
      return texts.unknown(command)
  }
}

/**
 * Shows the text on the page without saving it to the history.
 */
function showResult(pageEvents: PageEvents, tabId: string, content: string): void {
  const messageId = generateMessageId()
  pageEvents.send('message:stream', { messageId, content, done: false, sessionId: tabId })
  pageEvents.send('message:stream', { messageId, content: '', done: true, sessionId: tabId })
}

/** Sends a request to the tab's agent as if the user had typed it. */
function askAgent(
  { gateway, pageEvents, messageHandler }: CommandHost,
  tabId: string,
  request: string,
  failure: string,
): void {
  const ask = async () => {
    // Made here because the page shows the request before the Gateway gets it; both use the same
    // id.
    const userMessageId = generateUserMessageId()
    pageEvents.send('message:stream', {
      messageId: userMessageId,
      content: request,
      done: true,
      role: 'user',
      sessionId: tabId,
    })
    // Decides the `mcpSource`: a customer service tab gets its own value, while the rest, even
    // tabs without a connector, count as 'connector'.
    const isCustomerService = gateway.getTabManager().getTab(tabId)?.connectorId === CUSTOMER_SERVICE_ID
    await gateway.handleSendMessage(request, tabId, {
      mcpSource: isCustomerService ? 'customer-service' : 'connector',
      userMessageId,
    })
  }
  // Runs after the command has returned, so nobody awaits it; failures have to be caught here to
  // reach the page.
  setTimeout(() => {
    ask().catch((error) => messageHandler.sendError(`${failure}: ${getErrorMessage(error)}`, tabId))
  }, 100)
}

/** Every check comes before the first change. */
async function cloneTab(
  { gateway, pageEvents, messageHandler }: CommandHost,
  tabId: string,
  sourceName: string,
  texts: Texts,
): Promise<string> {
  const sessions = gateway.getSessionManager()
  const tabs = gateway.getTabManager()
  // Titles must match exactly, and the first tab wins when several share one.
  const source = gateway.getAllTabs().find(({ title }) => title === sourceName)
  if (!source) return texts.notFound(sourceName)
  if (source.id === tabId) return texts.itself
  try {
    const store = SystemConfigStore.getInstance()
    // What is thrown from here on becomes the text of a failed clone, shown as a normal result.
    if (!store.getTabConfig(source.id)) throw new Error(`源 Tab 配置不存在: ${source.id}`)
    if (!store.getTabConfig(tabId)) throw new Error(`目标 Tab 配置不存在: ${tabId}`)
    // The main tab always uses the memory that it shares with others, which no clone may replace.
    const keepsMemory = tabId === MAIN_TAB_ID
    const sourceMemory = getMemoryFilePath(source.id)
    if (!keepsMemory && !isFile(sourceMemory)) throw new Error(`源记忆文件不存在: ${sourceMemory}`)

    // Stops a running answer from being added to the history that is copied next.
    messageHandler.discardRuns(tabId)
    await sessions.copySession(source.id, tabId)
    if (!keepsMemory) await cloneMemory(source.id, tabId, tabs.getTab(tabId))
    tabs.copyCloneContextConfig(source.id, tabId)

    // Rebuilt after history, memory and settings are copied, so the new runtime can start from
    // them.
    await gateway.resetSessionRuntime(tabId, { reason: '/clone 指令', recreate: true })
    pageEvents.send('command:clear-chat', { sessionId: tabId })
    // Gives the page time to empty the conversation before the copied history arrives.
    await sleep(300)
    await tabs.loadTabHistory(tabId, true, true)
    await sleep(CLEARING_PAUSE)
    gateway.invalidateSessionSystemPrompt(tabId)
    return keepsMemory ? texts.clonedWithoutMemory(sourceName) : texts.cloned(sourceName)
  } catch (error) {
    // Steps that were finished before the failure are not undone.
    return texts.cloneFailed(getErrorMessage(error))
  }
}

/**
 * The copy gets a file of its own, `memory-abc.md` for a tab with the id abc. The file is copied
 * before the row names it, so a failed copy leaves the tab with its former memory.
 */
async function cloneMemory(sourceTabId: string, tabId: string, tab: AgentTab | undefined): Promise<void> {
  const memoryFile = `memory-${tabId}.md`
  await copyMemory(sourceTabId, memoryFile)
  updateTabMemoryFile(SystemConfigStore.getInstance().getDb(), tabId, memoryFile)
  // The loaded tab object is a second place for the name and would otherwise keep the former one.
  if (tab) tab.memoryFile = memoryFile
}
