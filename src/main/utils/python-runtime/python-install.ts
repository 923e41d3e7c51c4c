import type { PythonCandidate } from './python-runtime.ts'

const MARKITDOWN_PACKAGE = 'markitdown[all]'
/** A mirror that is quick to reach from everywhere in China too. */
const MARKITDOWN_INDEX_URL = 'https://pypi.tuna.tsinghua.edu.cn/simple'

/** The program first. It is shown to the user, or run as the user wishes. */
export function getMarkitdownInstallCommand(candidate?: PythonCandidate): string[] | undefined {
  if (!candidate) return undefined
  const scope = candidate.virtualEnvironment ? [] : ['--user']
  const install = ['-m', 'pip', 'install', ...scope, MARKITDOWN_PACKAGE, '-i', MARKITDOWN_INDEX_URL]
  return [candidate.path, ...candidate.args, ...install]
}

/** As one types it into the system's shell. */
export function formatPythonCommand(command: string[], platform: NodeJS.Platform = process.platform): string {
  const quote = (word: string) =>
    platform === 'win32' ? `"${word.replaceAll('"', '\\"')}"` : `'${word.replaceAll("'", "'\\''")}'`
  return command.map((word) => (/[\s[\]"'\\]/.test(word) ? quote(word) : word)).join(' ')
}

export function getPythonInstallHint(platform: NodeJS.Platform = process.platform): string {
  if (platform === 'win32') return '请先安装 Python 3.10 或更高版本，并勾选加入 PATH，然后重新检查环境。'
  if (platform === 'darwin')
    return '请先安装 Python 3.10 或更高版本（推荐通过 Homebrew 或 Python 官网安装），然后重新检查环境。'
  return '请先安装 Python 3.10 或更高版本，然后重新检查环境。'
}
