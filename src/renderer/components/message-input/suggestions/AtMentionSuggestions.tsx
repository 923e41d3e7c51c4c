/*
 * Shows attachments and files in one `MentionMenu`, under a heading for each kind. The callback
 * given to the menu looks at the item's type: an attachment gets a plain icon and its token, a
 * file gets its folder, its extension and, for an image, a thumbnail read through the tab.
 * Filtering and order are settled before, in `useAtMention`.
 */
import { FileText } from 'lucide-react'
import { getFileExtension, getFileTypeIcon, isImagePath } from '#renderer/components/icons/file-type.ts'
import { ImageGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { Language } from '#renderer/text/language.ts'
import { AtMentionThumbnail } from './AtMentionThumbnail.tsx'
import { MentionMenu } from './MentionMenu.tsx'
import type { AtMentionItem } from './use-at-mention.ts'
import type { SuggestionList } from './use-suggestion-list.ts'

const TEXTS = {
  zh: {
    title: '引用文件或附件',
    hint: '↑↓ 选择 · Enter 引用 · Esc 关闭',
    loading: '加载最近文件…',
    empty: '暂无匹配的文件或附件',
    advice: '智能体编辑过的文件和当前已上传的附件会出现在这里',
    attachments: '附件',
    files: '文件',
  },
  en: {
    title: 'Reference file or attachment',
    hint: '↑↓ Navigate · Enter Insert · Esc Close',
    loading: 'Loading recent files...',
    empty: 'No matching files or attachments',
    advice: 'Agent-edited files and currently uploaded attachments appear here',
    attachments: 'Attachments',
    files: 'Files',
  },
}

interface AtMentionSuggestionsProps {
  language: Language
  tabId: string
  list: SuggestionList<AtMentionItem>
}

export function AtMentionSuggestions({ language, tabId, list }: AtMentionSuggestionsProps) {
  const texts = TEXTS[language]
  const describe = (item: AtMentionItem) => {
    if (item.type === 'attachment') {
      // No query is passed on, so nothing is marked in the name: the item may have been found by
      // its token alone.
      const { id, name, path, isImage } = item.attachment
      return {
        key: id,
        section: texts.attachments,
        icon: <Icon icon={isImage ? ImageGlyph : FileText} />,
        name,
        detail: item.token,
        tip: path,
      }
    }
    const { id, fileName, filePath } = item.file
    const extension = getFileExtension(fileName)
    // The folder is the path up to its last slash: `/src/a.ts` gives `/src`. For `a.ts` the search
    // answers -1, which `Math.max` raises to 0; the detail is then empty and `MentionMenu` leaves
    // its line out.
    return {
      key: id,
      section: texts.files,
      icon: isImagePath(fileName) ? (
        <AtMentionThumbnail path={filePath} tabId={tabId} />
      ) : (
        <Icon icon={getFileTypeIcon(extension)} />
      ),
      name: fileName,
      query: list.query,
      tag: extension,
      detail: filePath.slice(0, Math.max(filePath.lastIndexOf('/'), 0)),
      tip: filePath,
    }
  }
  return <MentionMenu list={list} texts={texts} sign="@" describe={describe} />
}
