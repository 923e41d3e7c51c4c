/*
 * Keeps the agent's and the user's names in one row of `name_config`, the one with id 1. Each save
 * trims and checks before it writes, so a refused name leaves the row as it was and the caller
 * gets the error. Reading doesn't throw when the query fails: it logs the failure and falls back
 * to the defaults.
 */
import { DEFAULT_AGENT_NAME, FORMER_AGENT_NAME } from '#shared/constants/agents.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { NameConfig } from '#types/config.ts'
import type { Database } from './database.ts'
import { replaceRow } from './replace-row.ts'

const logger = createLogger('SystemConfigStore')

const DEFAULT_USER_NAME = 'user'
/**
 * Compared with `length`, which counts UTF-16 units: an emoji outside the basic plane takes two of
 * the ten.
 */
const MAX_NAME_LENGTH = 10

interface NameRow {
  agent_name: string
  user_name: string
  user_name_customized: number
}

/** The defaults when nothing is stored and when the read fails. */
export function getNameConfig(db: Database): NameConfig {
  try {
    const row = db.prepare<NameRow>('SELECT * FROM name_config WHERE id = 1').get()
    logger.info('getNameConfig 查询结果:', row)
    if (row) {
      // A stored former name is shown as the current default; the row itself stays unchanged.
      const names = {
        agentName: row.agent_name === FORMER_AGENT_NAME ? DEFAULT_AGENT_NAME : row.agent_name,
        userName: row.user_name,
        userNameCustomized: row.user_name_customized === 1,
      }
      logger.info('返回名字配置:', names)
      return names
    }
    logger.info('未找到名字配置，返回默认值')
  } catch (error) {
    logger.error('获取名字配置失败:', error)
  }
  return { agentName: DEFAULT_AGENT_NAME, userName: DEFAULT_USER_NAME, userNameCustomized: false }
}

/**
 * The first save also fills in the default user name, with the flag at 0. Once the row exists,
 * only the agent name changes, so a user name chosen earlier and its flag survive.
 */
export function saveAgentName(db: Database, agentName: string): void {
  const name = agentName.trim()
  checkNames([['智能体名字', name]])
  db.prepare(`
    INSERT INTO name_config (id, agent_name, user_name, user_name_customized) VALUES (1, ?, ?, 0)
    ON CONFLICT (id) DO UPDATE SET agent_name = excluded.agent_name
  `).run(name, DEFAULT_USER_NAME)
  logger.info('✅ 智能体名字已保存:', name)
}

/**
 * The flag becomes 1 whatever the name is, even when it equals the default. An existing agent name
 * is left alone.
 */
export function saveUserName(db: Database, userName: string): void {
  const name = userName.trim()
  checkNames([['用户名字', name]])
  db.prepare(`
    INSERT INTO name_config (id, agent_name, user_name, user_name_customized) VALUES (1, ?, ?, 1)
    ON CONFLICT (id) DO UPDATE SET user_name = excluded.user_name, user_name_customized = 1
  `).run(DEFAULT_AGENT_NAME, name)
  logger.info('✅ 用户称呼已保存:', name)
}

/**
 * Both names must pass before either is stored, and the user name counts as customized from then
 * on.
 */
export function saveNameConfig(db: Database, agentName: string, userName: string): void {
  const names = { agentName: agentName.trim(), userName: userName.trim() }
  checkNames([
    ['智能体名字', names.agentName],
    ['用户名字', names.userName],
  ])
  replaceRow(db, 'name_config', {
    id: 1,
    agent_name: names.agentName,
    user_name: names.userName,
    user_name_customized: 1,
  })
  logger.info('✅ 名字配置已保存:', names)
}

/**
 * Expects trimmed names, as a single space would pass for a name. All lengths are checked before
 * any emptiness: '' with an eleven-character second name reports the length, two empty names
 * report the first.
 */
function checkNames(names: [label: string, name: string][]): void {
  for (const [label, { length }] of names) {
    if (length > MAX_NAME_LENGTH) {
      throw new Error(`${label}过长（${length} 字符），最多 ${MAX_NAME_LENGTH} 个字符`)
    }
  }
  for (const [label, name] of names) if (!name) throw new Error(`${label}不能为空`)
}
