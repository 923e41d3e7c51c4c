/*
 * Tries findGitReleases with real git repositories in a temporary folder: origin gets commits and
 * tags, and clone looks for, fetches and merges them. It needs git on the machine but no network.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { findGitReleases } from './git-releases.ts'

let folder: string

function git(repository: string, ...values: string[]): string {
  // Passed with the command, so commits work on a machine where git has no configured user.
  const identity = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com']
  const cwd = path.join(folder, repository)
  return execFileSync('git', [...identity, ...values], { cwd, encoding: 'utf8', stdio: 'pipe' }).trim()
}

const commit = (repository: string, text: string) => git(repository, 'commit', '--allow-empty', '-m', text)
const lastCommit = () => git('clone', 'log', '-1', '--format=%s')

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-releases-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('brings the newest tagged version into the clone, unless the user works on it', async () => {
  git('.', 'init', 'origin')
  commit('origin', 'first')
  git('.', 'clone', 'origin', 'clone')
  const releases = findGitReleases(path.join(folder, 'clone'))!
  expect(await releases.findLatest()).toEqual({ version: APP_VERSION, isNewer: false })

  commit('origin', 'new')
  // By number 99.10.0 beats 99.9.0, though as text it would sort lower; 100.0.0-beta doesn't match
  // the pattern of three plain numbers and is left out.
  for (const version of ['0.1.0', '99.9.0', '99.10.0', '100.0.0-beta']) git('origin', 'tag', `v${version}`)
  expect(await releases.findLatest()).toEqual({ version: '99.10.0', isNewer: true })
  await releases.download('99.10.0', vi.fn())
  await releases.install('99.10.0')
  expect(lastCommit()).toBe('new')

  commit('origin', 'newer')
  git('origin', 'tag', 'v99.11.0')
  // Both sides now have a commit that the other lacks, so the merge can't fast-forward and must
  // leave the clone as it is.
  commit('clone', 'own work')
  await releases.download('99.11.0', vi.fn())
  await expect(releases.install('99.11.0')).rejects.toThrow()
  expect(lastCommit()).toBe('own work')
})

test('there are no releases outside a clone', () => {
  expect(findGitReleases(folder)).toBeUndefined()
})
