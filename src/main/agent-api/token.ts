import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ensureDirectoryExists } from '#main/base/files.ts'
import { getUserHomeDir } from '#main/base/paths.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AgentAPI')

const AGENT_API_TOKEN_ENV = 'AGENT_API_TOKEN'

/** The only place of the token: whoever may read this file may use the API. */
export function getTokenFile(): string {
  return path.join(getUserHomeDir(), '.korvane', 'agent-api.token')
}

export function initializeAgentApiTokenFile(tokenFile = getTokenFile()): {
  token: string
  source: 'environment' | 'existing-file' | 'generated'
} {
  const given = process.env[AGENT_API_TOKEN_ENV]?.trim()
  // The commands of agents inherit the environment.
  delete process.env[AGENT_API_TOKEN_ENV]
  if (given) {
    writeToken(tokenFile, given)
    logger.info('🔑 已从 AGENT_API_TOKEN 同步 token:', tokenFile)
    return { token: given, source: 'environment' }
  }
  if (existsSync(tokenFile)) {
    return { token: readFileSync(tokenFile, 'utf8').trim(), source: 'existing-file' }
  }
  const token = generateToken()
  writeToken(tokenFile, token)
  logger.info('🔑 已生成 token:', tokenFile)
  return { token, source: 'generated' }
}

/** In force from the next request on. */
export function regenerateToken(): string {
  const token = generateToken()
  writeToken(getTokenFile(), token)
  logger.info('🔄 token 已刷新')
  return token
}

/** Empty when there is none or it can't be read. */
export function readCurrentToken(): string {
  try {
    return readFileSync(getTokenFile(), 'utf8').trim()
  } catch {
    return ''
  }
}

/** The time that it takes tells nothing of the token. */
export function isCurrentToken(presented: string): boolean {
  const current = readCurrentToken()
  return presented !== '' && current !== '' && timingSafeEqual(hash(presented), hash(current))
}

function hash(token: string): Buffer {
  return createHash('sha256').update(token).digest()
}

function generateToken(): string {
  return randomBytes(32).toString('hex')
}

function writeToken(tokenFile: string, token: string): void {
  ensureDirectoryExists(path.dirname(tokenFile))
  // Before the new token is in it.
  if (existsSync(tokenFile)) chmodSync(tokenFile, 0o600)
  writeFileSync(tokenFile, token, { mode: 0o600, flush: true })
}
