import type { ConfirmWithChoice } from '#renderer/components/ConfirmDialog/confirm-request.ts'
import { getLanguage } from '#renderer/text/language.ts'

const TEXTS = {
  zh: {
    title: '有未保存的修改',
    message: '当前页面的修改还没有保存，离开后修改会丢失。',
    save: '保存修改',
    discard: '放弃保存',
    back: '返回',
  },
  en: {
    title: 'Unsaved Changes',
    message: 'Changes on this page have not been saved yet and will be lost if you leave.',
    save: 'Save',
    discard: 'Discard',
    back: 'Back',
  },
}

/** A form that is saved as a whole. */
export interface EditedPage {
  isDirty: () => boolean
  /** Answers false when it wasn't saved, and has told the user why. */
  save?: () => Promise<unknown>
}

/** Whoever takes pages away asks here first. */
export interface UnsavedChanges {
  /** Answers the function that removes what is registered under the id. */
  register: (id: string, page: EditedPage) => () => void
  hasUnsavedChanges: () => boolean
  /** Asks the user what to do with unsaved changes. Answers whether the pages may go. */
  confirmLeave: () => Promise<boolean>
}

export function createUnsavedChanges(ask: ConfirmWithChoice): UnsavedChanges {
  const pages = new Map<string, EditedPage>()
  let leaving: Promise<boolean> | undefined

  const findDirty = () => [...pages.values()].filter(isDirty)
  const leave = async () => {
    const dirty = findDirty()
    if (dirty.length === 0) return true
    const texts = TEXTS[getLanguage()]
    const choice = await ask({
      title: texts.title,
      message: texts.message,
      cancelLabel: texts.back,
      confirmLabel: texts.discard,
      saveLabel: dirty.every(({ save }) => save) ? texts.save : undefined,
    })
    return choice === 'save' ? saveAll(dirty) : choice === 'discard'
  }
  return {
    register(id, page) {
      pages.set(id, page)
      return () => void pages.delete(id)
    },
    hasUnsavedChanges: () => findDirty().length > 0,
    confirmLeave() {
      // The question is gone while its answer is still being saved: nobody is asked a second time.
      leaving ??= leave().finally(() => {
        leaving = undefined
      })
      return leaving
    },
  }
}

function isDirty(page: EditedPage): boolean {
  try {
    return page.isDirty()
  } catch (error) {
    console.warn('[UnsavedChanges] 脏状态检查失败:', error)
    return false
  }
}

async function saveAll(pages: EditedPage[]): Promise<boolean> {
  try {
    for (const { save } of pages) if ((await save?.()) === false) return false
    return true
  } catch (error) {
    console.error('[UnsavedChanges] 保存失败:', error)
    return false
  }
}
