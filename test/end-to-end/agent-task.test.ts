/*
 * Lets an agent work through scripted tool calls in a project folder and then try a file outside
 * of it. It checks the changed file, the steps that the page was told of, and that no process is
 * left once the host has ended. The first message uses up eight of the scripted answers, the
 * second one the ninth.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { ExecutionStep } from '#types/execution-step.ts'

declare const korvane: KorvaneBridge

test("an agent works on the user's folders and nothing else, and ends with the host", async () => {
  await using home = createKorvaneHome()
  const project = join(home.folder, 'project')
  const script = join(project, 'greet.js')
  mkdirSync(project)
  // The file has CRLF line ends while the scripted edit gives LF. The edit has to match all the
  // same, and its new lines must come out as CRLF.
  writeFileSync(script, 'const name = "nobody"\r\nconsole.log("Hello " + name)\r\n')
  // Up to 'Done.' each answer is one tool call, whose result leads to the next request. The write
  // to the outside file repeats that file's own content, so it would change nothing even if it
  // went through.
  await using server = await startModelServer([
    [{ toolCall: 'text_search', arguments: { patterns: ['nobody'], paths: ['project'] } }],
    [{ toolCall: 'read', arguments: { path: script } }],
    [
      {
        toolCall: 'edit',
        arguments: { path: script, edits: [{ oldText: '"nobody"\n', newText: '"Ada"\n// found\n' }] },
      },
    ],
    [{ toolCall: 'bash', arguments: { command: 'cd project && node greet.js > out.txt; cat out.txt' } }],
    [{ toolCall: 'read', arguments: { path: OUTSIDE_FILE } }],
    [{ toolCall: 'write', arguments: { path: OUTSIDE_FILE, content: readFileSync(OUTSIDE_FILE, 'utf8') } }],
    [{ toolCall: 'bash', arguments: { command: `cat ${OUTSIDE_FILE}` } }],
    ['Done.'],
    [
      {
        toolCall: 'bash',
        arguments: { command: "trap '' TERM; echo on > endless; while :; do sleep 1; done" },
      },
    ],
  ])
  const environment = { AI_API_KEY: 'sk-test', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'gpt-4o' }
  const host = await home.start(environment)
  const page = await host.page()
  // The listener must be there before the message is sent. An update holds the whole list so far,
  // so the last one replaces the others; events without steps must not clear it.
  const steps = await page.evaluate(async () => {
    let steps: ExecutionStep[] = []
    korvane.onMessageStream(({ executionSteps }) => {
      if (executionSteps) steps = executionSteps
    })
    await korvane.sendMessage('Greet Ada.')
    return steps
  })

  expect(readFileSync(script, 'utf8')).toBe(
    'const name = "Ada"\r\n// found\r\nconsole.log("Hello " + name)\r\n',
  )
  // The edit counts two additions and one deletion: the "nobody" line goes, the "Ada" line and the
  // comment line come. The last three steps must fail and name the resolved path.
  expect(steps).toMatchObject([
    { toolName: 'text_search', status: 'success', result: expect.stringContaining(`### ${script}`) },
    { toolName: 'read', status: 'success', result: expect.stringContaining('"nobody"') },
    {
      toolName: 'edit',
      status: 'success',
      fileChanges: [{ filePath: script, status: 'modified', additions: 2, deletions: 1 }],
    },
    {
      toolName: 'bash',
      status: 'success',
      result: 'Hello Ada',
      fileChanges: [{ filePath: join(project, 'out.txt'), status: 'added', additions: 1 }],
    },
    ...['read', 'write', 'bash'].map((toolName) => ({
      toolName,
      status: 'error',
      error: expect.stringContaining(`解析路径: ${OUTSIDE_FILE}`),
    })),
  ])

  // This call can't finish, since the host ends under it; its rejection is swallowed so that it
  // doesn't fail the run.
  void page.evaluate(() => korvane.sendMessage('Never end.')).catch(() => {})
  // The command writes this file after setting its trap, so from here on it ignores SIGTERM.
  await expect.poll(() => existsSync(join(home.folder, 'endless'))).toBe(true)
  expect(await host.end('SIGTERM')).toBe(0)
  // A command deaf to SIGTERM must be gone as well.
  await expect.poll(() => home.processes()).toEqual([])
})
