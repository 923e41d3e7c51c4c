/*
 * Reads and changes the skill folders kept in the settings store. Paths are handed to the store as
 * the caller gives them and expanded when read, so callers of the getters needn't deal with `~`.
 * If the store can't be opened or read, the getters log the error and answer with one built-in
 * folder.
 */
import { expandUserPath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Skill Paths')
const FALLBACK_FOLDER = '~/.agents/skills'

/** Where new skills go. */
export function getDefaultSkillPath(): string {
  try {
    return expandUserPath(SystemConfigStore.getInstance().getWorkspaceSettings().defaultSkillDir)
  } catch (error) {
    logger.error('读取配置失败，使用默认路径:', error)
    return expandUserPath(FALLBACK_FOLDER)
  }
}

/** Every folder that holds skills, in stored order. */
export function getAllSkillPaths(): string[] {
  try {
    return SystemConfigStore.getInstance().getWorkspaceSettings().skillDirs.map(expandUserPath)
  } catch (error) {
    logger.error('读取配置失败，使用默认路径:', error)
    return [expandUserPath(FALLBACK_FOLDER)]
  }
}

export function addSkillPath(folder: string): void {
  // Errors of the store reach the caller here, unlike in the getters, and the success line is
  // logged only once the store has returned.
  SystemConfigStore.getInstance().addSkillDir(folder)
  logger.info('✅ 已添加 Skill 路径:', folder)
}

export function removeSkillPath(folder: string): void {
  SystemConfigStore.getInstance().removeSkillDir(folder)
  logger.info('✅ 已删除 Skill 路径:', folder)
}

export function setDefaultSkillPath(folder: string): void {
  SystemConfigStore.getInstance().setDefaultSkillDir(folder)
  logger.info('✅ 已设置默认 Skill 路径:', folder)
}
