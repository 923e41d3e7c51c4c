import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { parseScheduleText } from '#main/scheduled-tasks/schedule-text.ts'
import { executeDirectTool } from '#main/tools/direct-tool.ts'
import { TOOL_LIST } from '#main/tools/registry/tool-list.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'

const home = provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/** A heading that names the tool in parentheses, then a list of arguments. */
const EXAMPLES = /^\*\*.*（`(\w+)`）.*\*\*\n\n```json\n([\s\S]*?)\n```$/gm

interface Example {
  toolName: string
  args: Record<string, unknown>
}

function readExamples(): Example[] {
  const prompt = readFileSync(new URL('templates/AGENT.md', import.meta.url), 'utf8')
  const blocks = [...prompt.matchAll(EXAMPLES)]
  expect(blocks).toHaveLength(prompt.split('```json').length - 1)
  return blocks.flatMap(([, toolName = '', list = '']) =>
    (JSON.parse(list) as Example['args'][]).map((args) => ({ toolName, args })),
  )
}

async function findFault(tool: AgentTool, args: Record<string, unknown>): Promise<string | undefined> {
  const { properties = {} } = tool.parameters as { properties?: object }
  const unknown = Object.keys(args).find((name) => !(name in properties))
  if (unknown) return `${tool.name} has no ${unknown}`
  const check = { ...tool, execute: async () => ({ content: [] }) }
  return executeDirectTool([check], tool.name, args).then(() => undefined, getErrorMessage)
}

test('the calls that the core prompt shows are calls that the tools take', async () => {
  const options = {
    workspaceDir: home.folder,
    sessionId: 'tab-1',
    configStore: SystemConfigStore.getInstance(),
  }
  const tools = (await Promise.all(TOOL_LIST.map(({ plugin }) => plugin.create(options)))).flat()
  const examples = readExamples()

  // A misspelt name would never be compared.
  const names: string[] = [...Object.values(TOOL_NAMES), 'read', 'write', 'edit', 'bash', 'text_search']
  expect(examples.filter(({ toolName }) => !names.includes(toolName))).toEqual([])
  const faults = examples.map(({ toolName, args }) => {
    const tool = tools.find(({ name }) => name === toolName)
    return tool && findFault(tool, args)
  })
  expect((await Promise.all(faults)).filter(Boolean)).toEqual([])

  // The tool's schema takes any text for a schedule.
  const schedules = examples.flatMap(({ args }) => args.scheduleText ?? [])
  expect(schedules).not.toEqual([])
  for (const text of schedules) parseScheduleText(String(text))
})
