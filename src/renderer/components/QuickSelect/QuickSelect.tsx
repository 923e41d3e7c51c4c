/*
 * A button that shows the current option and opens a list of all options. The list is rendered
 * into document.body, so it is placed by hand from the button's position, and again when the
 * window is resized or something scrolls. Opening moves the focus into the list; choosing, Tab and
 * a dismissal by the shortcut layer bring it back to the button. The chosen value belongs to the
 * caller, who gets it through onChange and passes it back as value.
 */
import { Check, ChevronDown } from 'lucide-react'
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { moveFocus } from '#renderer/components/ui/move-focus.ts'
import { useOutsidePress } from '#renderer/components/ui/use-outside-press.ts'
import { useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import './quick-select.css'

export interface QuickSelectOption {
  /** Unique within the list. */
  value: string
  label: string
  icon?: ReactNode
  description?: string
}

interface QuickSelectProps {
  /** For the label of a field. */
  id?: string
  value: string | undefined
  options: readonly QuickSelectOption[]
  /** Also called when the current option is chosen again. */
  onChange: (value: string) => void
  disabled?: boolean
  ariaLabel?: string
  /** Shows under the pointer while the list is closed. */
  tooltip?: string
  /** `boxed` makes it a control of a form. */
  className?: string
  /** Shown when there are no options. */
  emptyLabel?: string
  showSelectedIcon?: boolean
  /** In pixels. */
  menuMinWidth?: number
}

/**
 * Least distance in pixels between the list and the sides of the window.
 */
const EDGE = 8
/**
 * Distance in pixels between the list and its trigger.
 */
const GAP = 6

/** Picks one of many. */
export function QuickSelect({
  id,
  value,
  options,
  onChange,
  disabled = false,
  ariaLabel,
  tooltip = '',
  className = '',
  emptyLabel = '未配置',
  showSelectedIcon = false,
  menuMinWidth = 220,
}: QuickSelectProps) {
  const [isOpen, setIsOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const layerId = useId()
  // Undefined when no option has the value. The trigger then has an empty label, or emptyLabel if
  // there are no options at all.
  const current = options.find((option) => option.value === value)

  // Gives the focus back to the trigger, as the focused option is about to vanish. A press outside
  // skips this and only clears isOpen, so that the focus can go to what was pressed.
  const close = () => {
    setIsOpen(false)
    trigger.current?.focus()
  }
  useShortcutLayer(isOpen, {
    id: `quick-select-${layerId}`,
    type: 'transient',
    scope: 'app',
    blocksLowerScopes: false,
    dismiss: close,
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: more options need more room.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the list isn't seen before it has its
    // place.
    if (!isOpen) return
    const place = () => {
      // There is no list element while options is empty, even if isOpen is set. The effect runs
      // again once their number changes.
      if (trigger.current && list.current) placeList(list.current, trigger.current, menuMinWidth)
    }
    place()
    const end = new AbortController()
    // Scroll events of inner elements don't bubble, so the window hears of them only in the
    // capture phase. One abort of the signal removes both listeners. Inside this effect the name
    // hides the options of the component.
    const options = { capture: true, signal: end.signal }
    window.addEventListener('resize', place, options)
    window.addEventListener('scroll', place, options)
    return () => end.abort()
  }, [isOpen, menuMinWidth, options.length])

  useEffect(() => {
    if (!isOpen) return
    // The chosen option gets the focus, or else the first one. This depends on isOpen alone, so
    // options that change while the list is open don't move the focus.
    const selected = list.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    ;(selected ?? list.current?.querySelector('button'))?.focus()
  }, [isOpen])
  // The list isn't inside the trigger in the page, so both are tested. If a press on the trigger
  // counted as outside, it would close the list and the click that follows would open it again.
  useOutsidePress(
    isOpen,
    (target) => [trigger, list].some(({ current }) => current?.contains(target)),
    () => setIsOpen(false),
  )

  return (
    <>
      <Tooltip content={isOpen ? '' : tooltip}>
        <button
          ref={trigger}
          id={id}
          type="button"
          className={`select ${className}`}
          disabled={disabled || options.length === 0}
          aria-label={ariaLabel}
          aria-haspopup="listbox"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {showSelectedIcon && current?.icon}
          <span className="truncate">{current?.label ?? (options.length === 0 ? emptyLabel : '')}</span>
          <Icon icon={ChevronDown} />
        </button>
      </Tooltip>
      {isOpen &&
        options.length > 0 &&
        createPortal(
          <div
            ref={list}
            role="listbox"
            tabIndex={-1}
            aria-label={ariaLabel}
            className="menu quick-select-list"
            onKeyDown={(event) => {
              moveFocus(event)
              if (event.key !== 'Tab') return
              // The list lies at the end of the page: what follows it isn't what follows the control.
              event.preventDefault()
              close()
            }}
          >
            {options.map((option) => (
              <button
                type="button"
                role="option"
                key={option.value}
                className="row"
                aria-selected={option.value === value}
                onClick={() => {
                  // Closing comes first, so the focus is already back on the trigger when onChange
                  // runs, and a focus that onChange sets elsewhere stays there.
                  close()
                  onChange(option.value)
                }}
              >
                {option.icon}
                <span className="grow">
                  <span className="truncate">{option.label}</span>
                  {option.description && <span className="meta">{option.description}</span>}
                </span>
                {option.value === value && <Icon icon={Check} small />}
              </button>
            ))}
          </div>,
          document.body,
        )}
    </>
  )
}

/** Below the trigger when there is room, else above it. */
function placeList(list: HTMLElement, trigger: HTMLElement, minWidth: number): void {
  // Measured against the window, not the page, so the values go stale with each scroll and must be
  // read anew.
  const anchor = trigger.getBoundingClientRect()
  const width = Math.max(anchor.width, minWidth)
  // With a window 800 high and a trigger that ends at 500, a list of 292 still fits, as 500 + 8 +
  // 292 = 800. One of 293 goes above.
  const isBelow = anchor.bottom + EDGE + list.offsetHeight <= innerHeight
  list.style.width = `${width}px`
  // In a window 1000 wide, a list of 220 starts at 772 at most, so a trigger at 900 gets its list
  // moved left. The outer Math.max wins in a window that is too narrow, which keeps the left side
  // in sight.
  list.style.left = `${Math.max(Math.min(anchor.left, innerWidth - width - EDGE), EDGE)}px`
  // The side not in use is reset to 'auto', or a list that changes sides would keep the old offset
  // as well. Above the trigger, the list hangs from its bottom and grows upwards.
  list.style.top = isBelow ? `${anchor.bottom + GAP}px` : 'auto'
  list.style.bottom = isBelow ? 'auto' : `${innerHeight - anchor.top + GAP}px`
}
