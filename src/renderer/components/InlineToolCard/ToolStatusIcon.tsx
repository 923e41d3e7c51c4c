/*
 * Draws a step's status as a spinner, a tick or a cross; any status but 'running' and 'success'
 * counts as an error.
 */
import type { ExecutionStepStatus } from '#types/execution-step.ts'
import './inline-tool-card.css'

export function ToolStatusIcon({ status }: { status: ExecutionStepStatus }) {
  const label = status === 'running' || status === 'success' ? status : 'error'
  return (
    <span className={`tool-status-icon ${label}`} role="img" aria-label={label}>
      {label === 'running' ? <i className="spinner" /> : label === 'success' ? '✓' : '✗'}
    </span>
  )
}
