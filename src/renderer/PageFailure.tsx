/*
 * Shows a failure notice with a button that reloads the page. It reads the language directly and
 * uses no store, context or effect, so it needs little of the page that has just failed.
 */
import { Empty } from './components/ui/Empty.tsx'
import { getLanguage } from './text/language.ts'

const TEXTS = {
  zh: { title: '页面出错了', detail: '您的对话和未发送的文字都已保存。', reload: '重新加载' },
  en: {
    title: 'The page has failed',
    detail: 'Your conversations and unsent texts are saved.',
    reload: 'Reload',
  },
}

/** The last resort when the page as a whole can't be drawn. */
export function PageFailure() {
  const texts = TEXTS[getLanguage()]
  return (
    <Empty title={texts.title}>
      <span>{texts.detail}</span>
      <button type="button" className="btn" onClick={() => location.reload()}>
        {texts.reload}
      </button>
    </Empty>
  )
}
