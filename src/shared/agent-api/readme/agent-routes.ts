/*
 * Describes the routes that create, adjust and delete agents and dissolve groups, as data for the
 * contract text. Tables, shell commands and sample answers are turned into Markdown strings here
 * by the helpers from route-section.ts; the headings around them are added later by
 * renderRouteSection. It sends no request and checks nothing, so a change in how the service
 * behaves has to be carried over into these texts by hand.
 */
import { codeBlock } from './markdown.ts'
import {
  answerBlock,
  bodyTable,
  curl,
  errorTable,
  pathTable,
  type RouteSection,
  type RouteValues,
  UNAUTHORIZED,
} from './route-section.ts'

/**
 * Takes `baseUrl` alone from the shared values. It must have no slash at the end, since the paths
 * are appended with one. The order of the returned entries is the order of the chapters.
 */
export function describeAgentRoutes({ baseUrl }: RouteValues): RouteSection[] {
  const agentsUrl = `${baseUrl}/v1/agent`
  // The samples tell one story and should be changed together: the first call creates 周报助手 in
  // 数据处理, so the second, with the same name, answers `created: false`. The workspace sent in the
  // first request returns as `workspace`, `workspaceDirs` and `boundFolder`. Sample bodies must
  // not contain a single quote, because curl() wraps the JSON in single quotes for the shell.
  // DELETE examples pass no body, which leaves out the content type and `-d`. Notes given as a
  // list become bullets, a single string stays a paragraph.
  return [
    {
      route: 'POST /v1/agent/new',
      purpose:
        '创建一个持久化的 Agent API 智能体，并在同一次调用中设置工作提示词、分组和独立工作区。每次调用都会新建智能体，不会复用同名智能体。',
      parameters: bodyTable(
        ['`agentName`', 'string', '否', '自动生成', '可以与已有智能体同名'],
        ['`workPrompt`', 'string', '否', '空文本', '最多保存 10000 个字符'],
        ['`groupName`', 'string', '否', '无', '把新智能体放入该分组，分组不存在时自动创建'],
        ['`workspace`', 'string', '否', '系统默认', '智能体的工作区；不传、为空或只有空白时继承系统默认目录'],
      ),
      examples: [
        codeBlock(
          'bash',
          curl('POST', `${agentsUrl}/new`, {
            agentName: '周报助手',
            groupName: '数据处理',
            workPrompt: '你负责整理每周的退款数据，回复要简洁。',
            workspace: '/path/to/project',
          }),
        ),
      ],
      success: [
        answerBlock({
          agentId: 'agent-xxx',
          agentName: '周报助手',
          created: true,
          apiCreated: true,
          createdBy: 'agent-api',
          groupId: 'group-xxx',
          groupName: '数据处理',
          grouped: true,
          workPrompt: '你负责整理每周的退款数据，回复要简洁。',
          workspace: '/path/to/project',
          workspaceDirs: ['/path/to/project'],
          boundFolder: '/path/to/project',
        }),
      ],
      errors: [
        errorTable([400, 'WORKSPACE_INVALID', '工作区无效'], UNAUTHORIZED, [
          500,
          'INTERNAL_ERROR',
          '创建智能体或保存配置失败',
        ]),
      ],
      notes: [
        '`workspace` 同时设置 `workspaceDirs[0]`（智能体的运行目录和安全边界）与 `boundFolder`（窗口右侧的项目目录文件树）。',
        '不传 `workspace` 时两者都不绑定，智能体继承系统默认工作区。',
        '`workspace` 是运行 Korvane 的机器或容器中的路径，不会为它创建宿主机目录映射。',
        '容器模式下它是容器内的路径，可访问的范围取决于容器文件系统和 compose 文件中的卷挂载。',
        '新智能体带有 `apiCreated: true`，可以通过 `DELETE /v1/agent/:agentId` 删除。',
      ],
    },
    {
      route: 'POST /v1/agent/work-prompt',
      purpose:
        '设置或清空通过 Agent API 创建的智能体的工作提示词；`agentName` 没有匹配时，会先创建该智能体。',
      parameters: bodyTable(
        ['`agentName`', 'string', '条件必填', '无', '按名称定位，不存在时创建 API 智能体；优先于 `agentId`'],
        ['`agentId`', 'string', '条件必填', '无', '没有传 `agentName` 时按 ID 定位'],
        ['`workPrompt`', 'string', '是', '空文本', '最多保存 10000 个字符；空文本会清空提示词'],
        ['`groupName`', 'string', '否', '无', '只在新建智能体时生效'],
      ),
      examples: [
        codeBlock(
          'bash',
          curl('POST', `${agentsUrl}/work-prompt`, {
            agentName: '周报助手',
            groupName: '数据处理',
            workPrompt: '回复前先核对数据。',
          }),
        ),
      ],
      success: [
        answerBlock({
          agentId: 'agent-xxx',
          agentName: '周报助手',
          created: false,
          apiCreated: true,
          createdBy: 'agent-api',
          groupId: 'group-xxx',
          groupName: '数据处理',
          grouped: true,
          workPrompt: '回复前先核对数据。',
        }),
      ],
      errors: [
        errorTable(
          UNAUTHORIZED,
          [403, 'WORK_PROMPT_FORBIDDEN', '目标智能体不是通过 Agent API 创建的'],
          [404, 'AGENT_NOT_FOUND', '`agentId` 对应的智能体不存在，并且没有传 `agentName` 用于创建'],
        ),
      ],
      notes: [
        '本接口不会把已有的手动创建的智能体变成 API 智能体。',
        '加入同名的手动分组不会改变该分组的归属，因此仍不能通过 API 删除它。',
        '更新后，现有运行环境缓存的系统提示词立即失效。',
      ],
    },
    {
      route: 'DELETE /v1/agent/:agentId',
      purpose: '删除通过 Agent API 创建的智能体，包括它的会话、记忆、运行环境和所有分组引用。',
      parameters: pathTable('agentId', '要删除的智能体 ID，从 `GET /v1/agent` 获取'),
      examples: [codeBlock('bash', curl('DELETE', `${agentsUrl}/agent-xxx`))],
      success: [
        answerBlock({
          agentId: 'agent-xxx',
          agentName: '周报助手',
          removedFromGroupIds: ['group-xxx'],
          deleted: true,
        }),
      ],
      errors: [
        errorTable(
          UNAUTHORIZED,
          [403, 'AGENT_DELETE_FORBIDDEN', '智能体不是通过 Agent API 创建的'],
          [404, 'AGENT_NOT_FOUND', '智能体不存在或已删除'],
          [500, 'INTERNAL_ERROR', '删除时发生意外错误'],
        ),
      ],
      notes: '删除后无法恢复。默认智能体、连接器智能体和用户自己创建的智能体都受保护，返回 403。',
    },
    {
      route: 'DELETE /v1/agent-groups/:groupId',
      purpose: '解散通过 Agent API 创建的分组，不删除其中的智能体。',
      parameters: pathTable('groupId', '要解散的分组 ID，从 `GET /v1/agent` 的 `groups` 获取'),
      examples: [codeBlock('bash', curl('DELETE', `${baseUrl}/v1/agent-groups/group-xxx`))],
      success: [
        answerBlock({
          groupId: 'group-xxx',
          groupName: '数据处理',
          releasedAgentIds: ['agent-xxx'],
          deleted: true,
          agentsDeleted: false,
        }),
      ],
      errors: [
        errorTable(
          UNAUTHORIZED,
          [403, 'AGENT_GROUP_DELETE_FORBIDDEN', '分组不是通过 Agent API 创建的'],
          [404, 'AGENT_GROUP_NOT_FOUND', '分组不存在或已删除'],
        ),
      ],
      notes: '删除分组只会解散分组关系，`releasedAgentIds` 中的智能体会回到未分组列表。',
    },
  ]
}
