import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { APP_VERSION } from '#shared/constants/app-info.ts'

/** Where new versions come from. */
export interface Releases {
  findLatest(): Promise<{ version: string; isNewer: boolean }>
  download(version: string, onProgress: (percent: number) => void): Promise<void>
  /** Puts the downloaded version in the running one's place. */
  install(version: string): Promise<void>
}

/** Korvane runs in its users' clones: a release is a tag such as `v1.6.0` of the repository they cloned. */
export function findGitReleases(clone: string): Releases | undefined {
  if (!existsSync(path.join(clone, '.git'))) return undefined
  return {
    async findLatest() {
      const tags = await runGit(clone, ['ls-remote', '--tags', '--refs', 'origin', 'v*'])
      const versions = [...tags.matchAll(/refs\/tags\/v(\d+\.\d+\.\d+)$/gm)].map(
        (match) => match[1] as string,
      )
      const version = [APP_VERSION, ...versions].sort(compareVersions).at(-1) as string
      return { version, isNewer: compareVersions(version, APP_VERSION) > 0 }
    },
    async download(version, onProgress) {
      const tag = `refs/tags/v${version}`
      await runGit(clone, ['fetch', '--progress', '--no-tags', 'origin', `+${tag}:${tag}`], (progress) => {
        const percent = /Receiving objects: +(\d+)%/.exec(progress)?.[1]
        if (percent) onProgress(Number(percent))
      })
    },
    async install(version) {
      // Changes of the user's own are kept, or stop it.
      await runGit(clone, ['merge', '--ff-only', `refs/tags/v${version}`])
    },
  }
}

function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map((version) => version.split('.').map(Number)) as [number[], number[]]
  const place = left.findIndex((number, index) => number !== right[index])
  return place < 0 ? 0 : left[place]! - (right[place] ?? 0)
}

const GIT_ENVIRONMENT = {
  // What it tells is read below, whatever the user's language.
  LC_ALL: 'C',
  // It would ask for passwords in the terminal, or in a window that opens at every start. Stored ones still work.
  GIT_TERMINAL_PROMPT: '0',
  GIT_ASKPASS: '',
  GCM_INTERACTIVE: 'never',
  GIT_SSH_COMMAND: `${process.env.GIT_SSH_COMMAND || 'ssh'} -o BatchMode=yes`,
}

async function runGit(
  folder: string,
  values: string[],
  onProgress?: (text: string) => void,
): Promise<string> {
  const env = { ...process.env, ...GIT_ENVIRONMENT }
  const git = spawn('git', values, { cwd: folder, env, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
  let messages = ''
  git.stderr.setEncoding('utf8').on('data', (part: string) => {
    messages = `${messages}${part}`.slice(-1000)
    onProgress?.(part)
  })
  const ended = new Promise<number | null>((resolve, reject) => {
    git.on('error', reject)
    git.on('close', resolve)
  })
  const [exitCode, output] = await Promise.all([ended, text(git.stdout)])
  if (exitCode !== 0) {
    throw new Error(/^(?:fatal|error): (.+)$/m.exec(messages)?.[1] ?? `git ${values[0]}: ${exitCode}`)
  }
  return output
}
