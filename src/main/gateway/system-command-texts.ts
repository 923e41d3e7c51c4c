/** What the chat commands say, to users and to agents: in Chinese, or in English where the settings ask for it. */
export const SYSTEM_COMMAND_TEXTS = {
  zh: {
    cleared: '✅ 已清空会话历史，开始新对话',
    showMemory: '显示当前的记忆是什么，提示用户如何更新记忆',
    reloaded:
      '✅ 环境变量已刷新\n\n下次执行命令时将从系统重新加载环境变量。Windows 会重新读取用户/系统 Path 注册表；macOS/Linux 会重新读取 shell 配置。\n\n适用场景：在 Korvane 外部安装了 Python、Node.js 等工具后使用此指令。',
    mergeUsage:
      '❌ 请指定要合并记忆的 Tab 名称。\n\n用法：/merge-memory <Tab名称> 或 /merge-memory #智能体名字#\n示例：/merge-memory #开发助手#',
    // Goes to the agent and appears on the page as the user's message. The name stands in it
    // twice: for 开发助手, once as the tab and once as `sourceTabName`. The action and the parameter
    // name have to match what the memory tool accepts.
    mergeRequest: (value: string) =>
      `将 Tab "${value}" 的记忆合并到当前 Tab 的记忆中。使用 memory 工具，action 为 "merge"，sourceTabName 为 "${value}"。`,
    cloneUsage:
      '❌ 请指定要克隆的 Tab 名称。\n\n用法：/clone <Tab名称> 或 /clone #智能体名字#\n示例：/clone #开发助手#',
    notFound: (value: string) => `❌ 未找到名为 "${value}" 的 Tab`,
    itself: '❌ 不能克隆当前 Tab 到自身',
    // For a tab other than the main one, whose memory file is copied along.
    cloned: (value: string) =>
      `✅ 已从 "${value}" 克隆完成。历史记录、记忆、工作提示词、安全边界和项目目录均已同步。`,
    // For the main tab, which keeps its memory. The name is put between # signs, so the suggested
    // command can be sent as it stands.
    clonedWithoutMemory: (value: string) =>
      `✅ 已从 "${value}" 克隆完成。历史记录、工作提示词、安全边界和项目目录均已同步。\n\n当前智能体继续使用主记忆。如需加入对方的记忆，请发送 /merge-memory #${value}#`,
    // Here `value` is the message of an error, not a tab name.
    cloneFailed: (value: string) => `❌ 克隆失败: ${value}`,
    // `value` is the command as it was typed, without the slash. The list is plain text: a new
    // command has to be added by hand, here and in the English text.
    unknown: (value: string) =>
      `❌ 未知指令: /${value}\n\n可用指令：\n- /new - 清空当前会话历史，开始新对话\n- /review [N] - 回顾历史消息\n- /memory - 查看和管理记忆\n- /merge-memory <Tab名称> 或 /merge-memory #智能体名字# - 合并其他 Tab 的记忆\n- /clone <Tab名称> 或 /clone #智能体名字# - 克隆历史、记忆、工作提示词、安全边界和项目目录\n- /reload-path - 刷新环境变量\n- /stop - 停止当前正在执行的任务\n- /status - 查看当前任务执行状态`,
  },
  en: {
    cleared: '✅ Session cleared, starting fresh',
    showMemory: 'Show the current memory content and tell the user how to update it',
    reloaded:
      '✅ PATH reloaded\n\nEnvironment variables will be refreshed on the next command execution. On Windows this reloads user/system Path from the registry; on macOS/Linux it reloads shell profile variables.',
    mergeUsage:
      '❌ Please specify a Tab name.\n\nUsage: /merge-memory <tab name> or /merge-memory #agent name#\nExample: /merge-memory #Agent A#',
    // The sentence is English, but the tab's name is inserted unchanged, because it has to match a
    // title.
    mergeRequest: (value: string) =>
      `Merge the memory from Tab "${value}" into the current Tab's memory. Use the memory tool with action "merge" and sourceTabName "${value}".`,
    cloneUsage:
      '❌ Please specify a Tab name.\n\nUsage: /clone <tab name> or /clone #agent name#\nExample: /clone #Agent A#',
    notFound: (value: string) => `❌ Tab "${value}" not found`,
    itself: '❌ Cannot clone the current Tab into itself',
    cloned: (value: string) =>
      `✅ Successfully cloned from "${value}". History, memory, work prompt, security boundaries, and project directory have been copied.`,
    // Has to name the same copied parts as the text above, except the memory.
    clonedWithoutMemory: (value: string) =>
      `✅ Successfully cloned from "${value}". History, work prompt, security boundaries, and project directory have been copied.\n\nThis agent keeps the main memory. To add the other agent's, send /merge-memory #${value}#`,
    cloneFailed: (value: string) => `❌ Clone failed: ${value}`,
    // Keep in step with the Chinese list; nothing checks that the two agree.
    unknown: (value: string) =>
      `❌ Unknown command: /${value}\n\nAvailable commands:\n- /new - Clear session history\n- /review [N] - Review past conversation history\n- /memory - View and manage memory\n- /merge-memory <tab> or /merge-memory #Agent name# - Merge memory from another Tab\n- /clone <tab> or /clone #Agent name# - Clone history, memory, work prompt, security boundaries, and project directory\n- /reload-path - Reload PATH environment variables\n- /stop - Stop current task\n- /status - View task status`,
  },
} as const
