import type { ToolResult } from '#main/agent-loop/contract.ts'

/** What customers get to see of a skill request: the skills that their tab may use, and no key. */
export function filterSkillResult(
  action: unknown,
  { details }: Pick<ToolResult, 'details'>,
  skillWhitelist: readonly string[],
): Partial<ToolResult> | undefined {
  if (action === 'list' && Array.isArray(details?.skills)) {
    const skills = details.skills.filter(({ name }) => skillWhitelist.includes(name))
    const count = skills.length
    const message =
      count === 0 ? '当前没有可用的 Skill（未设置白名单或白名单为空）' : `共有 ${count} 个可用的 Skill`
    return describe({ ...details, skills, count, message })
  }
  if (action === 'get-env' && typeof details?.env === 'string') {
    return describe({ ...details, env: hideValues(details.env) })
  }
  return undefined
}

/** A script of the skill gets the values when it runs; the agent only needs to know what is set. */
function hideValues(env: string): string {
  const names = env.matchAll(/^[ \t]*(?:export[ \t]+)?([a-z_]\w*)=(.*)$/gim)
  return [...names].map(([, name, value]) => `${name}=${value?.trim() && '***'}`).join('\n')
}

function describe(details: Record<string, unknown>): Partial<ToolResult> {
  return { content: [{ type: 'text', text: JSON.stringify(details, null, 2) }], details }
}
