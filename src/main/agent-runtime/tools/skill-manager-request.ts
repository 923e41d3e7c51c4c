/*
 * Calls the skill manager tool directly and brings its result into one answer shape with a
 * `success` flag. A missing tool, a result marked as an error and a thrown error all become an
 * answer with `success: false`, so the caller needn't catch what the tool throws.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateExecutionId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AgentRuntime')

/** The skill manager tool's parameters. */
export type SkillManagerRequest = Record<string, unknown> & { action: string }

export type SkillManagerAnswer = Record<string, unknown> & { success: boolean }

/** Runs the tool outside any turn, for the window's skill manager. */
export async function runSkillManagerRequest(
  tools: readonly AgentTool[],
  request: SkillManagerRequest,
): Promise<SkillManagerAnswer> {
  const tool = tools.find(({ name }) => name === 'skill_manager')
  if (!tool) {
    logger.error('❌ Skill Manager Tool 未找到, 可用工具:', tools.map(({ name }) => name).join(', '))
    return { success: false, error: 'Skill Manager Tool 未找到' }
  }
  try {
    const { details, isError } = await tool.execute(generateExecutionId('skill-manager'), request)
    if (isError) return { success: false, error: details?.error || '未知错误' }
    // An array is wrapped under `skills`, because spreading it below would turn its indexes into
    // keys.
    if (request.action === 'list' && Array.isArray(details)) return { success: true, skills: details }
    if (request.action === 'info') return { success: true, skill: details }
    // Details are spread last, so a `success` among them replaces the true.
    return { success: true, ...details }
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}
