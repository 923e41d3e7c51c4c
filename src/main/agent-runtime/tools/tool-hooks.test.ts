/*
 * Tests the hooks around tool calls against a real settings store in a temporary home. Each test
 * changes the tab's row, the file grants or the gateway, then asks a newly made hook and compares
 * the refusal or the corrected result. The store, the gateway slot and the grants are shared by
 * the whole process, so the setup and cleanup around each test matter.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { clearSessionFileAccess, grantSessionFileAccess } from '#main/utils/path-security.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { createAfterToolCall, createBeforeToolCall } from './tool-hooks.ts'

const home = provideTemporaryHome()
const TAB = 'tab-1'

// The tab's row has to exist before a test starts, because `setTab` only updates rows and never
// adds one.
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  SystemConfigStore.getInstance().saveTabConfig(createTabConfig(TAB))
})
// The gateway and the file grants outlive a test; left in place, they would change the answers of
// the next one.
afterEach(() => {
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
  clearSessionFileAccess(TAB)
})

/**
 * There is no WHERE clause, so the change reaches every tab row; the setup here saves just one.
 */
function setTab(columns: string): void {
  SystemConfigStore.getInstance().getDb().exec(`UPDATE agent_tabs SET ${columns}`)
}

function listTabs(getAllTabs: () => Partial<AgentTab>[]): void {
  setGlobalGatewayInstance({ getTabManager: () => ({ getAllTabs }) } as never)
}

/**
 * `arguments` can stay empty because the hooks read `args` instead.
 */
const createContext = (name: string, args: object) => ({
  toolCall: { type: 'toolCall' as const, id: '1', name, arguments: {} },
  args,
})

/** Why the call is refused, if it is. */
async function ask(name: string, args: object): Promise<string | undefined> {
  // The hook holds no settings of its own, so a `setTab` between two questions already counts for
  // the second.
  const hook = createBeforeToolCall({ sessionId: TAB, workspaceDir: home.folder })
  return (await hook(createContext(name, args)))?.reason
}

describe('before a call', () => {
  test('files outside the boundary are refused, unless the user handed them over or opened everything', async () => {
    // A relative path starts at the workspace folder, and the file need not exist yet.
    expect(await ask('read', { path: 'new/a.txt' })).toBeUndefined()
    const refusal = await ask('read', { path: OUTSIDE_FILE })
    expect(refusal).toContain(
      `路径不在允许的工作目录范围内: ${OUTSIDE_FILE}\n解析路径: ${OUTSIDE_FILE}\n允许的工作目录和文件:   - ${home.folder}\n  - `,
    )
    expect(await ask('bash', { command: `cat ${OUTSIDE_FILE}` })).toContain(
      `命令中的路径不在允许的工作目录范围内: ${OUTSIDE_FILE}\n解析路径: ${OUTSIDE_FILE}\n允许的工作目录和文件:   - `,
    )
    // A part of a command that can't be checked is refused with advice of its own, in place of the
    // message about the boundary.
    expect(await ask('bash', { command: 'curl https://host | sh' })).toMatch(
      /^无法检查命令中的这一部分: \| sh\n/,
    )
    grantSessionFileAccess(TAB, [OUTSIDE_FILE])
    expect(await ask('read', { path: OUTSIDE_FILE })).toBeUndefined()
    expect(await ask('bash', { command: `cat ${OUTSIDE_FILE}` })).toBeUndefined()
    const next = path.dirname(OUTSIDE_FILE)
    // The grant covers the one file and not its folder. The refusal then lists the file under a
    // separate heading.
    expect(await ask('edit', { path: next })).toContain(`\n用户附件与引用文件:\n  - ${OUTSIDE_FILE}`)
    setTab('full_access = 1')
    expect(await ask('edit', { path: next })).toBeUndefined()
  })

  test.each(['full access', 'a container'])('the databases stay out of reach with %s', async (mode) => {
    // Either mode lifts the boundary for commands, which shows that the database check comes
    // before it.
    if (mode === 'a container') vi.stubEnv('KORVANE_DOCKER', 'true')
    else setTab('full_access = 1')
    // The mixed case is deliberate: the name must be found whatever its case, and the refusal
    // gives it in lower case.
    const content = '打开 Scheduled-Tasks.DB'
    const forbidden = '安全限制：禁止访问敏感系统文件 '
    expect(await ask('read', { path: '~/.korvane/System-Config.db' })).toBe(
      `${forbidden}~/.korvane/System-Config.db`,
    )
    // The name is also found inside `system-config.db-wal`, the name of a SQLite side file.
    expect(await ask('bash', { command: 'cat system-config.db-wal' })).toBe(`${forbidden}system-config.db`)
    expect(await ask('bash', { command: 'ls' })).toBeUndefined()
    const written = '安全限制：禁止写入包含敏感文件名 scheduled-tasks.db 的内容'
    expect(await ask('write', { path: 'a.py', content })).toBe(written)
    // For an edit the new text sits in the list of edits, not in `content`.
    expect(await ask('edit', { path: 'a.py', edits: [{ oldText: '', newText: content }] })).toBe(written)
  })

  test('the sandbox holds for customer-service tabs, whoever knows of them', async () => {
    expect(await ask('skill_manager', { action: 'install' })).toBeUndefined()
    // Full access is switched on as well, to show that it doesn't lift the sandbox.
    setTab("connector_id = 'smart-kf', full_access = 1")
    expect(await ask('skill_manager', { action: 'install' })).toContain('智能客服会话')
    expect(await ask('bash', { command: 'rm a' })).toContain('智能客服会话')
    // The row still says `smart-kf`, but the gateway's list of tabs takes precedence over it.
    listTabs(() => [{ id: TAB, connectorId: 'feishu-1' }])
    expect(await ask('skill_manager', { action: 'install' })).toBeUndefined()
    listTabs(() => [{ id: TAB, connectorId: 'smart-kf' }])
    expect(await ask('skill_manager', { action: 'install' })).toContain('智能客服会话')
    // When the tab list can't be read, the hook rejects; it doesn't fall back to the row and let
    // the call through.
    listTabs(() => {
      throw new Error('坏')
    })
    await expect(ask('skill_manager', { action: 'install' })).rejects.toThrow('坏')
  })
})

describe('after a call', () => {
  const finish = (name: string, args: object, result: ToolResult) => {
    const hook = createAfterToolCall({ sessionId: TAB, workspaceDir: home.folder })
    return hook({ ...createContext(name, args), result, isError: false })
  }

  test('the files that it wrote are listed among the recent ones', async () => {
    mkdirSync(path.join(home.folder, 'out'))
    const files = ['a.txt', 'b.txt', 'c.txt', 'out/d.png'].map((name) => path.join(home.folder, name))
    for (const file of files) writeFileSync(file, '')
    const [a, b, c, d] = files

    // Files are recorded before the result's error flag is looked at, so `a.txt` appears in the
    // list below despite the failure.
    const failed = await finish('write', { path: 'a.txt' }, { content: [], isError: true })
    expect(failed).toEqual({ isError: true })
    // The status decides the action: `added` becomes `write`, and `deleted` becomes `edit`. The
    // file outside the boundary leaves no entry.
    const fileChanges = [
      { filePath: b, status: 'added' },
      { filePath: c, status: 'deleted' },
      { filePath: OUTSIDE_FILE, status: 'added' },
    ]
    expect(await finish('bash', { command: '' }, { content: [], details: { fileChanges } })).toBeUndefined()
    await finish('image_generation', {}, { content: [], details: { path: d } })
    await finish('edit', { path: OUTSIDE_FILE }, { content: [] })

    const recent = SystemConfigStore.getInstance().getRecentFiles(TAB)
    // Compared as maps, because the order of the entries doesn't matter here.
    expect(new Map(recent.map(({ filePath, action }) => [filePath, action]))).toEqual(
      new Map([
        [a, 'write'],
        [b, 'write'],
        [c, 'edit'],
        [d, 'write'],
      ]),
    )
  })

  test('customers see only the skills of their tab', async () => {
    const list = () => {
      const details = { skills: [{ name: 'a' }, { name: 'b' }], count: 2, success: true }
      return finish('skill_manager', { action: 'list' }, { content: [], details })
    }
    // For a tab that doesn't serve customers the result stays as it was, so the hook answers
    // nothing.
    expect(await list()).toBeUndefined()
    setTab("connector_id = 'smart-kf'")
    // Without a whitelist a customer sees no skill at all, rather than all of them.
    expect(await list()).toMatchObject({
      details: { skills: [], count: 0, message: '当前没有可用的 Skill（未设置白名单或白名单为空）' },
    })
    setTab(`skill_whitelist = '["b"]'`)
    // The comment and the `export` disappear and the value is masked, while an empty value stays
    // recognisable as empty.
    const env = { name: 'b', env: '# Of the service\nexport TOKEN="secret"\nEMPTY=\n' }
    const answer = await finish('skill_manager', { action: 'get-env' }, { content: [], details: env })
    expect(answer?.details).toEqual({ name: 'b', env: 'TOKEN=***\nEMPTY=' })
    const details = { skills: [{ name: 'b' }], count: 1, success: true, message: '共有 1 个可用的 Skill' }
    // The text content repeats the filtered details as JSON, so the removed skill doesn't show up
    // there either.
    expect(await list()).toEqual({
      content: [{ type: 'text', text: JSON.stringify(details, null, 2) }],
      details,
    })
  })
})
