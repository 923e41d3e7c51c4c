import { once } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import type { ModelServer } from './model-server.ts'

export interface HostedGateway extends AsyncDisposable {
  /** Stands in for the gateway's origin of the build. */
  origin: string
  /** What the quota service was asked, the oldest first. */
  quotaQueries: Record<string, string>[]
}

/**
 * Starts a stand-in for the hosted gateway on the loopback address. `answerQuota` gives the quota service's answer: a
 * record, a text that is no JSON, or the status of a refusal. Everything else goes to the model server.
 */
export async function startHostedGateway(
  answerQuota: (query: Record<string, string>) => object | string | number,
  models?: ModelServer,
): Promise<HostedGateway> {
  const quotaQueries: Record<string, string>[] = []
  const server = createServer((incoming, response) => {
    const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://localhost')
    if (pathname === '/quota/query') {
      const query = Object.fromEntries(searchParams)
      quotaQueries.push(query)
      const answer = answerQuota(query)
      if (typeof answer === 'number') response.writeHead(answer).end()
      else response.end(typeof answer === 'string' ? answer : JSON.stringify(answer))
    } else if (models) {
      const { method, headers } = incoming
      const forwarded = request(`${models.url}${incoming.url}`, { method, headers }, (answer) => {
        response.writeHead(answer.statusCode ?? 500, answer.headers)
        // An answer that breaks off does so here too.
        pipeline(answer, response, () => {})
      })
      forwarded.on('error', () => response.destroy())
      incoming.pipe(forwarded)
    } else {
      response.writeHead(404).end()
    }
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${port}`,
    quotaQueries,
    async [Symbol.asyncDispose]() {
      server.close()
      server.closeAllConnections()
      await once(server, 'close')
    },
  }
}
