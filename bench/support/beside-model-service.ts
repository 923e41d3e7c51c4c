import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isMainThread, parentPort, Worker } from 'node:worker_threads'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'

export interface Surroundings {
  home: string
  /** The model service's address. */
  url: string
  /** Its thread. */
  service: Worker
  /** The host's own log is silent. */
  print(text: string): void
}

/** The same clock in all threads. */
export const now = () => performance.timeOrigin + performance.now()

/**
 * Measures in a home folder of its own, whose model is a stand-in. That has a thread of its own, as it would elsewhere:
 * the benchmark runs there once more, and comes no further than this call.
 */
export async function measureBesideModelService(
  answer: Parameters<typeof startModelServer>[0],
  measure: (surroundings: Surroundings) => Promise<void>,
): Promise<void> {
  if (!isMainThread) {
    const { url } = await startModelServer(answer)
    parentPort?.postMessage(url)
    return
  }
  const print = console.log
  console.log = console.warn = () => {}
  const home = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
  process.env.HOME = process.env.USERPROFILE = home
  const service = new Worker(process.argv[1]!)
  try {
    const [url] = (await once(service, 'message')) as [string]
    const provider = { providerType: 'custom', providerId: 'custom', providerName: 'custom' }
    const model = { baseUrl: `${url}/v1`, modelId: 'bench', apiKey: 'key', contextWindow: 1_000_000 }
    SystemConfigStore.getInstance().saveModelConfigProfiles([{ ...provider, ...model }])
    await measure({ home, url, service, print })
  } finally {
    await service.terminate()
    SystemConfigStore.resetInstance()
    rmSync(home, { recursive: true, force: true })
  }
}
