/*
 * Runs the Linux dialogs against small shell scripts that take the place of zenity and kdialog.
 * Each test gets a temporary folder whose `bin` is the whole PATH. A script placed there records
 * its arguments and then prints, fails or waits as the test needs, so both the command line and
 * the reading of its answer are checked.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { selectFiles, selectFolder, selectSavePath } from './dialogs.ts'

/** Stands in for the system's dialog program: notes its arguments, then runs `script`. */
function installDialog(name: 'zenity' | 'kdialog', script: string) {
  const file = path.join(root, 'bin', name)
  // A NUL ends each recorded argument, because an argument may itself hold line feeds.
  writeFileSync(file, `#!/bin/sh\nprintf '%s\\0' "$@" > '${root}/arguments'\n${script}\n`, { mode: 0o755 })
}
const receivedArguments = () => readFileSync(path.join(root, 'arguments'), 'utf8').split('\0').slice(0, -1)

let root: string

describe.runIf(process.platform === 'linux')('on Linux', () => {
  beforeEach(() => {
    root = mkdtempSync(path.join(tmpdir(), 'korvane-dialog-'))
    mkdirSync(path.join(root, 'bin'))
    // Real dialog programs are out of reach with this PATH, which is also why a script calls
    // `/bin/sleep` by its full path.
    vi.stubEnv('PATH', path.join(root, 'bin'))
    vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME')
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(root, { recursive: true })
  })

  test('texts reach the program as they are, and so do the chosen paths', async () => {
    const title = `'"$(touch ${root}/harm)" \`id\`\n--save`
    // The third argument is the separator, which the script prints between two paths. The first
    // path holds a line feed, so splitting at line feeds would give three parts instead of two.
    installDialog('zenity', `printf '/a\\n"b" $(id)%s/c\\n' "\${3#--separator=}"`)
    expect(await selectFiles({ title, defaultPath: root, multiple: true })).toEqual(['/a\n"b" $(id)', '/c'])
    expect(receivedArguments()).toContain(`--title=${title}`)
    expect(receivedArguments()).toContain(`--filename=${root}/`)
  })

  test('a proposed name that is no path is proposed in the home folder', async () => {
    vi.stubEnv('HOME', root)
    // The desktop is GNOME, so zenity is tried first; it is missing here, and the call moves on to
    // kdialog.
    installDialog('kdialog', 'echo /chosen.zip')
    expect(await selectSavePath({ defaultPath: 'agent.zip' })).toBe('/chosen.zip')
    expect(receivedArguments().at(-1)).toBe(path.join(root, 'agent.zip'))
  })

  test('a cancelled dialog answers nothing, one that could not open fails', async () => {
    installDialog('zenity', 'echo "Gtk-WARNING: some theme is missing" >&2; exit 1')
    expect(await selectFolder()).toBeUndefined()
    expect(await selectFiles()).toEqual([])
    // The exit code is 1 as before; only the error text tells this failure from a cancelled
    // dialog.
    installDialog('zenity', 'echo "Gtk-WARNING: cannot open display: :9" >&2; exit 1')
    await expect(selectFolder()).rejects.toThrow('cannot open display')
  })

  test('an open dialog ends with the host', async () => {
    // The sleep runs in the background because a shell handles a trapped signal during `wait`, but
    // not during a foreground command.
    installDialog(
      'zenity',
      `/bin/sleep 60 & trap "kill $!; : > '${root}/ended'" TERM; : > '${root}/open'; wait`,
    )
    // The host is a process of its own, since its exit would otherwise end the test run. It exits
    // once the script has created `open`.
    const host = `
      import { existsSync } from 'node:fs'
      import { selectFolder } from '#main/shell/dialogs.ts'
      void selectFolder()
      setInterval(() => existsSync('${root}/open') && process.exit(), 5)`
    execFileSync(process.execPath, ['--input-type=module', '--eval', host])
    await vi.waitFor(() => expect(existsSync(path.join(root, 'ended'))).toBe(true))
  })

  test('without a dialog program the error says what to install', async () => {
    await expect(selectFolder()).rejects.toThrow('请安装 zenity')
  })
})
