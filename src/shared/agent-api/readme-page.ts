/*
 * Chooses between a web page and plain text for the API's written contract, and builds that page
 * as one HTML string. The Markdown passes through renderMarkdown, which returns both the body and
 * the heading list for the side menu. Styles and script are placed inline, and the script fetches
 * the raw text again when the reader copies it. Nothing here keeps state between calls.
 */
import { escapeAttribute, escapeHtml, serializeForInlineScript } from './escape-html.ts'
import { PAGE_BASE_STYLES } from './page-base-styles.ts'
import { README_PAGE_STYLES } from './readme/page-styles.ts'
import { renderMarkdown } from './render-markdown.ts'

export interface ReadmePageOptions {
  markdown: string
  version: string
  /**
   * Shown in the header as given, but used for links after normalizeHttpBaseUrl has accepted it.
   */
  baseUrl: string
  environment: string
  title?: string
}

/** People get a page, programs the text itself. What the address asks for goes first. */
export function shouldRenderReadmeHtml(acceptHeader: string | undefined, format: unknown): boolean {
  // A format that is not a string, such as an array from a repeated query parameter, counts as not
  // given.
  const wanted = typeof format === 'string' ? format.toLowerCase() : ''
  // This must come before the Accept check: a browser that opens `?format=text` still sends
  // `text/html` and would otherwise get the page.
  if (['text', 'txt', 'md', 'markdown', 'raw'].includes(wanted)) return false
  // An unknown format such as `pdf` falls through to the Accept header. Comparing with `true`
  // turns a missing header into false.
  return wanted === 'html' || acceptHeader?.toLowerCase().includes('text/html') === true
}

export function renderAgentApiReadmePage({
  markdown,
  version,
  baseUrl,
  environment,
  title = 'Korvane Agent API',
}: ReadmePageOptions): string {
  const { html, toc } = renderMarkdown(markdown)
  const base = normalizeHttpBaseUrl(baseUrl)
  const rawUrl = `${base}/v1/readme?format=text`
  // Levels 1 to 3 go into the menu. The ids must be those that renderMarkdown puts on its
  // headings, or the links and the scroll marking find no target.
  const links = toc
    .filter(({ level }) => level < 4)
    .map(({ level, id, text }) => `<a class="level-${level}" href="#${id}">${escapeHtml(text)}</a>`)
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="description" content="Korvane Agent API 接口说明">
<title>${escapeHtml(title)} · 接口文档</title>
<style>${PAGE_BASE_STYLES}${README_PAGE_STYLES}</style>
</head>
<body>
<header>
<span class="brand" aria-hidden="true">KV</span>
<div class="name">
<strong>${escapeHtml(title)}</strong>
<small>${escapeHtml(`v${version} · ${environment} · ${baseUrl}`)}</small>
</div>
<nav aria-label="文档操作">
<a href="${escapeAttribute(`${base}/v1/demo`)}" title="测试接口"><i aria-hidden="true">▶</i><span>测试接口</span></a>
<a href="${escapeAttribute(rawUrl)}" title="原始文本"><i aria-hidden="true">&lt;/&gt;</i><span>原始文本</span></a>
<button type="button" id="copy-markdown" title="复制 Markdown"><i aria-hidden="true">⧉</i><span>复制 Markdown</span></button>
</nav>
</header>
<div class="columns">
<aside>
<input type="search" id="filter" placeholder="筛选目录" aria-label="筛选目录">
<h2>文档目录</h2>
<nav id="toc" aria-label="文档目录">
${links.join('\n')}
</nav>
<p class="machines">Agent / 脚本读取原文：<code>GET /v1/readme?format=text</code>或请求头<code>Accept: text/plain</code></p>
</aside>
<main>
${html}
</main>
</div>
<div id="toast" role="status" hidden>已复制</div>
<script>
const RAW_URL = ${serializeForInlineScript(rawUrl)}
${README_PAGE_SCRIPT}</script>
</body>
</html>
`
}

/** The empty text, which makes links relative, for everything but a web address. */
function normalizeHttpBaseUrl(baseUrl: string): string {
  const url = URL.parse(baseUrl)
  return url && /^https?:$/.test(url.protocol) ? url.href.replace(/\/$/, '') : ''
}

/**
 * Runs after the `RAW_URL` line in the same script element and needs the ids and `.code` blocks
 * above it. Being a template literal, it would need its backslashes, backticks and `${` escaped.
 * The observer watches a band from 80px below the top down to 30% of the window's height, 80 to
 * 300px in a window of 1000px. When no heading enters it, the last mark stays. Hashes are
 * percent-encoded, so ids are decoded for lookup and encoded for comparison.
 */
const README_PAGE_SCRIPT = `
const toast = document.getElementById('toast')
const links = [...document.querySelectorAll('#toc a')]
let toastTimer

function showToast(text) {
  toast.textContent = text
  toast.hidden = false
  clearTimeout(toastTimer)
  toastTimer = setTimeout(() => { toast.hidden = true }, 1600)
}

document.getElementById('copy-markdown').addEventListener('click', async () => {
  try {
    const response = await fetch(RAW_URL, { headers: { Accept: 'text/plain' } })
    if (!response.ok) throw new Error(response.statusText)
    await navigator.clipboard.writeText(await response.text())
    showToast('Markdown 已复制')
  } catch {
    showToast('复制失败，请打开原始文本')
  }
})

for (const button of document.querySelectorAll('.code button')) {
  button.addEventListener('click', async () => {
    try {
      await navigator.clipboard.writeText(button.closest('.code').querySelector('code').textContent)
      button.textContent = '已复制'
      setTimeout(() => { button.textContent = '复制' }, 1200)
    } catch {
      showToast('复制失败')
    }
  })
}

document.getElementById('filter').addEventListener('input', ({ target }) => {
  const query = target.value.trim().toLowerCase()
  for (const link of links) link.hidden = !link.textContent.toLowerCase().includes(query)
})

const observer = new IntersectionObserver((entries) => {
  const [top] = entries
    .filter((entry) => entry.isIntersecting)
    .sort((a, b) => a.boundingClientRect.top - b.boundingClientRect.top)
  if (!top) return
  for (const link of links) link.classList.toggle('active', link.hash === '#' + encodeURIComponent(top.target.id))
}, { rootMargin: '-80px 0px -70% 0px' })
for (const link of links) {
  const heading = document.getElementById(decodeURIComponent(link.hash.slice(1)))
  if (heading) observer.observe(heading)
}
`
