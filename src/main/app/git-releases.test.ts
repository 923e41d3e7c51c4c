import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import { findGitReleases } from './git-releases.ts'

let folder: string

function git(repository: string, ...values: string[]) {
  const identity = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com']
  execFileSync('git', [...identity, ...values], { cwd: path.join(folder, repository), stdio: 'ignore' })
}

function commit(repository: string, text: string) {
  writeFileSync(path.join(folder, repository, 'text'), text)
  git(repository, 'add', 'text')
  git(repository, 'commit', '-m', text)
}

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-releases-'))
  git('.', 'init', 'origin')
  commit('origin', 'first')
  git('.', 'clone', 'origin', 'clone')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('brings the newest tagged version into the clone, unless the user has changed it', async () => {
  const releases = findGitReleases(path.join(folder, 'clone'))!
  expect(await releases.findLatest()).toEqual({ version: APP_VERSION, isNewer: false })

  for (const version of ['99.9.0', '99.10.0', '0.1.0']) {
    commit('origin', version)
    git('origin', 'tag', `v${version}`)
  }
  git('origin', 'tag', 'v100.0.0-beta')
  expect(await releases.findLatest()).toEqual({ version: '99.10.0', isNewer: true })
  await releases.download('99.10.0', vi.fn())
  await releases.install('99.10.0')
  expect(readFileSync(path.join(folder, 'clone', 'text'), 'utf8')).toBe('99.10.0')

  commit('clone', 'own work')
  await releases.download('0.1.0', vi.fn())
  await expect(releases.install('0.1.0')).rejects.toThrow()
  expect(readFileSync(path.join(folder, 'clone', 'text'), 'utf8')).toBe('own work')
})

test('there are no releases outside a clone', () => {
  expect(findGitReleases(folder)).toBeUndefined()
})
