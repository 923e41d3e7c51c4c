// Fails when an import of src points to a higher layer, or to a package that only one folder may know.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Lowest first. Folders may import from their own row and from those before it. */
const HOST = [
  ['types'],
  ['shared'],
  ['transports'],
  ['main/base'],
  ['main/shell', 'main/database', 'main/agent-loop'],
  ['main/model-quota', 'main/config'],
  ['main/utils', 'main/browser', 'main/billing', 'main/prompts', 'main/tools', 'main/scheduled-tasks'],
  ['main/customer-sandbox'],
  ['main/session', 'main/context', 'main/tab-auto-title.ts'],
  ['main/agent-runtime'],
  ['main/gateway', 'main/gateway-tab', 'main/gateway-message', 'main/notifications', 'main/connectors'],
  ['main/gateway-service', 'main/agent-api'],
  ['main/operations'],
  ['main/ipc', 'main/app'],
  ['main/index.ts'],
]
/**
 * Files under `renderer/` are checked against these rows alone. `main` isn't among them, so
 * importing it from the page is a fault, and of `transports` only the routes file is open to it.
 */
const PAGE = [['types'], ['shared', 'transports/http/routes.ts'], ['renderer']]

/** Packages that only this folder imports. */
const OWN_PACKAGES = { 'main/agent-loop': ['@earendil-works/pi-agent-core', '@earendil-works/pi-ai'] }

/**
 * Finds `from '…'`, `import '…'` and `import('…')`, with single quotes only.
 */
const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*'([^']+)'/g

function findFaults(file: string): string[] {
  const layers = file.startsWith('renderer/') ? PAGE : HOST
  // The row's index, or -1 if no row holds the path: `main/session/session-manager.ts` is in row 8
  // of `HOST`, `main/base/session-message.ts` in row 3.
  const layerOf = (path: string) => layers.findIndex((row) => row.some((part) => contains(part, path)))
  const layer = layerOf(file)
  if (layer < 0) return [`src/${file}: its folder has no layer. Give it one in scripts/check-layers.ts.`]

  const imported = [...readFileSync(join('src', file), 'utf8').matchAll(IMPORT)].map(([, path = '']) => path)
  return imported.flatMap((path) => {
    for (const [owner, packages] of Object.entries(OWN_PACKAGES)) {
      // `contains` also catches subpaths of a package, such as its name followed by `/something`.
      if (packages.some((name) => contains(name, path)) && !contains(owner, file)) {
        return `src/${file} imports ${path}, which only src/${owner} may know.`
      }
    }
    // Goes on only with relative paths and `#` paths other than `#package…` and `#test…`. Packages
    // and Node's own modules have no layer.
    if (!/^(#(?!package|test)|\.)/.test(path)) return []
    // Both forms become paths below `src`: `#main/base/a.ts` loses its `#`, and `../base/a.ts` in
    // `main/session/b.ts` also becomes `main/base/a.ts`.
    const target = path.startsWith('#') ? path.slice(1) : join(dirname(file), path).replaceAll('\\', '/')
    const targetLayer = layerOf(target)
    // The same row is allowed. A target without a layer is reported too, since -1 fails the first
    // test.
    return targetLayer >= 0 && targetLayer <= layer
      ? []
      : `src/${file} imports ${target}, which lies above it: see the layers in docs/architecture.md.`
  })
}

/**
 * The added slash keeps `main/gateway` from claiming files of `main/gateway-tab`.
 */
function contains(folder: string, path: string): boolean {
  return path === folder || path.startsWith(`${folder}/`)
}

/**
 * Rows are written with forward slashes, so Windows paths are converted before anything is
 * compared. Tests may import across layers and are left out.
 */
const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
const faults = files.toSorted().flatMap(findFaults)
for (const fault of faults) console.error(fault)
process.exitCode = faults.length > 0 ? 1 : 0
