/*
 * Checks, in a temporary home folder, that `~` paths come back absolute and that settings which
 * can't be read lead to the built-in folder.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { addSkillPath, getAllSkillPaths, getDefaultSkillPath, setDefaultSkillPath } from './skill-paths.ts'

const home = provideTemporaryHome()

test('skill folders are handed out as absolute paths', () => {
  addSkillPath('~/skills')
  setDefaultSkillPath('~/skills')
  const added = path.join(home.folder, 'skills')
  expect(getAllSkillPaths()).toEqual([path.join(home.folder, '.agents', 'skills'), added])
  expect(getDefaultSkillPath()).toBe(added)
})

test('without settings the default folder serves', () => {
  // With a plain file under this name the settings can't be read, so both getters answer from
  // their catch branches.
  writeFileSync(path.join(home.folder, '.korvane'), 'in the way of the folder')
  const folder = path.join(home.folder, '.agents', 'skills')
  expect([getDefaultSkillPath(), ...getAllSkillPaths()]).toEqual([folder, folder])
})
