/*
 * Draws one tool call of an expanded group as a button with a numbered summary, and its details
 * below while the row is open. Each row holds its own open state, so several can be open at once.
 * Its memo comparison leaves the row alone while its place, its default and its step stay the
 * same.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { memo, useState } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import { ToolDetailValue } from './ToolDetailValue.tsx'
import { ToolStepSummary } from './ToolStepSummary.tsx'
import { hasStepDetails, isSameToolStep } from './tool-step.ts'

const TEXTS = {
  zh: { params: '参数', error: '错误', result: '结果' },
  en: { params: 'Params', error: 'Error', result: 'Result' },
}

interface ToolStepRowProps {
  step: ExecutionStep
  /** Its place in the group, from 0. */
  index: number
  defaultOpen?: boolean
}

export const ToolStepRow = memo(
  function ToolStepRow({ step, index, defaultOpen = false }: ToolStepRowProps) {
    // defaultOpen counts at mount only, since useState ignores later values. A row must be mounted
    // anew to start open.
    const [isOpen, setIsOpen] = useState(defaultOpen)
    // Details can arrive while the row is mounted. The button then becomes usable, and a row that
    // began open without details shows them without another press.
    const hasDetails = hasStepDetails(step)
    return (
      <>
        <button
          type="button"
          className={`step status-${step.status}`}
          disabled={!hasDetails}
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the row that was pressed, and comes into sight.
          autoFocus={defaultOpen}
          aria-expanded={hasDetails ? isOpen : undefined}
          onClick={() => setIsOpen(!isOpen)}
        >
          <ToolStepSummary step={step} order={index + 1} />
          {hasDetails && <Icon icon={isOpen ? ChevronDown : ChevronRight} />}
        </button>
        {isOpen && hasDetails && <ToolStepDetails step={step} />}
      </>
    )
  },
  (before, after) =>
    before.index === after.index &&
    before.defaultOpen === after.defaultOpen &&
    isSameToolStep(before.step, after.step),
)

/**
 * An error hides the result even when both are set. An empty params object still gets a section
 * and reads {}, while missing params get none.
 */
function ToolStepDetails({ step: { params, error, result } }: { step: ExecutionStep }) {
  const lang = useLanguage()
  const texts = TEXTS[lang]
  return (
    <div className="detail">
      {params && (
        <section>
          <h3>{texts.params}</h3>
          <ToolDetailValue value={params} lang={lang} />
        </section>
      )}
      {error ? (
        <section className="error">
          <h3>{texts.error}</h3>
          <ToolDetailValue value={error} lang={lang} />
        </section>
      ) : (
        result && (
          <section>
            <h3>{texts.result}</h3>
            <ToolDetailValue value={result} lang={lang} />
          </section>
        )
      )}
    </div>
  )
}
