const CONNECTION_SIGNS = ['timeout', '超时', '连接', '网络', 'ECONNREFUSED', 'ETIMEDOUT', 'fetch failed']

/** The model couldn't be reached: a new agent may do better. */
export function isAIConnectionError(errorText: string): boolean {
  return CONNECTION_SIGNS.some((sign) => errorText.includes(sign))
}

const STATE_SIGNS = ['already processing', 'Agent 未初始化', '卡在', 'streaming']

/** The agent wasn't ready for a message. */
export function isAgentStateError(errorText: string): boolean {
  return STATE_SIGNS.some((sign) => errorText.includes(sign))
}

export function formatConnectionFailure(reason: string): string {
  return `AI 连接超时，已尝试自动恢复但失败。\n\n可能的原因：\n1. 网络连接不稳定\n2. AI 服务响应缓慢\n3. API 配置错误\n\n建议操作：\n1. 检查网络连接\n2. 重新保存模型配置\n3. 如问题持续，请重启应用\n\n错误详情: ${reason}`
}

export function formatAgentStateFailure(reason: string): string {
  return `AI Agent 状态异常，已尝试自动恢复但失败。请重新保存模型配置或重启应用。\n\n错误详情: ${reason}`
}
