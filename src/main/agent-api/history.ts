import type { Response } from 'express'
import type { GatewayService } from '#main/gateway-service/gateway-service.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { findAgentById } from './agents.ts'
import { log, type RequestLogContext } from './request-log.ts'

/** How long a client may take nothing, in milliseconds. */
const PATIENCE = 15_000

/** The whole history as JSON lines. */
export async function handleDownloadTabHistory(
  agentId: string,
  context: RequestLogContext,
  response: Response,
  service: GatewayService,
): Promise<void> {
  const agent = findAgentById(service, agentId)
  response.set({
    'Content-Disposition': formatAttachment(getFileName(agent)),
    'Content-Type': 'application/x-ndjson; charset=utf-8',
    'Cache-Control': 'no-store',
  })
  // The agent can't go on before its history has been read.
  response.setTimeout(PATIENCE, () => response.destroy())
  try {
    const count = await service.streamMessages(agent.id, response)
    log(context, `✅ downloaded agentId=${agent.id} messages=${count}`)
    response.end()
  } catch (error) {
    if (!response.headersSent) throw error
    log(context, `❌ download broken agentId=${agent.id}`)
    // A proper end would pass half a history off as a whole one.
    response.destroy()
  }
}

function getFileName({ title, id }: AgentTab): string {
  return `${sanitizeFilenamePart(title, 'agent')}-${sanitizeFilenamePart(id, 'unknown')}-history.jsonl`
}

function sanitizeFilenamePart(text: string, fallback: string): string {
  const name = text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
    .replace(/[<>:"/\\|?*\u0000-\u001F\u007F]+/g, '_')
    .replace(/\s+/g, ' ')
    .replace(/^[.\s]+|[.\s]+$/g, '')
    .slice(0, 80)
  return name || fallback
}

/** Old clients read the plain name, all others the encoded one. */
function formatAttachment(name: string): string {
  const plain = name.replace(/[^\u0020-\u007E\u00A0-\u00FF]/g, '?')
  if (plain === name && !/%[\da-f]{2}/i.test(name)) return `attachment; filename="${plain}"`
  const encoded = encodeURIComponent(name.toWellFormed()).replace(
    /['()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return `attachment; filename="${plain}"; filename*=UTF-8''${encoded}`
}
