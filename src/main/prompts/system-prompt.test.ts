import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { writeMemory } from '#main/tools/memory-tool/memory-files.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { buildContextSection, cutContextFile } from './context-files.ts'
import { buildSystemPrompt } from './system-prompt.ts'
import { buildWorkspaceSection } from './workspace-section.ts'

provideTemporaryHome()

function saveTab(id: string, own: { agentName?: string; fullAccess?: boolean; workspaceDirs?: string[] }) {
  const store = SystemConfigStore.getInstance()
  const { workspaceDirs, ...fields } = own
  store.saveTabConfig(createTabConfig(id, fields))
  store
    .getDb()
    .prepare('UPDATE agent_tabs SET workspace_dirs = ? WHERE id = ?')
    .run(workspaceDirs && JSON.stringify(workspaceDirs), id)
}

test('the prompt tells who speaks with whom, and stays the same to the byte', async () => {
  saveTab('tab-1', { agentName: '小明' })
  await writeMemory('喜欢简短的回答')
  const prompt = await buildSystemPrompt('tab-1')
  expect(prompt).toMatch(/^📁 安全边界配置：\n/)
  expect(prompt).toContain('你的名字: 小明\n用户称呼: user\n## 项目上下文\n')
  expect(prompt).toMatch(/- 体现你对用户的了解和关注\n喜欢简短的回答$/)
  vi.useFakeTimers({ now: Date.now() + 86_400_000 })
  expect(await buildSystemPrompt('tab-1')).toBe(prompt)
  vi.useRealTimers()
  await writeMemory(' \n')
  expect(await buildSystemPrompt()).not.toContain('核心记忆')
})

test('relative paths start in the project folder, else in the own folder, else in the first of all', async () => {
  const settings = SystemConfigStore.getInstance().getWorkspaceSettings()
  const describe = async (tabId?: string) => (await buildWorkspaceSection(tabId)).join('\n')
  expect(await describe()).toContain(`默认相对路径目录: ${settings.workspaceDir} (来源: 安全边界目录)`)

  saveTab('own', { workspaceDirs: ['/a', '/b'], fullAccess: true })
  const own = await describe('own')
  expect(own).toContain('当前访问模式: 完全授权')
  expect(own).toContain('安全边界目录: /a\n')
  expect(own).toContain('额外安全边界目录: /b')
  expect(own).toContain('/a (来源: 智能体自定义工作目录)')
  expect(own).not.toContain('项目目录:')

  const folder = path.join(process.env.HOME!, 'project')
  mkdirSync(folder)
  SystemConfigStore.getInstance().updateTabBoundFolder('own', folder)
  expect(await describe('own')).toContain(`${folder} (来源: 项目目录)`)
  vi.stubEnv('KORVANE_DOCKER', 'true')
  const container = await describe('own')
  expect(container).toContain('当前访问模式: 安全边界')
  expect(container).toContain(`项目目录: ${folder}`)
  expect(container).toContain('/a (来源: 智能体自定义工作目录)')
  vi.unstubAllEnvs()
})

test('a long file keeps its beginning and end, and says so', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const file = cutContextFile('notes.md', `${'a'.repeat(80)}${'b'.repeat(40)}\n\n`, 100)
  expect(file).toMatchObject({ truncated: true, originalLength: 120 })
  expect(file.content).toMatch(/^a{70}\n\n\[.*\]\n（.*）\n\nb{20}$/)
  expect(buildContextSection([file]).join('\n')).toContain(
    '### notes.md\n\n（注意：此文件已被截断，原始长度 120 字符）',
  )
  expect(buildContextSection([])).toEqual([])
})
