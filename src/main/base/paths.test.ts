/*
 * Checks how a path as written becomes an absolute one, and how it is decided whether a path lies
 * inside a folder. The cases that work on text alone name their platform, so the Windows rules are
 * tested on other systems too. Those about links build real ones in a temporary folder and are
 * skipped on Windows.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import {
  canonicalizePathForBoundary,
  expandUserPath,
  isPathInsideBoundary,
  isPathInsideOrEqual,
  resolveWorkspacePath,
} from './paths.ts'

test('expandUserPath expands only a ~ of its own', () => {
  expect(expandUserPath('  ~/Desktop/a.jpg ')).toBe(path.join(homedir(), 'Desktop/a.jpg'))
  expect(expandUserPath('~')).toBe(homedir())
  // Not the home of a user called `name`: it counts as an ordinary relative name. Blank input
  // stays empty instead of becoming the current folder.
  expect(expandUserPath('~name/x')).toBe(path.resolve('~name/x'))
  expect(expandUserPath('   ')).toBe('')
})

test('resolveWorkspacePath reads a path as the file tools do', () => {
  // A leading `@` is dropped, a file URL is decoded, and the wide and the non-breaking space
  // become plain ones, while the space at the end stays. `../etc` may leave `/w`: resolving
  // doesn't confine.
  const cases: [string, string][] = [
    ['@src/a.txt', '/w/src/a.txt'],
    ['file:///tmp/a%20b.txt', '/tmp/a b.txt'],
    ['a\u3000b\u00A0c ', '/w/a b c '],
    ['@~/x', path.posix.join(homedir(), 'x')],
    ['/mnt/d/x', '/mnt/d/x'],
    ['../etc', '/etc'],
  ]
  for (const [input, resolved] of cases) expect(resolveWorkspacePath(input, '/w', 'linux')).toBe(resolved)
  expect(() => resolveWorkspacePath('file://host/a', '/w', 'linux')).toThrow()
})

test('on Windows the drive forms of Unix shells are understood', () => {
  // A drive form is a single letter followed by a slash or the end. `/c\x` and `/data/x` are none,
  // so they land at the root of the drive of `W:\work`.
  const cases: [string, string][] = [
    ['/mnt/d/data/x.txt', 'D:\\data\\x.txt'],
    ['/cygdrive/c/work', 'C:\\work'],
    ['/c/work/a.txt', 'C:\\work\\a.txt'],
    ['/d', 'D:\\'],
    ['//server/share/a', '\\\\server\\share\\a'],
    ['/c\\x', 'W:\\c\\x'],
    ['/data/x', 'W:\\data\\x'],
    ['file:///C:/a%20b', 'C:\\a b'],
  ]
  for (const [input, resolved] of cases)
    expect(resolveWorkspacePath(input, 'W:\\work', 'win32')).toBe(resolved)
})

test('containment goes by whole path components', () => {
  expect(isPathInsideOrEqual('/data/workspace', '/data/workspace/')).toBe(true)
  expect(isPathInsideOrEqual('/data/workspace', '/data/workspace/a/b')).toBe(true)
  expect(isPathInsideOrEqual('/data/workspace', '/data/workspace2')).toBe(false)
  // The dots are resolved before the comparison: this is `/data/x`.
  expect(isPathInsideOrEqual('/data/workspace', '/data/workspace/../x')).toBe(false)

  // Target first, then folder, the reverse of `isPathInsideOrEqual` above. Case is ignored on
  // Windows only. `..cache` is an ordinary name, so looking for two leading dots alone would
  // wrongly put it outside.
  const cases: [string, string, NodeJS.Platform, boolean][] = [
    ['C:\\Work\\A.txt', 'c:\\work', 'win32', true],
    ['D:\\work\\a', 'C:\\work', 'win32', false],
    ['/Work/a', '/work', 'linux', false],
    ['/work/..cache', '/work', 'linux', true],
    ['/work', '/work', 'linux', true],
    ['/', '/work', 'linux', false],
    ['/work2', '/work', 'linux', false],
  ]
  for (const [target, folder, platform, inside] of cases) {
    expect(isPathInsideBoundary(target, folder, platform), target).toBe(inside)
  }
})

describe.skipIf(process.platform === 'win32')('canonicalizePathForBoundary', () => {
  let root: string
  const inRoot = (...parts: string[]) => path.join(root, ...parts)

  beforeEach(() => {
    // The system's temporary folder can itself lie behind a link, and the expected values are real
    // paths.
    root = realpathSync(mkdtempSync(path.join(tmpdir(), 'korvane-paths-')))
    for (const folder of ['work', 'outside/deep']) mkdirSync(inRoot(folder), { recursive: true })
  })
  afterEach(() => rmSync(root, { recursive: true }))

  test('a missing file takes the real place of its nearest existing folder', () => {
    symlinkSync(inRoot('outside'), inRoot('work/link'))
    // `work/link` exists and leads to `outside`; the missing `a/new.txt` is then put behind that
    // real place.
    expect(canonicalizePathForBoundary(inRoot('work/link/a/new.txt'))).toBe(inRoot('outside/a/new.txt'))
    expect(canonicalizePathForBoundary('/no-such-folder/a/../b')).toBe('/no-such-folder/b')
    expect(canonicalizePathForBoundary('C:\\a\\..\\b', 'win32')).toBe('C:\\b')
  })

  test('a link whose target is missing counts as its target, which a write would create', () => {
    symlinkSync(inRoot('outside/new.txt'), inRoot('work/absolute'))
    symlinkSync('absolute', inRoot('work/chain'))
    symlinkSync('../outside/missing', inRoot('work/folder'))
    symlinkSync(inRoot('outside/deep'), inRoot('work/deep'))
    // `deep` leads to `outside/deep`, whose parent is `outside`, so the target is
    // `outside/new.txt`. Folding `deep/..` as text first would give `work/new.txt`, a place inside
    // the folder.
    symlinkSync('deep/../new.txt', inRoot('work/through-link'))
    const cases = {
      absolute: 'outside/new.txt',
      chain: 'outside/new.txt',
      'folder/a.txt': 'outside/missing/a.txt',
      'through-link': 'outside/new.txt',
    }
    for (const [link, target] of Object.entries(cases)) {
      expect(canonicalizePathForBoundary(inRoot('work', link)), link).toBe(inRoot(target))
    }
    // The system agrees on where the last one leads.
    writeFileSync(inRoot('work/through-link'), '')
    expect(realpathSync.native(inRoot('work/through-link'))).toBe(inRoot('outside/new.txt'))
  })

  test('a circle of links ends', () => {
    symlinkSync('b', inRoot('work/a'))
    symlinkSync('a', inRoot('work/b'))
    // Only the folder is checked, as it doesn't matter at which of the two names the search gives
    // up. What counts is that the call returns.
    expect(path.dirname(canonicalizePathForBoundary(inRoot('work/a')))).toBe(inRoot('work'))
  })
})
