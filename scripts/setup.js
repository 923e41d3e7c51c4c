// Sets up whatever is missing or outdated. Plain JavaScript without packages: the first time, it runs on whatever
// Node.js the machine has. Its argument says what comes next: start, which it does itself, test or dev.
import { execFileSync, execSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import module from 'node:module'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const windows = process.platform === 'win32'
process.chdir(fileURLToPath(new URL('..', import.meta.url)))
/** The Node.js that runs everything of ours; it comes as a package. */
const ownNode = resolve('node_modules/node/bin', windows ? 'node.exe' : 'node')
const purpose = process.argv[2]

installPackages()
if (Number.parseInt(process.versions.node, 10) >= 24) {
  if (purpose !== 'dev') buildPage()
  await installSystemPackages()
  if (purpose === 'start') await start()
} else {
  continueWithOwnNode()
}

/** In this very process: another one would take its time. */
async function start() {
  module.enableCompileCache(resolve('node_modules/.cache/host'))
  await import('../src/main/index.ts')
}

function continueWithOwnNode() {
  const successor = spawn(ownNode, process.argv.slice(1), { stdio: 'inherit' })
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP']))
    process.on(signal, () => successor.kill(signal))
  successor.on('exit', (code) => process.exit(code ?? 1))
}

function installPackages() {
  // npm writes this file last, so an interrupted installation lacks it.
  const installed = statSync('node_modules/.package-lock.json', { throwIfNoEntry: false })
  if (installed && installed.mtimeMs >= statSync('package-lock.json').mtimeMs) return

  if (windows && process.execPath.toLowerCase().startsWith(resolve('node_modules').toLowerCase())) {
    // Windows can't replace a running program, and this one is among the packages.
    stop('The packages are outdated. Run: npm ci')
  }
  console.log('Installing packages…')
  const env = { ...process.env, ONNXRUNTIME_NODE_INSTALL: 'skip' }
  try {
    execSync('npm ci --include=dev --no-audit --no-fund --loglevel=error', { stdio: 'inherit', env })
  } catch {
    stop('The packages could not be installed; npm says why above.')
  }
  if (!existsSync(ownNode))
    stop("Node.js 24 is missing: npm's setting ignore-scripts must be off. Then run: npm ci")
}

function buildPage() {
  const stamp = 'dist/.sources'
  const sources = describeSources()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return

  console.log('Building the page…')
  try {
    execFileSync(ownNode, ['node_modules/vite/bin/vite.js', 'build', '--logLevel=warn'], { stdio: 'inherit' })
  } catch {
    stop('The page could not be built.')
  }
  writeFileSync(stamp, sources)
}

/** Changes whenever a file changes from which the page is built. */
function describeSources() {
  const hash = createHash('sha256')
  for (const folder of ['src/renderer', 'src/shared', 'src/types']) {
    for (const file of readdirSync(folder, { recursive: true, withFileTypes: true })) {
      if (file.isDirectory() || file.name.includes('.test.')) continue
      add(join(file.parentPath, file.name))
    }
  }
  for (const file of ['package.json', 'package-lock.json', 'vite.config.ts']) add(file)
  return hash.digest('hex')

  /** @param {string} path */
  function add(path) {
    const { size, mtimeMs } = statSync(path)
    hash.update(`${path} ${size} ${mtimeMs}\n`)
  }
}

/** Does so as root on Debian. Elsewhere the program itself says which browser to install. */
async function installSystemPackages() {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  const packages = []
  if (!(await hasBrowser())) {
    packages.push('chromium', 'chromium-sandbox', 'fonts-noto-cjk', 'fonts-noto-color-emoji')
  }
  // They choose files and copy images.
  if (purpose === 'start' && process.env.DISPLAY) {
    packages.push(...['zenity', 'xclip'].filter((program) => !existsSync(`/usr/bin/${program}`)))
  }
  // The tests open the window on a display of their own.
  if (purpose === 'test' && !existsSync('/usr/bin/Xvfb')) packages.push('xvfb')
  // The text search is tested with it and without.
  if (purpose === 'test' && !existsSync('/usr/bin/rg')) packages.push('ripgrep')
  // Agent packages are exchanged with the system's own programs.
  if (purpose === 'test') {
    packages.push(...['zip', 'unzip'].filter((program) => !existsSync(`/usr/bin/${program}`)))
  }
  if (packages.length === 0) return

  console.log(`Installing ${packages.join(', ')}…`)
  const command = `apt-get update -qq && apt-get install -qq --no-install-recommends ${packages.join(' ')}`
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  try {
    execSync(command, { stdio: ['ignore', 'ignore', 'inherit'], env })
  } catch {
    console.error(`They could not be installed; apt-get says why above. The command was: ${command}`)
  }
}

async function hasBrowser() {
  if (existsSync('/usr/bin/chromium')) return true
  const { findBrowser } = await import('../src/main/shell/window/find-browser.ts')
  try {
    findBrowser()
    return true
  } catch {
    return false
  }
}

/**
 * @param {string} message
 * @returns {never}
 */
function stop(message) {
  console.error(message)
  process.exit(1)
}
