/*
 * Shows a run of tool calls either folded to its latest step or as a full list of ToolStepRow. The
 * ids set the order and the lookup gives the steps; until one is found, a placeholder stands in.
 * Pressing the head switches the form, and pressing the folded step also opens that step's details
 * in the list. The comparison given to memo looks only at the steps that the ids name, so changes
 * to other steps in the lookup don't draw the card again.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { memo, useState } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import { ToolStepRow } from './ToolStepRow.tsx'
import { ToolStepSummary } from './ToolStepSummary.tsx'
import { hasStepDetails, isSameToolStep } from './tool-step.ts'
import './inline-tool-card.css'

const TEXTS = {
  zh: {
    title: '工具执行',
    running: '工具执行中',
    collapse: '折叠',
    expand: '展开全部',
    expandStep: '展开全部并查看此条详情',
  },
  en: {
    title: 'Tool calls',
    running: 'Tools running',
    collapse: 'Collapse',
    expand: 'Expand all',
    expandStep: 'Expand all and open this step',
  },
}

interface InlineToolGroupCardProps {
  stepIds: string[]
  stepLookup: Map<string, ExecutionStep>
}

/** The tool calls between two pieces of an answer's text: the latest one, or all of them. */
export const InlineToolGroupCard = memo(
  function InlineToolGroupCard({ stepIds, stepLookup }: InlineToolGroupCardProps) {
    // Ids without a step in the lookup are dropped, so the count, the numbers of the rows and the
    // latest step refer to found steps only.
    const steps = stepIds.map((id) => stepLookup.get(id)).filter((step) => step !== undefined)
    const latest = steps.at(-1)
    const [isExpanded, setIsExpanded] = useState(false)
    const [focusedId, setFocusedId] = useState<string>()
    /** The latest step when the card last changed its form; later ones slide in. */
    const [knownId, setKnownId] = useState(latest?.id)

    const texts = TEXTS[useLanguage()]
    // The hooks all stand above this return, because React needs the same ones in the same order
    // at each render, with or without a step.
    if (!latest) {
      return (
        <div className="work inline-tool-group collapsed waiting" aria-hidden="true">
          <div className="head">{texts.title}</div>
          <div className="step" />
        </div>
      )
    }

    // The head passes no id, so no row starts open. The folded step passes its own, and the row
    // mounted for it gets defaultOpen.
    const toggle = (stepId?: string) => {
      setFocusedId(stepId)
      // Without this, a step that came in while the list was open would slide in when the list
      // folds. With 'a' known and 'b' the latest, the folded row animates until a toggle makes 'b'
      // the known one.
      setKnownId(latest.id)
      setIsExpanded(!isExpanded)
    }
    // One running step is enough to show the spinner in place of the count, even when the latest
    // step has ended.
    const isRunning = steps.some((step) => step.status === 'running')
    // An expanded card can be folded again whatever its steps hold. A folded one needs a second
    // step or some details to be worth expanding.
    const isExpandable = isExpanded || steps.length > 1 || hasStepDetails(latest)
    return (
      <div className={`work inline-tool-group ${isExpanded ? 'expanded' : 'collapsed'}`}>
        <Tooltip content={isExpanded ? texts.collapse : texts.expand}>
          <button
            type="button"
            className="head"
            disabled={!isExpandable}
            aria-expanded={isExpandable ? isExpanded : undefined}
            onClick={() => toggle()}
          >
            {texts.title}
            {isRunning ? (
              <span className="is-running" role="img" aria-label={texts.running}>
                <i className="spinner" />
              </span>
            ) : (
              <span className="badge">{steps.length}</span>
            )}
            {isExpandable && <Icon icon={isExpanded ? ChevronDown : ChevronRight} />}
          </button>
        </Tooltip>
        {isExpanded ? (
          steps.map((step, index) => (
            <ToolStepRow key={step.id} step={step} index={index} defaultOpen={step.id === focusedId} />
          ))
        ) : (
          <Tooltip key={latest.id} content={texts.expandStep}>
            <button
              type="button"
              className={`step status-${latest.status} ${latest.id === knownId ? '' : 'is-animating'}`}
              onClick={() => toggle(latest.id)}
            >
              <ToolStepSummary step={latest} />
            </button>
          </Tooltip>
        )}
      </div>
    )
  },
  (before, after) =>
    before.stepIds.length === after.stepIds.length &&
    after.stepIds.every(
      (id, index) =>
        id === before.stepIds[index] && isSameToolStep(before.stepLookup.get(id), after.stepLookup.get(id)),
    ),
)
