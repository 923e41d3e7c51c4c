/**
 * Turns the internal name of a tool into the text that the user reads. `resolveToolLabel` first
 * considers the label stored with a step and otherwise hands over to `getToolLabel`, which looks
 * the name up in the table and picks the language. Both default to Chinese. A row must give both
 * languages, but the table is keyed by plain strings, so the compiler doesn't notice a tool
 * without a row; such a tool simply appears under its raw name. Different names may share a label,
 * as `read` and `file_read` do, so a label can't be turned back into a name.
 */
export interface ToolLabel {
  zh: string
  en: string
}

/** What the user reads in place of a tool's name. A tool without a row shows its name. */
export const TOOL_LABELS: Readonly<Record<string, ToolLabel>> = {
  bash: { zh: '执行命令', en: 'Run command' },
  read: { zh: '读取文件', en: 'Read file' },
  write: { zh: '写入文件', en: 'Write file' },
  edit: { zh: '编辑文件', en: 'Edit file' },
  file_read: { zh: '读取文件', en: 'Read file' },
  file_write: { zh: '写入文件', en: 'Write file' },
  file_list: { zh: '列出文件', en: 'List files' },
  text_search: { zh: '文本搜索', en: 'Text search' },
  browser: { zh: '浏览器操作', en: 'Browser' },
  computer_use: { zh: '桌面操作', en: 'Desktop' },
  doc_analysis: { zh: '文档分析', en: 'Doc analysis' },
  smart_decision: { zh: '智能决策', en: 'Smart decision' },
  knowledge_base: { zh: '知识库', en: 'Knowledge base' },
  web_search: { zh: '网络搜索', en: 'Web search' },
  web_fetch: { zh: '网页抓取', en: 'Web fetch' },
  image_generation: { zh: '生成图片', en: 'Generate image' },
  video_generation: { zh: '生成视频', en: 'Generate video' },
  media_analysis: { zh: '多媒体分析', en: 'Media analysis' },
  whisper_audio_analysis: { zh: '音频转写', en: 'Audio transcription' },
  chat: { zh: 'AI 对话', en: 'AI chat' },
  skill_manager: { zh: 'Skill 管理', en: 'Skill manager' },
  mcp_manager: { zh: 'MCP 管理', en: 'MCP manager' },
  scheduled_task: { zh: '定时任务', en: 'Scheduled task' },
  memory: { zh: '记忆管理', en: 'Memory' },
  environment_check: { zh: '环境检查', en: 'Env check' },
  system_command: { zh: '系统指令', en: 'System command' },
  spawn_subagent: { zh: '创建子任务', en: 'Spawn sub-agent' },
  list_subagents: { zh: '查询子任务', en: 'List sub-agents' },
  cross_agent_call: { zh: '跨智能体调用', en: 'Cross-agent call' },
  read_agent_context: { zh: '读取智能体上下文', en: 'Read agent context' },
  read_history: { zh: '读取历史消息', en: 'Read history' },
  send_email: { zh: '发送邮件', en: 'Send email' },
  api_get_config: { zh: '查询系统配置', en: 'Get config' },
  api_get_quick_start: { zh: '读取快速入门', en: 'Read Quick Start' },
  api_get_pairing_records: { zh: '查询配对记录', en: 'Get pairing records' },
  api_approve_pairing: { zh: '批准配对', en: 'Approve pairing' },
  api_reject_pairing: { zh: '拒绝配对', en: 'Reject pairing' },
  api_get_agents: { zh: '查询智能体', en: 'Get agents' },
  api_get_name: { zh: '查询名字', en: 'Get name' },
  api_set_name: { zh: '设置名字', en: 'Set name' },
  api_get_datetime: { zh: '获取时间', en: 'Get datetime' },
  feishu_send_message: { zh: '飞书发送消息', en: 'Feishu: send message' },
  feishu_send_image: { zh: '飞书发送图片', en: 'Feishu: send image' },
  feishu_send_file: { zh: '飞书发送文件', en: 'Feishu: send file' },
  feishu_doc_create: { zh: '飞书文档：创建', en: 'Feishu doc: create' },
  feishu_doc_get: { zh: '飞书文档：读取', en: 'Feishu doc: read' },
  feishu_doc_append: { zh: '飞书文档：追加', en: 'Feishu doc: append' },
  feishu_doc_update_block: { zh: '飞书文档：更新块', en: 'Feishu doc: update block' },
  feishu_doc_delete_blocks: { zh: '飞书文档：删除块', en: 'Feishu doc: delete blocks' },
  feishu_doc_delete_file: { zh: '飞书文档：删除', en: 'Feishu doc: delete' },
  feishu_doc_get_blocks: { zh: '飞书文档：获取块', en: 'Feishu doc: get blocks' },
  feishu_doc_add_comment: { zh: '飞书文档：评论', en: 'Feishu doc: comment' },
  feishu_doc_insert_rich_blocks: { zh: '飞书文档：插入富文本', en: 'Feishu doc: insert rich' },
  feishu_doc_share: { zh: '飞书文档：分享', en: 'Feishu doc: share' },
  feishu_drive_download: { zh: '飞书云空间：下载', en: 'Feishu drive: download' },
  wechat_send_message: { zh: '微信发送消息', en: 'WeChat: send message' },
  wechat_send_image: { zh: '微信发送图片', en: 'WeChat: send image' },
  wechat_send_file: { zh: '微信发送文件', en: 'WeChat: send file' },
  wecom_send_message: { zh: '企微发送消息', en: 'WeCom: send message' },
  wecom_send_image: { zh: '企微发送图片', en: 'WeCom: send image' },
  wecom_send_file: { zh: '企微发送文件', en: 'WeCom: send file' },
  smart_kf_send_message: { zh: '智能客服发送消息', en: 'Smart KF: send message' },
  smart_kf_send_image: { zh: '智能客服发送图片', en: 'Smart KF: send image' },
  smart_kf_send_file: { zh: '智能客服发送文件', en: 'Smart KF: send file' },
  thinking: { zh: '思考过程', en: 'Thinking' },
}

/** Languages other than `en` read the Chinese label. */
export function getToolLabel(toolName: string, lang = 'zh'): string {
  // Tests for an own key because a plain object also inherits names such as `constructor` and
  // `toString`. Indexing with one of those would yield a function, whose `zh` and `en` are
  // undefined, in place of a label.
  if (!Object.hasOwn(TOOL_LABELS, toolName)) return toolName
  // The assertion holds because the check above has already sent away names without a row.
  const label = TOOL_LABELS[toolName]!
  // Only the exact string `en` selects English; a regional tag such as `en-US` reads the Chinese
  // label.
  return lang === 'en' ? label.en : label.zh
}

/** Steps of older histories carry a label of their own, which wins. */
export function resolveToolLabel(toolName: string, rawToolLabel: string | undefined, lang = 'zh'): string {
  // A missing or empty label, or one that merely repeats the tool's name, carries nothing to show
  // and falls through to the table. With `bash` as both name and label, `en` gives "Run command".
  // A stored label that differs is returned as it is, whatever the language: "思考过程" stays Chinese
  // even for `en`.
  return rawToolLabel && rawToolLabel !== toolName ? rawToolLabel : getToolLabel(toolName, lang)
}
