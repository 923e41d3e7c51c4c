/*
 * Collects environment variables from the `.env` files in skills' own folders. The skill paths
 * give the parent folders, each direct entry below them may hold one file, and the parsed files
 * are merged in that order. A single skill's file can also be read alone.
 */
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { isDirectory, isFile, safeReadFile } from '#main/base/files.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { getAllSkillPaths } from './skill-paths.ts'

const logger = createLogger('Skill Manager')

const VARIABLE = /^(?:export\s+)?([A-Za-z_]\w*)=["']?([^"']*)["']?$/

/** The variables that all skills' `.env` files set. A later skill wins. */
export function getAllSkillEnvVars(): Record<string, string> {
  const files = getAllSkillPaths().filter(isDirectory).flatMap(findEnvFiles)
  return Object.assign({}, ...files.map(readEnvFile))
}

export function readSkillEnvVars(skillFolder: string): Record<string, string> {
  return readEnvFile(path.join(skillFolder, '.env'))
}

function readEnvFile(file: string): Record<string, string> {
  return Object.fromEntries(
    safeReadFile(file)
      .split('\n')
      .flatMap((line) => {
        // `export A='b c'` gives A the value `b c` and `A=` gives an empty one. Blank lines and
        // `#` lines don't match and fall away.
        const [, name, value = ''] = VARIABLE.exec(line.trim()) ?? []
        return name ? [[name, value]] : []
      }),
  )
}

function findEnvFiles(folder: string): string[] {
  try {
    return readdirSync(folder)
      .map((skill) => path.join(folder, skill, '.env'))
      .filter(isFile)
  } catch (error) {
    logger.warn(`读取 Skill 环境变量失败: ${folder}`, error)
    return []
  }
}
