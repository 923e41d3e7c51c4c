import { getDockerWorkspaceDir, isDockerMode } from '#main/base/container.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { isPathInsideOrEqual } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'
import type { WorkspaceSettings } from '#types/config.ts'

/** Tells an agent where it may work, and from which folder its relative paths start. */
export async function buildWorkspaceSection(tabId?: string): Promise<string[]> {
  const store = SystemConfigStore.getInstance()
  const settings = store.getWorkspaceSettings()
  const tab = tabId ? store.getTabConfig(tabId) : null
  const isContainer = isDockerMode()
  const hasFullAccess = !isContainer && tab?.fullAccess === true
  const { relativeDir, source, dirs } = chooseFolders(settings, tab, isContainer)
  const boundFolder = tab?.boundFolder ?? (isContainer ? '未绑定' : undefined)

  const items: [label: string, value: string | undefined][] = [
    ['当前访问模式', hasFullAccess ? '完全授权' : '安全边界'],
    [
      '访问说明',
      hasFullAccess
        ? '完全授权模式不受配置的安全边界目录限制，可访问系统中的其他目录'
        : '安全边界模式仅可访问已配置的安全边界目录及其子目录',
    ],
    ['安全边界目录', dirs[0] ?? ''],
    ['项目目录', boundFolder],
    ['默认相对路径目录', `${relativeDir} (来源: ${source})`],
    [
      '说明',
      isContainer
        ? 'Docker 模式由容器文件系统和挂载隔离；项目目录仅在容器主工作区内作为默认相对路径目录'
        : '安全边界包含所有已配置目录；当前 Agent 的项目目录作为额外授权范围，并优先用于相对路径解析',
    ],
    ['额外安全边界目录', dirs.length > 1 ? dirs.slice(1).join(', ') : undefined],
    ['脚本目录', settings.scriptDir],
    ['Skill 目录', settings.skillDirs.join(', ')],
    ['默认 Skill 目录', settings.defaultSkillDir],
    ['图片目录', settings.imageDir],
    ['记忆目录', settings.memoryDir],
    ['会话目录', settings.sessionDir],
  ]
  const history = tabId && getGatewayInstance()?.getSessionManager().getSessionFilePath(tabId)
  return [
    '📁 安全边界配置：',
    ...items.filter(([, value]) => value !== undefined).map(([label, value]) => `  • ${label}: ${value}`),
    ...(history ? ['', `📝 当前智能体历史存储目录: ${history}`] : []),
    '',
  ]
}

function chooseFolders(
  { workspaceDir, workspaceDirs }: WorkspaceSettings,
  tab: TabConfig | null,
  isContainer: boolean,
): { relativeDir: string; source: string; dirs: string[] } {
  const container = getDockerWorkspaceDir()
  const boundFolder = tab?.boundFolder
  if (boundFolder && (!isContainer || isPathInsideOrEqual(container, boundFolder))) {
    return { relativeDir: boundFolder, source: '项目目录', dirs: workspaceDirs }
  }
  const ownDirs = tab?.workspaceDirs
  if (ownDirs?.[0]) return { relativeDir: ownDirs[0], source: '智能体自定义工作目录', dirs: ownDirs }
  if (isContainer) return { relativeDir: container, source: 'Docker 工作目录', dirs: workspaceDirs }
  return { relativeDir: workspaceDir, source: '安全边界目录', dirs: workspaceDirs }
}
