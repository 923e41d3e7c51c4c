/** The folders of several search paths, each once: the first one that holds a program decides which one runs. */
export function mergePaths(
  searchPaths: (string | undefined)[],
  platform: NodeJS.Platform = process.platform,
): string {
  const isWindows = platform === 'win32'
  const delimiter = isWindows ? ';' : ':'
  const folders = new Map<string, string>()
  for (const folder of searchPaths.flatMap((searchPath) => searchPath?.split(delimiter) ?? [])) {
    const key = isWindows ? folder.toLowerCase() : folder
    if (folder && !folders.has(key)) folders.set(key, folder)
  }
  return [...folders.values()].join(delimiter)
}
