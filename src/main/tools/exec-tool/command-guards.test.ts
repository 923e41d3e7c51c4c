/*
 * Fixes which shell commands the guard stops and with what words. One group would wait for a user
 * and is refused with advice, the other is destructive and refused with a short message. Each list
 * of refusals is paired with similar commands that must pass, so a pattern made wider or narrower
 * shows up here.
 */
import { expect, test } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { cpuTime } from '#test/support/cpu-time.ts'
import { assertCommandMayRun } from './command-guards.ts'

provideTemporaryHome()

/**
 * Turns the thrown error into a value: the message for a refused command, undefined for one that
 * may run.
 */
const refusal = (command: string) => {
  try {
    assertCommandMayRun(command)
    return undefined
  } catch (error) {
    return (error as Error).message
  }
}

test('commands that wait for a user are refused with what to do instead', () => {
  // Neither the leading space nor the folder hides the editor, and the message quotes the command
  // unchanged.
  expect(refusal(' /usr/bin/vim notes.txt')).toBe(
    '命令被拦截：` /usr/bin/vim notes.txt` 是交互式命令，会阻塞等待用户输入。\n\n建议：使用文件工具读写文件，或使用 `cat`、`echo` 等非交互式命令',
  )
  const refused = ['vi', 'nano -w', 'top -l 1', 'less a.txt', 'telnet host 80', 'python', 'irb', 'mysql ']
  for (const command of [...refused, 'ssh host', 'ssh host uptime']) {
    expect(refusal(command), command).toContain('建议：')
  }
  // Asking for help or a version ends by itself, and so does a script given to an interpreter.
  const allowed = ['vim --version', 'vi -h', 'python3', 'python a.py', 'node -v', 'cd src && vim a.txt', '']
  for (const command of [...allowed, "ssh host 'uptime'", 'ssh -o BatchMode=yes host', 'Vim']) {
    expect(refusal(command), command).toBeUndefined()
  }
})

test('commands that destroy a system are refused, also within longer words', () => {
  // "echo asphalt" is here because it contains "halt". Capitals, tabs and repeated spaces make no
  // difference either.
  const refused = [
    'RM  -RF\t/tmp/x',
    'rm -rf ./build',
    'rm -rf ~',
    'echo asphalt',
    'sudo reboot',
    'dd if=/dev/zero of=a',
    'cat a >/dev/sdb',
    ':(){ :|:& };:',
    'rmdir /s /q D:\\',
    'del /q a\ndel /F /s x && del E:\\',
    'del /s %TEMP%',
    'format  e:',
    'reg delete HKCU\\x',
    'cipher /w:d',
  ]
  for (const command of refused) expect(refusal(command), command).toBe(`危险命令被拦截: ${command}`)
  // A drive on the next line doesn't belong to the "del" before it, whereas above a second "del"
  // on its own line is still found.
  for (const command of ['rm -rf build', 'del /q a.txt', 'del /s a\nC:\\b', 'npm run format']) {
    expect(refusal(command), command).toBeUndefined()
  }
  // The language is read at the time of the refusal. This comes after the lists because they
  // expect the default language.
  SystemConfigStore.getInstance().setAppSetting('language', 'en')
  expect(refusal('halt')).toBe('Dangerous command blocked: halt')

  // A text of 126,000 characters that keeps almost matching would take far longer if the patterns
  // backtracked over it. Processor time is measured so that a busy machine doesn't fail the test.
  const start = cpuTime()
  refusal('del /f '.repeat(18_000))
  expect(cpuTime() - start).toBeLessThan(500)
})
