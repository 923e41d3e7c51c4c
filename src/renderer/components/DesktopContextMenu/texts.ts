/**
 * Labels of an edit menu in Chinese and English, with the same keys under both languages.
 */
export const TEXTS = {
  zh: {
    menu: '编辑菜单',
    saveAs: '另存为...',
    copyImage: '复制图片',
    copy: '复制',
    cut: '剪切',
    paste: '粘贴',
    selectAll: '全选',
  },
  en: {
    menu: 'Edit menu',
    saveAs: 'Save As...',
    copyImage: 'Copy Image',
    copy: 'Copy',
    cut: 'Cut',
    paste: 'Paste',
    selectAll: 'Select All',
  },
}
