/*
 * Draws a side drawer with the heading and close button of a panel, and a notice in place of its
 * content.
 */
import { CloseButton } from '#renderer/components/ui/CloseButton.tsx'
import { Empty } from '#renderer/components/ui/Empty.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { RightPanel } from './use-right-panel-state.ts'

/**
 * The keys besides `missing` are the `RightPanel` names, because `texts[panel]` looks the heading
 * up by them; a new name needs a text in both languages.
 */
const TEXTS = {
  zh: { files: '项目目录', knowledge: '知识库', missing: '此面板正在建设中' },
  en: { files: 'Project Directory', knowledge: 'Knowledge Base', missing: 'This panel is being built' },
}

/** Stands for the project directory and the knowledge base, which are being built. */
export function PanelStandIn({ panel, onClose }: { panel: RightPanel; onClose: () => void }) {
  const texts = TEXTS[useLanguage()]
  return (
    <aside className="drawer" aria-label={texts[panel]}>
      <header>
        <h2 className="grow">{texts[panel]}</h2>
        <CloseButton onClick={onClose} />
      </header>
      <Empty title={texts.missing} />
    </aside>
  )
}
