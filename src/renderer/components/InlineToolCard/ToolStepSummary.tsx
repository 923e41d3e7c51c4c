/*
 * Puts a step's status, number, label and summary side by side. It returns a fragment, so the
 * caller provides the button around them.
 */
import { useLanguage } from '#renderer/text/use-language.ts'
import { resolveToolLabel } from '#shared/constants/tool-labels.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import { ToolStatusIcon } from './ToolStatusIcon.tsx'
import { summarizeToolParams } from './tool-step.ts'

interface ToolStepSummaryProps {
  step: ExecutionStep
  /**
   * Counted from 1. The folded card passes none, and its row has no number.
   */
  order?: number
}

/** A tool call on one line. */
export function ToolStepSummary({ step, order }: ToolStepSummaryProps) {
  const summary = summarizeToolParams(step)
  return (
    <>
      <ToolStatusIcon status={step.status} />
      {order !== undefined && <span className="order">{order}.</span>}
      <span>{resolveToolLabel(step.toolName, step.toolLabel, useLanguage())}</span>
      {summary && <span className="summary">{summary}</span>}
    </>
  )
}
