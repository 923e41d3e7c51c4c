/*
 * Holds the table of commands with their default keys, and the ways to look one up and name it.
 * `KeybindingStore` flattens the table into a list of bindings when its module loads, and a user's
 * changed keys are saved under the binding's id. Renaming a binding therefore cuts it off from
 * keys saved earlier. Two bindings may share a key if their conditions tell them apart:
 * `chat.find` and `file.find` both have `Mod+F`, but the first demands that the file preview lacks
 * the focus, and the second has its own scope and priority 20.
 */
import type { Language } from '#renderer/text/language.ts'
import { translateFor } from '#renderer/text/translate.ts'
import type { ShortcutBinding, ShortcutCommand } from './shortcut-command.ts'

/** A binding as most are: it works everywhere in the desktop, also while the user types. */
function binding(id: string, defaultKeys: string[], fields: Partial<ShortcutBinding> = {}): ShortcutBinding {
  // The given fields are spread last, so they replace the defaults: `chat.find` turns `desktop`
  // into `all` and `app` into `chat`, and stays configurable. A field passed as undefined replaces
  // its default too. Keys in `osKeyOverrides` aren't added to `defaultKeys` but stand in for the
  // whole list, which is why `agent.next` repeats `Ctrl+Tab` for each system.
  return {
    id,
    defaultKeys,
    availability: 'desktop',
    scope: 'app',
    configurable: true,
    allowInEditable: true,
    ...fields,
  }
}

/** Every action with a name of its own. Who carries one out registers a handler while it is shown. */
export const SHORTCUT_COMMANDS: readonly ShortcutCommand[] = [
  {
    id: 'app.commandPalette.open',
    title: '打开命令面板',
    category: 'app',
    discoverable: false,
    keybindings: [binding('app.commandPalette.open', ['Mod+K', 'Mod+Shift+P'])],
  },
  {
    id: 'app.shortcuts.open',
    title: '打开快捷键设置',
    category: 'settings',
    discoverable: true,
    keybindings: [
      binding('app.shortcuts.open', ['Mod+/'], {
        when: { none: [{ key: 'confirmDialogVisible', value: true }] },
      }),
    ],
  },
  {
    id: 'app.settings.open',
    title: '打开系统设置',
    category: 'settings',
    discoverable: true,
    keybindings: [
      binding('app.settings.open', ['Mod+,'], { payload: { tab: 'quickstart' } }),
      binding('app.settings.open.model', ['Mod+Alt+L'], { payload: { tab: 'model' } }),
      binding('app.settings.open.environment', ['Mod+Alt+E'], { payload: { tab: 'environment' } }),
      binding('app.settings.open.tools', ['Mod+Alt+T'], { payload: { tab: 'tools' } }),
    ],
  },
  {
    id: 'agent.create',
    title: '新建智能体',
    category: 'agent',
    discoverable: true,
    keybindings: [binding('agent.create', ['Mod+N'])],
  },
  {
    id: 'agent.next',
    title: '下一个智能体',
    category: 'navigation',
    discoverable: true,
    keybindings: [
      binding('agent.next', ['Ctrl+Tab'], {
        osKeyOverrides: {
          macos: ['Ctrl+Tab', 'Mod+Shift+]'],
          windows: ['Ctrl+Tab', 'Ctrl+PageDown'],
          linux: ['Ctrl+Tab', 'Ctrl+PageDown'],
        },
      }),
    ],
  },
  {
    id: 'agent.previous',
    title: '上一个智能体',
    category: 'navigation',
    discoverable: true,
    keybindings: [
      binding('agent.previous', ['Ctrl+Shift+Tab'], {
        osKeyOverrides: {
          macos: ['Ctrl+Shift+Tab', 'Mod+Shift+['],
          windows: ['Ctrl+Shift+Tab', 'Ctrl+PageUp'],
          linux: ['Ctrl+Shift+Tab', 'Ctrl+PageUp'],
        },
      }),
    ],
  },
  {
    id: 'agent.recent.open',
    title: '打开最近使用的智能体',
    category: 'navigation',
    discoverable: true,
    keybindings: [binding('agent.recent.open', ['Mod+Alt+U'])],
  },
  {
    id: 'agent.openSlot',
    title: '按位置打开智能体',
    category: 'navigation',
    discoverable: false,
    keybindings: [1, 2, 3, 4, 5, 6, 7, 8, 9].map((slot) =>
      binding(`agent.openSlot.${slot}`, [`Mod+Alt+${slot}`], { payload: { slot } }),
    ),
  },
  {
    id: 'agent.renameCurrent',
    title: '重命名当前智能体',
    category: 'agent',
    discoverable: true,
    keybindings: [binding('agent.renameCurrent', ['F2'], { allowInEditable: false })],
  },
  {
    id: 'agent.duplicateCurrent',
    title: '复制当前智能体',
    category: 'agent',
    discoverable: true,
    keybindings: [binding('agent.duplicateCurrent', ['Mod+Shift+D'], { allowInEditable: false })],
  },
  {
    id: 'agent.import',
    title: '导入智能体',
    category: 'agent',
    discoverable: true,
    keybindings: [binding('agent.import', [], { allowInEditable: false })],
  },
  {
    id: 'chat.find',
    title: '搜索对话',
    category: 'chat',
    discoverable: true,
    keybindings: [
      binding('chat.find', ['Mod+F'], {
        availability: 'all',
        scope: 'chat',
        when: { none: [{ key: 'filePreviewFocus', value: true }] },
      }),
    ],
  },
  {
    id: 'file.find',
    title: '在文件中搜索',
    category: 'file',
    discoverable: true,
    keybindings: [
      binding('file.find', ['Mod+F'], { availability: 'all', scope: 'filePreview', priority: 20 }),
    ],
  },
  // The editor has its own key for this one.
  { id: 'file.save', title: '保存当前文件', category: 'file', discoverable: false },
  {
    id: 'panel.files.toggle',
    title: '切换项目目录',
    category: 'panel',
    discoverable: true,
    keybindings: [binding('panel.files.toggle', ['Mod+Shift+E'])],
  },
  {
    id: 'panel.knowledge.toggle',
    title: '切换知识库',
    category: 'panel',
    discoverable: true,
    keybindings: [binding('panel.knowledge.toggle', ['Mod+Shift+B'])],
  },
  {
    id: 'chat.stop',
    title: '停止当前任务',
    category: 'chat',
    discoverable: true,
    keybindings: [
      binding('chat.stop', ['Escape'], {
        allowInEditable: false,
        when: { all: [{ key: 'isGenerating', value: true }] },
        consume: 'onExecute',
      }),
    ],
  },
  {
    id: 'skill.open',
    title: '打开技能管理',
    category: 'app',
    discoverable: true,
    keybindings: [binding('skill.open', ['Mod+Shift+K'])],
  },
  {
    id: 'mcp.open',
    title: '打开 MCP 配置',
    category: 'app',
    discoverable: true,
    keybindings: [binding('mcp.open', ['Mod+Shift+M'])],
  },
  {
    id: 'task.open',
    title: '打开定时任务',
    category: 'app',
    discoverable: true,
    keybindings: [binding('task.open', ['Mod+Shift+R'])],
  },
]

/**
 * Built once from the table, so it must stand below it. The keys are ids of commands, not of
 * bindings: `app.settings.open` is found, while `app.settings.open.model` and `agent.openSlot.3`
 * are not. Were two commands to share an id, the later one would win here, while the table would
 * still list both.
 */
export const COMMANDS_BY_ID: ReadonlyMap<string, ShortcutCommand> = new Map(
  SHORTCUT_COMMANDS.map((command) => [command.id, command]),
)

/**
 * For ids that must exist. A caller that can't be sure of an id should ask `COMMANDS_BY_ID`, which
 * gives undefined where this throws.
 */
export function getCommand(id: string): ShortcutCommand {
  const command = COMMANDS_BY_ID.get(id)
  // Names the id in the error, so that a misspelt one shows up at the call instead of as an
  // undefined command later on.
  if (!command) throw new Error(`Unknown command: ${id}`)
  return command
}

/**
 * The dictionary key comes from the command's id, so `agent.next` is looked up as
 * `shortcut.command.agent.next`. Renaming a command means renaming its entry in the dictionary as
 * well.
 */
export function getCommandTitle(command: ShortcutCommand, language: Language): string {
  const key = `shortcut.command.${command.id}`
  const title = translateFor(key, language)
  // Getting the key itself back is taken as a missing entry. The title from the table then stands
  // in, so it appears in Chinese whatever the language asked for.
  return title === key ? command.title : title
}
