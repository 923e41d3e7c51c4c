/*
 * Switches a tab's agent between the authorized folders and the whole file system. The current
 * state and the change itself come from useFullAccess; this component adds the question, the
 * toasts and the look. A pick is first compared with the current state, then confirmed if it
 * widens access, then sent to the host, whose answer decides which toast appears.
 */
import { ShieldAlert } from 'lucide-react'
import { memo } from 'react'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { SecurityBoundaryGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { QuickSelect } from '#renderer/components/QuickSelect/QuickSelect.tsx'
import type { Language } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { useFullAccess } from './use-full-access.ts'

/**
 * The entries boundary and fullAccess are spread into the options of the list, which use their
 * label and description. Their tip serves as the tooltip, and chosen is the toast after a
 * successful switch.
 */
const TEXTS = {
  zh: {
    select: '选择文件访问模式',
    boundary: {
      label: '安全边界',
      description: '仅访问已授权目录',
      tip: '安全边界：仅访问允许的目录',
      chosen: '已恢复安全边界',
    },
    fullAccess: {
      label: '完全授权',
      description: '跳过安全边界检查，可访问系统所有目录',
      tip: '完全授权：跳过安全边界检查',
      chosen: '已开启完全授权',
    },
    failed: '权限切换失败，请重试',
    confirm: {
      title: '开启完全授权',
      message:
        '开启后，当前 Agent 可访问系统中的任意目录。敏感系统配置文件和危险命令拦截仍然保留。确定继续吗？',
      confirmLabel: '开启完全授权',
      danger: true,
    },
  },
  en: {
    select: 'Select file access mode',
    boundary: {
      label: 'Security boundary',
      description: 'Only access authorized directories',
      tip: 'Security boundary: only allowed directories',
      chosen: 'Security boundary restored',
    },
    fullAccess: {
      label: 'Full access',
      description: 'Skip security boundary checks and access all system directories',
      tip: 'Full access: security boundary checks are skipped',
      chosen: 'Full access enabled',
    },
    failed: 'Failed to switch access mode',
    confirm: {
      title: 'Enable Full Access',
      message:
        'The current Agent will be able to access any directory. Sensitive system configuration files and dangerous commands remain blocked. Continue?',
      confirmLabel: 'Enable Full Access',
      danger: true,
    },
  },
}

interface SecurityBoundaryToggleProps {
  language: Language
  tabId: string
  disabled: boolean
}

/** Whether the agent on screen may leave the folders that it was given. */
export const SecurityBoundaryToggle = memo(function SecurityBoundaryToggle({
  language,
  tabId,
  disabled,
}: SecurityBoundaryToggleProps) {
  const texts = TEXTS[language]
  const { isOffered, fullAccess, changeFullAccess } = useFullAccess(tabId)
  const confirm = useConfirm()
  // Must stay below the hooks, since React needs the same hooks to run at each render, and
  // isOffered can change after the first one.
  if (!isOffered) return null

  const choose = async (value: string) => {
    const next = value === 'full-access'
    // Picking the state that holds already does nothing. Only the way to full access asks; the way
    // back to the boundary is sent at once. A cancelled question ends here, before the host is
    // called.
    if (next === fullAccess || (next && !(await confirm(texts.confirm)))) return
    // Refusals and failed calls both come back as false, so one branch covers them.
    if (await changeFullAccess(next)) {
      showToast('success', (next ? texts.fullAccess : texts.boundary).chosen)
    } else showToast('error', texts.failed)
  }
  // While the state is unknown, the list shows the boundary but is disabled, so nothing can be
  // chosen on the strength of a guess.
  return (
    <QuickSelect
      value={fullAccess ? 'full-access' : 'boundary'}
      options={[
        { value: 'boundary', ...texts.boundary, icon: <Icon icon={SecurityBoundaryGlyph} small /> },
        { value: 'full-access', ...texts.fullAccess, icon: <Icon icon={ShieldAlert} small /> },
      ]}
      onChange={choose}
      disabled={disabled || fullAccess === undefined}
      ariaLabel={texts.select}
      tooltip={(fullAccess ? texts.fullAccess : texts.boundary).tip}
      className={fullAccess ? 'access full-access' : 'access'}
      showSelectedIcon
      menuMinWidth={360}
    />
  )
})
