import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: 'src/renderer',
  plugins: [react(), { name: 'first-paint', transformIndexHtml: { order: 'post', handler: holdFirstPaint } }],
  build: {
    outDir: '../../dist',
    emptyOutDir: true,
    target: 'chrome140',
    sourcemap: true,
    chunkSizeWarningLimit: 10_000,
  },
  server: { host: '127.0.0.1' },
})

/** Until the page has chosen its theme: a dark one would begin with a flash of light. */
function holdFirstPaint(html: string): string {
  return html.replace('<script type="module" crossorigin', '$& blocking="render"')
}
