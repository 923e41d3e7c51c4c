import { type ReadProgramOutput, readProgramOutput } from '#main/base/program-output.ts'

const QUERY_TIMEOUT = 5_000

/** The texts stored under some names of a key, in the key's order. Fails when there is no such key. */
export async function readRegistryValues(
  key: string,
  names: string[],
  readOutput: ReadProgramOutput = readProgramOutput,
): Promise<string[]> {
  const output = await readOutput('reg', ['query', key], { timeout: QUERY_TIMEOUT })
  const line = new RegExp(`^[ \\t]*(?:${names.join('|')})[ \\t]+REG_\\w+[ \\t]+(.*)$`, 'gim')
  return [...output.matchAll(line)].flatMap(([, value]) => value?.trim() || [])
}
