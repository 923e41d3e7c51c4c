/*
 * Draws one page's row in the settings list: icon, title, shortcut, a badge for what is pending
 * and a dot for news. It keeps no state; the parent tells it which row is current and what a click
 * does.
 */
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { useShortcutLabel } from '#renderer/shortcuts/use-shortcuts.ts'
import { translate } from '#renderer/text/translate.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { SettingsPage } from './settings-pages.tsx'

interface SettingsNavItemProps {
  page: SettingsPage
  isCurrent: boolean
  /** What waits for the user there. */
  pendingCount: number
  hasNews: boolean
  onSelect: () => void
}

export function SettingsNavItem({ page, isCurrent, pendingCount, hasNews, onSelect }: SettingsNavItemProps) {
  const isChinese = useLanguage() === 'zh'
  const title = translate(page.title)
  // Hooks must run on every render, so a page without a command asks with an empty id instead of
  // skipping the call.
  const shortcut = useShortcutLabel(page.command?.id ?? '', { payload: page.command?.payload })
  // Keeps the exact number, since the badge stops at 99+: with 120 pending the badge reads "99+"
  // and its tooltip "120 pending items".
  const pending = isChinese
    ? `${pendingCount} 条待处理消息`
    : `${pendingCount} pending item${pendingCount === 1 ? '' : 's'}`
  return (
    <button
      type="button"
      className="row"
      aria-current={isCurrent ? 'page' : undefined}
      aria-label={pendingCount > 0 ? `${title} (${pendingCount})` : undefined}
      aria-keyshortcuts={shortcut?.ariaKeyShortcuts}
      onClick={onSelect}
    >
      <Icon icon={page.icon} />
      <Tooltip content={title} onlyWhenOverflow>
        <span className="grow truncate">{title}</span>
      </Tooltip>
      {shortcut && <kbd>{shortcut.label}</kbd>}
      {pendingCount > 0 && (
        <Tooltip content={pending}>
          <span className="badge count alert">{pendingCount > 99 ? '99+' : pendingCount}</span>
        </Tooltip>
      )}
      {hasNews && <i className="dot" />}
    </button>
  )
}
