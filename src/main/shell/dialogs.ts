/*
 * Asks the user for folders, files or a save path through the dialogs of the system. The three
 * exported functions build one kind of request, and `choose` hands it to the platform's variant,
 * which runs an external program or script and turns its output into a list of paths. An empty
 * list means that the user cancelled, while a dialog that could not be shown throws. On Linux a
 * variant may also answer undefined, which lets the next program have its turn.
 */
import { homedir } from 'node:os'
import path from 'node:path'
import { isDirectory } from '#main/base/files.ts'
import type { FileDialogOptions } from './desktop-shell.ts'
import { type ProgramResult, runPowerShell, runSystemProgram } from './system-program.ts'

export async function selectFolder(
  options: { title?: string; defaultPath?: string } = {},
): Promise<string | undefined> {
  // A cancelled dialog gives an empty list, so `folder` is then undefined.
  const [folder] = await choose({ kind: 'folder', ...options })
  return folder
}

export function selectFiles(options: FileDialogOptions & { multiple?: boolean } = {}): Promise<string[]> {
  return choose({ kind: 'files', ...options })
}

export async function selectSavePath(options: FileDialogOptions = {}): Promise<string | undefined> {
  const [file] = await choose({ kind: 'save', ...options })
  return file
}

interface DialogRequest extends FileDialogOptions {
  kind: 'folder' | 'files' | 'save'
  multiple?: boolean
}

/** The chosen paths; none when the user cancelled. */
function choose(request: DialogRequest): Promise<string[]> {
  if (process.platform === 'darwin') return chooseOnMac(request)
  if (process.platform === 'win32') return chooseOnWindows(request)
  return chooseOnLinux(request)
}

/** Splits the proposed path into the folder to begin in, when it exists, and the proposed file name. */
function startingPoint({ kind, defaultPath }: DialogRequest): { folder?: string; name?: string } {
  if (!defaultPath) return {}
  // An existing folder is taken whole, whatever the kind. For a folder dialog a path that doesn't
  // exist is dropped, as its last part would be no file name.
  if (kind === 'folder' || isDirectory(defaultPath)) {
    return isDirectory(defaultPath) ? { folder: path.resolve(defaultPath) } : {}
  }
  const folder = path.dirname(defaultPath)
  const name = path.basename(defaultPath)
  // `/home/ada/agent.zip` gives the folder `/home/ada` and the name `agent.zip`. A bare
  // `agent.zip` has the dirname `.`, which exists, so without the test for an absolute path the
  // dialog would begin in the host's working folder.
  return path.isAbsolute(defaultPath) && isDirectory(folder) ? { folder, name } : { name }
}

async function chooseOnLinux(request: DialogRequest): Promise<string[]> {
  const dialogs = [chooseWithZenity, chooseWithKdialog]
  if (process.env.XDG_CURRENT_DESKTOP?.includes('KDE')) dialogs.reverse()
  for (const dialog of dialogs) {
    const paths = await dialog(request)
    // An empty list is truthy, so a cancelled dialog ends the loop here and the user isn't asked
    // again by the other program.
    if (paths) return paths
  }
  throw new Error('没有可用的文件对话框程序，请安装 zenity 或 kdialog（例如：sudo apt-get install zenity）')
}

/**
 * File names may contain line feeds and also `|`, zenity's default separator, so a longer text
 * parts the paths.
 */
const ZENITY_SEPARATOR = '/korvane-next-path/'

async function chooseWithZenity(request: DialogRequest): Promise<string[] | undefined> {
  const { kind, title = 'Korvane', filters = [], multiple } = request
  const { folder = homedir(), name = '' } = startingPoint(request)
  const options = ['--file-selection', `--title=${title}`, `--separator=${ZENITY_SEPARATOR}`]
  // Without a name the path keeps its final slash, as in `/home/ada/`, which makes zenity begin
  // inside that folder instead of selecting it in its parent.
  options.push(`--filename=${path.join(folder, '/', name)}`)
  if (kind === 'folder') options.push('--directory')
  if (kind === 'save') options.push('--save', '--confirm-overwrite')
  if (multiple) options.push('--multiple')
  for (const filter of filters) {
    // A bar parts the name from the patterns, so bars in the name become spaces. `Images` with
    // `png` gives `Images | *.png *.PNG`.
    options.push(
      `--file-filter=${filter.name.replaceAll('|', ' ')} | ${patterns(filter.extensions).join(' ')}`,
    )
  }
  const result = await runSystemProgram('zenity', options)
  return result && readChosen(result, ZENITY_SEPARATOR)
}

async function chooseWithKdialog(request: DialogRequest): Promise<string[] | undefined> {
  const { kind, title = 'Korvane', filters = [], multiple } = request
  const { folder = homedir(), name = '' } = startingPoint(request)
  const options = [`--title=${title}`]
  // `--separate-output` prints one path on each line, which fits the line feed used as separator
  // below.
  if (multiple) options.push('--multiple', '--separate-output')
  // The mode, the starting path and the filter must follow in this order, because kdialog takes
  // the last two by position.
  options.push(
    { folder: '--getexistingdirectory', files: '--getopenfilename', save: '--getsavefilename' }[kind],
  )
  // It would take quotation marks for the limits of several names.
  options.push(path.join(folder, name.replaceAll('"', "'")))
  // Each filter takes one line, such as `Images (*.png *.PNG)`.
  if (kind !== 'folder' && filters.length > 0) {
    options.push(
      filters.map((filter) => `${filter.name} (${patterns(filter.extensions).join(' ')})`).join('\n'),
    )
  }
  const result = await runSystemProgram('kdialog', options)
  return result && readChosen(result, '\n')
}

/** Both programs end with 1 when the user cancels, but also when they find no desktop. */
function readChosen({ exitCode, output, errorOutput }: ProgramResult, separator: string): string[] {
  // One final line feed belongs to the program's output and not to the last path. Empty parts are
  // dropped, so empty output gives an empty list.
  if (exitCode === 0) return output.replace(/\n$/, '').split(separator).filter(Boolean)
  if (exitCode === 1 && !/cannot open display/i.test(errorOutput)) return []
  throw new Error(`无法打开文件对话框: ${errorOutput.trim() || exitCode}`)
}

/** File names end in capitals as well. */
function patterns(extensions: string[]): string[] {
  return extensions.flatMap((extension) =>
    extension === '*' ? ['*'] : [`*.${extension.toLowerCase()}`, `*.${extension.toUpperCase()}`],
  )
}

/**
 * The request arrives as a JSON argument, so its texts are never part of the script. `concat`
 * makes a list of a single path as well as of several. Error -128 is the user's cancel and answers
 * an empty list; other errors make the program fail.
 */
const MAC_SCRIPT = `
function run([json]) {
  const request = JSON.parse(json)
  const application = Application.currentApplication()
  application.includeStandardAdditions = true
  application.activate()
  const options = {}
  if (request.title) options.withPrompt = request.title
  if (request.folder) options.defaultLocation = Path(request.folder)
  if (request.kind === 'save' && request.name) options.defaultName = request.name
  if (request.extensions) options.ofType = request.extensions
  if (request.multiple) options.multipleSelectionsAllowed = true
  const choose = { folder: 'chooseFolder', files: 'chooseFile', save: 'chooseFileName' }[request.kind]
  try {
    return JSON.stringify([].concat(application[choose](options)).map(String))
  } catch (error) {
    if (error.errorNumber === -128) return '[]'
    throw error
  }
}`

async function chooseOnMac(request: DialogRequest): Promise<string[]> {
  const extensions = request.filters?.flatMap((filter) => filter.extensions)
  // `extensions` is set only for choosing files, and not when a filter allows `*`. Left undefined,
  // it is dropped from the JSON, and the script then sets no `ofType`.
  const values = {
    ...request,
    ...startingPoint(request),
    extensions: request.kind === 'files' && !extensions?.includes('*') ? extensions : undefined,
  }
  return readJson(
    await runSystemProgram('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, JSON.stringify(values)]),
  )
}

/**
 * The output is set to UTF-8 so that file names in other scripts survive. The topmost owner keeps
 * the dialog above other windows. `-InputObject` keeps a single path in an array; through a pipe
 * it would become a bare string, which `readJson` would pass on as if it were a list.
 */
const WINDOWS_SCRIPT = `
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
Add-Type -AssemblyName System.Windows.Forms
$request = $env:KORVANE_DIALOG | ConvertFrom-Json
if ($request.kind -eq 'folder') {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $request.title
  $dialog.SelectedPath = $request.folder
} else {
  if ($request.kind -eq 'save') { $dialog = New-Object System.Windows.Forms.SaveFileDialog }
  else { $dialog = New-Object System.Windows.Forms.OpenFileDialog; $dialog.Multiselect = [bool]$request.multiple }
  $dialog.Title = $request.title
  $dialog.InitialDirectory = $request.folder
  $dialog.FileName = $request.name
  $dialog.Filter = $request.filter
}
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
$paths = @()
if ($dialog.ShowDialog($owner) -eq 'OK') {
  if ($request.kind -eq 'folder') { $paths = @($dialog.SelectedPath) } else { $paths = @($dialog.FileNames) }
}
ConvertTo-Json -Compress -InputObject $paths`

async function chooseOnWindows(request: DialogRequest): Promise<string[]> {
  // Names and patterns alternate between bars, as in `Images|*.png;*.jpg`, so a bar within a name
  // would shift the pairs. One spelling of each extension is enough, as Windows ignores case here.
  const filter = request.filters
    ?.map(
      ({ name, extensions }) =>
        `${name.replaceAll('|', ' ')}|${extensions.map((end) => `*.${end}`).join(';')}`,
    )
    .join('|')
  const values = { ...request, ...startingPoint(request), filter }
  return readJson(await runPowerShell(WINDOWS_SCRIPT, { KORVANE_DIALOG: JSON.stringify(values) }))
}

function readJson(result: ProgramResult | undefined): string[] {
  // The scripts report a cancel as an empty list with exit code 0, so any other code, or no result
  // at all, is a failure.
  if (result?.exitCode !== 0) throw new Error(`无法打开文件对话框: ${result?.errorOutput.trim()}`)
  return JSON.parse(result.output) as string[]
}
