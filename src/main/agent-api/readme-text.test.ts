/*
 * Holds the rendered reference against the code: the routes of a real router, the table of error
 * statuses, and the values passed in. A route or code that is added without its description fails
 * here.
 */
import { expect, it } from 'vitest'
import { renderAgentApiReadmeMarkdown } from '#shared/agent-api/readme-text.ts'
import { ERROR_STATUS_MAP } from './errors.ts'
import type { AgentApiHost } from './host.ts'
import { createAgentApiRouter } from './router.ts'

const text = renderAgentApiReadmeMarkdown({
  version: '9.8.7',
  baseUrl: 'https://a.example/korvane',
  environment: 'here',
  connectionNotes: [],
  tokenInstructions: ['ask'],
  callbackProtocols: 'gopher',
})

it('describes the routes and error codes that there are', () => {
  // An empty host will do, since the handlers are built but not called. Layers made by `use` have
  // no `route` and drop out.
  const routes = createAgentApiRouter({} as AgentApiHost).stack.flatMap(({ route }) =>
    route ? route.stack.map(({ method }) => `${method.toUpperCase()} /v1${route.path}`) : [],
  )
  const described = [...text.matchAll(/^## ([A-Z]+ \/.+)$/gm)].map(([, route]) => route)
  expect(described).toEqual(expect.arrayContaining(routes.filter((route) => !route.endsWith('favicon.ico'))))
  // Together with the line above, this also rules out headings for routes that don't exist.
  expect(described).toHaveLength(15)

  const codes = [...text.matchAll(/^\| (\d+) \| `([A-Z_]+)`/gm)].map(([, status, code]) => [
    code,
    Number(status),
  ])
  expect(Object.fromEntries(codes)).toEqual(ERROR_STATUS_MAP)
})

it('has commands that a shell and the service can read, for the address that was asked', () => {
  const bodies = [...text.matchAll(/-d '([^']*)'/g)].map(([, body]) => JSON.parse(body as string))
  expect(bodies).toContainEqual({ agentName: expect.any(String) })
  expect(text.match(/https?:\S+\/v1/g)?.filter((url) => url !== 'https://a.example/korvane/v1')).toEqual([])
  // Splitting counts occurrences: the version stands in the text twice, the callback protocols
  // once.
  expect(['9.8.7', 'gopher'].map((value) => text.split(value).length - 1)).toEqual([2, 1])
})
