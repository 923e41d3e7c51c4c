/*
 * Checks when the README is served as a page, what HTML the Markdown renderer gives, and that
 * hostile text stays inert in the finished page. The first two parts are tables of cases; the last
 * renders a full page and inspects its script.
 */
import { expect, it, test } from 'vitest'
import { renderAgentApiReadmePage, shouldRenderReadmeHtml } from './readme-page.ts'
import { renderMarkdown } from './render-markdown.ts'

// The columns are format, then Accept, the reverse of the call's arguments. A known format wins
// over Accept, whereas json leaves the choice to it.
test.each([
  ['MD', 'text/html', false],
  ['html', 'text/plain', true],
  [undefined, '*/*', false],
  ['json', 'TEXT/HTML;q=0', true],
  [['html', 'html'], undefined, false],
])('format %j with Accept %j gives a page: %j', (format, accept, isPage) => {
  expect(shouldRenderReadmeHtml(accept, format)).toBe(isPage)
})

it.each([
  ['a\nb **c**\r\n\r\nd', '<p>a b <strong>c</strong></p>\n<p>d</p>'],
  ['##### five', '<p>##### five</p>'],
  ['- a\n  - b\ntext\n1. c', '<ul>\n<li>a</li>\n<li>b</li>\n<p>text</p>\n</ul>\n<ol>\n<li>c</li>\n</ol>'],
  ['> a\n> `b`\n---', '<blockquote>a <code>b</code></blockquote>\n<hr>'],
  ['[a](https://b.example/?c=1&d) [e](/f)', expect.stringContaining('href="https://b.example/?c=1&amp;d"')],
  ['[e](/f)', '<p>[e](/f)</p>'],
  ['a | b\n--|--', '<p>a | b --|--</p>'],
  ['a | b\n:--- | ---\nc', expect.stringContaining('<th>b</th></tr></thead><tbody></tbody>')],
  ['a | b\n---|---\n| c |', expect.stringContaining('<td>c</td><td></td>')],
  ['  1. a\n\n    b\n \nc', expect.stringContaining('<code>1. a\n\n  b\n </code></pre></div>\n<p>c</p>')],
  ['```\n<b>\n\n# x', expect.stringContaining('<span>text</span>')],
  ['```\n<b>\n\n# x', expect.stringContaining('<code>&lt;b&gt;\n\n# x</code>')],
])('%j', (markdown, html) => {
  // toEqual is needed because some expected values are stringContaining matchers, which toBe would
  // compare by identity.
  expect(renderMarkdown(markdown).html).toEqual(html)
})

it('gives each heading an anchor of its own, and routes a badge', () => {
  const { html, toc } = renderMarkdown(
    '# 用途\n## GET /v1/agent/:agentId/history\n### 用途\n#### `a_b` & [c](d)',
  )
  // The level 1 heading is missing from the list but still takes its anchor, so the second 用途 gets
  // -2.
  expect(toc).toEqual([
    { level: 2, id: 'get-v1agentagentidhistory', text: 'GET /v1/agent/:agentId/history' },
    { level: 3, id: '用途-2', text: '用途' },
    { level: 4, id: 'ab-c', text: 'ab & c' },
  ])
  expect(html).toContain('class="endpoint"><span class="method get">GET</span><code>/v1/agent/')
})

it('puts nothing into the page that could act there', () => {
  const bad = `</script><script>"'x`
  const options = { version: bad, environment: bad, title: bad }
  const markdown = `${bad}\n# ${bad}\n${bad} | b\n---|---\n\n\`\`\`${bad}\n${bad}`
  // These are no URL at all, a scheme other than http, and a valid host with a hostile path.
  for (const baseUrl of [bad, 'ftp://a.example', `https://a.example/${bad}`]) {
    const page = renderAgentApiReadmePage({ ...options, markdown, baseUrl })
    const scripts = page.split('<script>').slice(1)
    expect(scripts).toHaveLength(1)
    // new Function parses the script without running it, so broken quoting shows up as a throw.
    expect(() => new Function(scripts[0]!.split('</script>')[0]!)).not.toThrow()
    expect(page.includes('href="/v1/demo"')).toBe(!baseUrl.startsWith('https:'))
  }
})
