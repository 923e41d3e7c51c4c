import type { ReactElement } from 'react'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'

const HINTS = {
  open: { zh: '点击打开，右键更多操作', en: 'Click to open, right-click for more actions' },
  preview: { zh: '点击预览，右键更多操作', en: 'Click to preview, right-click for more actions' },
  enlarge: { zh: '点击查看大图，右键更多操作', en: 'Click to enlarge, right-click for more actions' },
}

interface AgentOutputContextTooltipProps {
  action: keyof typeof HINTS
  filePath: string
  children: ReactElement
}

/** Tells what can be done with a file that an agent names, and where the file lies. */
export function AgentOutputContextTooltip({ action, filePath, children }: AgentOutputContextTooltipProps) {
  return (
    <Tooltip content={`${HINTS[action][useLanguage()]}\n${filePath}`} contextMenuKey={filePath}>
      {children}
    </Tooltip>
  )
}
