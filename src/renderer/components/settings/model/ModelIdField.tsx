/*
 * A text input for a model id, with a list of suggestions for the chosen provider. The text
 * belongs to the parent through value and onChange; local state covers only whether the list is
 * open and which option the arrow keys have reached. Mouse presses on the buttons are kept from
 * taking the focus, because its loss closes the list, and assistive technology learns of the
 * reached option through aria-activedescendant. A provider without suggestions, such as custom,
 * gets a plain input.
 */
import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { PROVIDER_PRESETS } from '#shared/config/provider-presets.ts'
import { MODEL_ID_OPTIONS, type ModelProviderType } from './model-profile.ts'

const TEXTS = { zh: '推荐的模型', en: 'Suggested models' }

interface ModelIdFieldProps {
  providerType: ModelProviderType
  value: string
  onChange: (modelId: string) => void
  /** From the field around it. */
  id?: string
  'aria-invalid'?: boolean
  'aria-describedby'?: string
}

/** Takes any id; the known ones of the provider can be picked. The focus stays in the text. */
export function ModelIdField({ providerType, value, onChange, ...attributes }: ModelIdFieldProps) {
  const label = TEXTS[useLanguage()]
  // Also the prefix of the option ids and of the shortcut layer's id, so several fields on one
  // page don't collide.
  const listId = useId()
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  /** What the arrow keys have reached. */
  const [reached, setReached] = useState<string>()
  const options = MODEL_ID_OPTIONS[providerType]
  const hasOptions = options.length > 0
  // Focus sets isOpen even for a provider without options, so what is drawn and announced goes by
  // this combined flag.
  const isListShown = isOpen && hasOptions

  // Forgetting the reached option matters as much as closing: otherwise Enter could pick it later
  // with no list in sight.
  const close = () => {
    setIsOpen(false)
    setReached(undefined)
  }
  const pick = (modelId: string) => {
    onChange(modelId)
    close()
  }
  useShortcutLayer(isListShown, {
    id: `model-ids-${listId}`,
    type: 'transient',
    scope: 'modal',
    blocksLowerScopes: false,
    dismiss: close,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the keys reach is scrolled to.
  useEffect(() => {
    // Runs on mount and after closing as well, when there is no list, hence the optional chaining.
    list.current?.querySelector('.reached')?.scrollIntoView({ block: 'nearest' })
  }, [reached])

  const handleKey = (event: KeyboardEvent) => {
    // While an input method is composing, arrows and Enter belong to its candidate window.
    if (!hasOptions || event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      // Starts from the typed id when no option is reached yet; an id that isn't among the options
      // gives -1.
      const index = options.indexOf(reached ?? value)
      setIsOpen(true)
      // Wraps at both ends. With two options, down from index 1 gives 2 % 2 = 0, the first; up
      // from 0 gives -1, which at() reads as the last. From an unknown id, down gives 0, but up
      // would give -2 and miss the last option, so the step of -1 is used by itself.
      setReached(options.at((index < 0 && step < 0 ? step : index + step) % options.length))
    } else if (event.key === 'Enter' && reached) pick(reached)
    else return
    // Reached only by handled keys: the caret stays put on arrows, and Enter doesn't submit a form
    // around the field. Enter with no reached option keeps its normal effect.
    event.preventDefault()
  }
  return (
    <span className="input model-id">
      <input
        {...attributes}
        ref={input}
        spellCheck={false}
        placeholder={PROVIDER_PRESETS[providerType].defaultModelId || 'model-id'}
        value={value}
        onChange={({ target }) => {
          // Typing drops the reached option, or Enter would replace the new text with it.
          setReached(undefined)
          onChange(target.value)
        }}
        {...(hasOptions && {
          role: 'combobox',
          'aria-expanded': isListShown,
          'aria-controls': listId,
          'aria-activedescendant': reached && `${listId}-${reached}`,
        })}
        onFocus={() => setIsOpen(true)}
        onBlur={close}
        onKeyDown={handleKey}
      />
      {hasOptions && (
        <button
          type="button"
          className="icon-btn sm"
          tabIndex={-1}
          aria-label={label}
          aria-expanded={isListShown}
          // The field keeps the focus, or its loss would close the list first.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            // Focusing opens the list through onFocus, so the toggle has to come after it. It uses
            // the value from the render before the click, and the later update wins: a shown list
            // closes, a hidden one opens.
            input.current?.focus()
            setIsOpen(!isListShown)
          }}
        >
          <Icon icon={ChevronDown} small />
        </button>
      )}
      {isListShown && (
        <div ref={list} role="listbox" id={listId} aria-label={label} className="menu">
          {options.map((modelId) => (
            <button
              type="button"
              role="option"
              key={modelId}
              id={`${listId}-${modelId}`}
              className={modelId === reached ? 'row reached' : 'row'}
              tabIndex={-1}
              aria-selected={modelId === value}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => pick(modelId)}
            >
              {modelId}
            </button>
          ))}
        </div>
      )}
    </span>
  )
}
