/*
 * Takes the folders from the stored settings, expands each path and creates what is missing,
 * logging as it goes. Workspace folders come first, then the single-purpose ones, then the skill
 * folders. An error is logged and passed on, so the folders after it are left untouched and the
 * closing message doesn't appear.
 */
import { ensureDirectoryExists, PRIVATE_FOLDER } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'

/** Creates the configured folders that are missing. The first one that can't be created ends it. */
export function ensureWorkspaceDirectories(): void {
  const settings = SystemConfigStore.getInstance().getWorkspaceSettings()
  const folders: { folder: string; name: string; mode?: number }[] = [
    ...settings.workspaceDirs.map((folder, index) => ({
      folder,
      name: index === 0 ? '主安全边界目录' : `安全边界目录 ${index + 1}`,
    })),
    { folder: settings.scriptDir, name: 'Python 脚本目录' },
    { folder: settings.defaultSkillDir, name: '默认 Skill 目录', mode: PRIVATE_FOLDER },
    { folder: settings.imageDir, name: '图片生成目录' },
    { folder: settings.memoryDir, name: '记忆管理目录', mode: PRIVATE_FOLDER },
  ]
  console.log('🔧 检查工作目录...')
  try {
    for (const { folder, name, mode } of folders) {
      const existed = ensureDirectoryExists(expandUserPath(folder), mode)
      console.log(existed ? `   ✓ ${name}已存在: ${folder}` : `   ✅ 已创建 ${name}: ${folder}`)
    }
    // Unlike the folders above, these are mentioned only when they have just been created.
    for (const folder of settings.skillDirs) {
      const existed = ensureDirectoryExists(expandUserPath(folder), PRIVATE_FOLDER)
      if (!existed) console.log(`   ✅ 已创建 Skill 目录: ${folder}`)
    }
  } catch (error) {
    console.error('❌ 创建工作目录失败:', error)
    throw error
  }
  console.log('🔧 工作目录检查完成')
}
