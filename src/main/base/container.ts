/*
 * Chooses the folders for databases and workspace. In a container an environment variable may move
 * them, but only to a place inside one of a few roots; any other value gives way to the fallback
 * without an error.
 */
import path from 'node:path'
import { canonicalizePathForBoundary, isPathInsideBoundary } from './paths.ts'

const ALLOWED_ROOTS = ['/data', '/tmp', '/private/tmp', '/var/tmp']

export function isDockerMode(): boolean {
  return process.env.KORVANE_DOCKER === 'true'
}

/** The folder of the databases. */
export function getDbDir(): string {
  if (isDockerMode()) return getDockerDataDir('DB_DIR', '/data/db')
  return path.join(process.env.HOME || process.env.USERPROFILE || '~', '.korvane')
}

export function getDockerWorkspaceDir(): string {
  return getDockerDataDir('WORKSPACE_DIR', '/data/workspace')
}

/** The folder that an environment variable names, if a container may keep data there. */
export function getDockerDataDir(variableName: string, fallback: string): string {
  const value = process.env[variableName]
  return value && isPathInDockerAllowedDirs(value) ? path.normalize(value) : fallback
}

export function isPathInDockerAllowedDirs(target: string): boolean {
  const canonical = canonicalizePathForBoundary(target)
  // Roots are made canonical as well: where `/tmp` is a link to `/private/tmp`, a canonical target
  // would never match the plain name.
  return ALLOWED_ROOTS.some((root) => isPathInsideBoundary(canonical, canonicalizePathForBoundary(root)))
}
