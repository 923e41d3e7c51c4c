/*
 * Serves the two pages of the API that are meant for reading: its reference and a page for trying
 * it. Both take the base URL from the request, so the addresses they show follow the way the
 * caller came in. Failures while rendering go to `respond`, which turns them into an error answer.
 */
import type { RequestHandler, Response } from 'express'
import { renderAgentApiDemoPage } from '#shared/agent-api/demo/demo-page.ts'
import { renderAgentApiReadmePage, shouldRenderReadmeHtml } from '#shared/agent-api/readme-page.ts'
import { renderAgentApiReadmeMarkdown } from '#shared/agent-api/readme-text.ts'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import type { AgentApiHost } from './host.ts'
import { log } from './request-log.ts'
import { respond } from './respond.ts'

/** The reference text, for programs as it is and for people as a page. */
export function serveReadme({ readme, getBaseUrl }: AgentApiHost): RequestHandler {
  return respond('INTERNAL_ERROR', (request, context, response) => {
    const baseUrl = getBaseUrl(request)
    const values = { ...readme, version: APP_VERSION, baseUrl }
    const markdown = renderAgentApiReadmeMarkdown(values)
    // Set for both forms, because one URL gives either by the `Accept` header and a cache must
    // keep them apart.
    response.vary('Accept')
    if (shouldRenderReadmeHtml(request.headers.accept, request.query.format)) {
      log(context, '✅ 返回HTML 页面')
      sendPage(response, renderAgentApiReadmePage({ ...values, markdown }))
    } else {
      log(context, '✅ 返回Markdown 原文')
      // Sent as plain text, so a browser shows the Markdown as it is.
      response.type('text/plain; charset=utf-8').send(markdown)
    }
  })
}

/** Lets people try the API by hand. */
export function serveDemo({ getBaseUrl }: AgentApiHost): RequestHandler {
  return respond('INTERNAL_ERROR', (request, context, response) => {
    log(context, '✅ 返回测试页面')
    sendPage(response, renderAgentApiDemoPage(getBaseUrl(request)))
  })
}

/** Not inside another page, which could lead the user's clicks. */
function sendPage(response: Response, html: string): void {
  // The header has to be set before `send`, which finishes the response.
  response
    .set('Content-Security-Policy', "frame-ancestors 'none'")
    .type('text/html; charset=utf-8')
    .send(html)
}
