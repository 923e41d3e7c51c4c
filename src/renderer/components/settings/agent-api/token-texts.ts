import type { AgentApiInfo } from '#types/operations/agent-api.ts'

type ApiAddress = Pick<AgentApiInfo, 'baseUrl' | 'tokenFilePath'> & { token?: string }

/** Enough of the token to tell it from another. */
export function maskToken(token: string): string {
  if (token.length <= 12) return '•'.repeat(token.length)
  return `${token.slice(0, 4)}${'•'.repeat(Math.max(8, token.length - 8))}${token.slice(-4)}`
}

/** Shell commands that send a message to the main agent. */
export function buildSendExample({ baseUrl, tokenFilePath, token }: ApiAddress, isDesktop: boolean): string {
  const lines = [
    `curl -X POST ${baseUrl}/v1/message \\`,
    '  -H "Authorization: Bearer $TOKEN" \\',
    '  -H "Content-Type: application/json" \\',
    `  -d '{"agentName":"main","message":"你好"}'`,
  ]
  if (token) return [`TOKEN="${token}"`, ...lines].join('\n')
  if (isDesktop) {
    // The user's home folder may have a blank in its name.
    const path = /\s/.test(tokenFilePath) ? `"${tokenFilePath}"` : tokenFilePath
    return [`TOKEN=$(cat ${path})`, ...lines].join('\n')
  }
  return [
    `# Token 需在容器内执行获取：docker exec <container> cat ${tokenFilePath}`,
    'TOKEN=<从服务端拿到的 token>',
    ...lines,
  ].join('\n')
}
