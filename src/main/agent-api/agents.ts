import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabWorkPrompt } from '#main/database/tab-config.ts'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import {
  deleteApiCreatedAgentGroup,
  getAgentTabGroups,
  removeAgentFromTabGroups,
} from '#shared/agent-api/agent-groups.ts'
import { MAIN_TAB_ID, MAX_WORK_PROMPT_LENGTH } from '#shared/constants/agents.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { createApiAgent, findAgent, findOrCreateAgent, isApiCreated } from './created-agents.ts'
import { AgentApiError } from './errors.ts'
import { readTrimmed } from './messages/message-request.ts'
import { log, type RequestLogContext } from './request-log.ts'

export function listAgents(service: GatewayService, context: RequestLogContext) {
  const agents = service.getAllTabs().map(({ id, title, type }) => {
    const apiCreated = isApiCreated(id)
    return {
      agentId: id,
      agentName: title,
      type: type || 'normal',
      isMain: id === MAIN_TAB_ID,
      status: service.gateway.isSessionExecuting(id) ? 'processing' : 'idle',
      apiCreated,
      createdBy: apiCreated ? 'agent-api' : 'korvane',
    }
  })
  const groups = getAgentTabGroups(SystemConfigStore.getInstance()).map(({ tabIds, ...group }) => ({
    ...group,
    agentIds: tabIds,
  }))
  log(context, `✅ 返回 ${agents.length} 个智能体、${groups.length} 个分组`)
  return { agents, groups }
}

export async function handleCreateAgentApiTab(
  body: unknown,
  context: RequestLogContext,
  service: GatewayService,
) {
  const fields = Object(body) as Record<string, unknown>
  const workPrompt = readWorkPrompt(fields.workPrompt)
  const workspace = readTrimmed(fields.workspace) || null
  const settings = { workspaceDirs: workspace ? [workspace] : null, boundFolder: workspace }
  const { id, title, group } = await createApiAgent(
    service,
    readTrimmed(fields.agentName),
    readTrimmed(fields.groupName),
    { workPrompt, ...settings },
  )
  log(
    context,
    `✅ created agentId=${id} promptLength=${workPrompt?.length ?? 0} workspace=${workspace ?? 'default'}`,
  )
  return {
    agentId: id,
    agentName: title,
    created: true,
    apiCreated: true,
    createdBy: 'agent-api',
    ...group,
    workPrompt: workPrompt ?? '',
    workspace,
    ...settings,
  }
}

/** Of the agent with that name, which is made when there is none; without a name, of the one with that id. */
export async function handleWorkPromptRequest(
  body: unknown,
  context: RequestLogContext,
  service: GatewayService,
) {
  const fields = Object(body) as Record<string, unknown>
  const agentName = readTrimmed(fields.agentName)
  const agentId = readTrimmed(fields.agentId)
  const agent = agentName
    ? await findOrCreateAgent(service, agentName, readTrimmed(fields.groupName))
    : findAgent(service, 'id', agentId)
  if (!agent) throw new AgentApiError('AGENT_NOT_FOUND', `未找到 agentId: ${agentId || '-'}`)
  const { id, title, created, group } = agent
  if (!isApiCreated(id)) {
    throw new AgentApiError('WORK_PROMPT_FORBIDDEN', '只能给 Agent API 创建的智能体设置工作提示词')
  }

  const workPrompt = readWorkPrompt(fields.workPrompt)
  updateTabWorkPrompt(SystemConfigStore.getInstance().getDb(), id, workPrompt)
  service.invalidateSessionSystemPrompt(id)
  log(context, `✅ updated agentId=${id} created=${created} length=${workPrompt?.length ?? 0}`)
  return {
    agentId: id,
    agentName: title,
    created,
    apiCreated: true,
    createdBy: 'agent-api',
    ...group,
    workPrompt: workPrompt ?? '',
  }
}

function readWorkPrompt(value: unknown): string | null {
  return (typeof value === 'string' && value.slice(0, MAX_WORK_PROMPT_LENGTH)) || null
}

export async function handleDeleteAgent(
  agentId: string,
  context: RequestLogContext,
  service: GatewayService,
) {
  const { id, title } = findAgentById(service, agentId)
  if (!isApiCreated(id)) {
    throw new AgentApiError('AGENT_DELETE_FORBIDDEN', '只能删除由 Agent API 创建的智能体')
  }
  await service.closeTab(id)
  const removedFromGroupIds = removeAgentFromTabGroups(SystemConfigStore.getInstance(), id)
  if (removedFromGroupIds.length > 0) service.notifyAgentGroupsUpdated()
  log(context, `✅ deleted agentId=${id}`)
  return { agentId: id, agentName: title, removedFromGroupIds, deleted: true }
}

export function findAgentById(service: GatewayService, agentId: string): AgentTab {
  const id = agentId.trim()
  const agent = service.getTab(id)
  if (!agent) throw new AgentApiError('AGENT_NOT_FOUND', `未找到智能体 ID: ${id || '-'}`)
  return agent
}

/** Its agents stay. */
export function handleDeleteAgentGroup(groupId: string, context: RequestLogContext, service: GatewayService) {
  const id = groupId.trim()
  const deletion = deleteApiCreatedAgentGroup(SystemConfigStore.getInstance(), id)
  if (deletion.status === 'not-found') {
    throw new AgentApiError('AGENT_GROUP_NOT_FOUND', `未找到智能体分组 ID: ${id || '-'}`)
  }
  if (deletion.status === 'forbidden') {
    throw new AgentApiError('AGENT_GROUP_DELETE_FORBIDDEN', '只能删除由 Agent API 创建的智能体分组')
  }
  service.notifyAgentGroupsUpdated()
  log(context, `✅ deleted groupId=${id}`)
  const { name: groupName, tabIds: releasedAgentIds } = deletion.group
  return { groupId: id, groupName, releasedAgentIds, deleted: true, agentsDeleted: false }
}

export async function handleStopAgent(body: unknown, context: RequestLogContext, service: GatewayService) {
  const fields = Object(body) as Record<string, unknown>
  const agentName = readTrimmed(fields.agentName)
  const agentId = readTrimmed(fields.agentId)
  const agent = agentName
    ? findAgent(service, 'title', agentName)
    : findAgent(service, 'id', agentId || MAIN_TAB_ID)
  if (!agent) {
    throw new AgentApiError('AGENT_NOT_FOUND', `智能体不存在: ${agentName || agentId || MAIN_TAB_ID}`)
  }
  await service.stopGeneration(agent.id)
  const target = agentName ? 'agentName' : agentId ? 'agentId' : 'default'
  log(context, `✅ stopped agentId=${agent.id} agentName=${agent.title} target=${target}`)
  return { agentId: agent.id, agentName: agent.title, stopped: true }
}
