import { isHarmlessAwkProgram, isHarmlessJqFilter, isHarmlessSedScript } from './scripts.ts'

/** What customers' agents may start, and with what. Anything that isn't listed here is refused. */
export interface Program {
  /** What runs in its place, without its options. */
  insteadOf?: 'cat'
  /** Letters of the options without a value. */
  flags?: string
  /** Letters of the options with a value, which is never the name of a file. */
  values?: string
  /** Long options; those that end in `=` have a value. */
  long?: readonly string[]
  /** `-R` follows links, where `-r` does the same without. */
  followsLinks?: boolean
  /** Words with a dash are text like all others. */
  hasNoOptions?: boolean
  /** `-20` is an option too. */
  hasNumberOption?: boolean
  /** The first operand is no file unless the option of this letter gave it. */
  script?: { option?: string; isHarmless: (text: string) => boolean }
  operands: Operands
  /** Programs that take files read their input anyway. */
  readsInput?: boolean
}

type Operands =
  /** With `defaultsToFolder`, the current folder is meant when none is named. */
  | { kind: 'files'; most?: number; defaultsToFolder?: boolean }
  | { kind: 'text'; isAllowed: (text: string) => boolean; least?: number }

const FILES: Operands = { kind: 'files' }
const FOLDERS: Operands = { kind: 'files', defaultsToFolder: true }
const NONE: Operands = { kind: 'files', most: 0 }
const ANY_TEXT: Operands = { kind: 'text', isAllowed: () => true }
const HOST: Operands = { kind: 'text', isAllowed: (text) => /^[\w:][\w.:-]*$/.test(text), least: 1 }

const anyScript = () => true

const PAGER: Program = { insteadOf: 'cat', flags: 'eEFiIMnNqRsSX', operands: FILES }
const HEAD: Program = {
  flags: 'qv',
  values: 'cn',
  long: ['bytes=', 'lines=', 'quiet', 'verbose'],
  hasNumberOption: true,
  operands: FILES,
}

export const PROGRAMS: Readonly<Record<string, Program>> = {
  cat: { flags: 'AbeEnstTuv', long: ['number', 'show-all'], operands: FILES },
  head: HEAD,
  tail: HEAD,
  less: PAGER,
  more: PAGER,

  ls: {
    flags: '1aAbBcCdfFgGhiklmnopqQrRsStuUvxX',
    long: [
      ...['all', 'almost-all', 'color', 'color=', 'full-time', 'human-readable', 'recursive', 'reverse'],
      'sort=',
    ],
    operands: FOLDERS,
  },
  pwd: { flags: 'LP', operands: NONE },
  tree: {
    flags: 'aACdDfFghinNpQrstuv',
    values: 'ILP',
    long: ['dirsfirst', 'du', 'filelimit=', 'noreport', 'prune'],
    operands: FOLDERS,
  },
  du: {
    flags: 'abchkmsSx',
    values: 'd',
    long: ['all', 'apparent-size', 'human-readable', 'max-depth=', 'summarize', 'total'],
    operands: FOLDERS,
  },
  df: { flags: 'ahHiklmPT', long: ['human-readable', 'total'], operands: FILES },

  grep: {
    flags: 'abcEFGhHilLnoPqrRsTvwxz',
    values: 'ABCem',
    long: [
      ...['after-context=', 'before-context=', 'color', 'color=', 'context=', 'count', 'exclude='],
      ...['exclude-dir=', 'extended-regexp', 'files-with-matches', 'fixed-strings', 'ignore-case'],
      ...['include=', 'invert-match', 'line-number', 'max-count=', 'no-filename', 'only-matching'],
      ...['perl-regexp', 'recursive', 'word-regexp'],
    ],
    followsLinks: true,
    hasNumberOption: true,
    script: { option: 'e', isHarmless: anyScript },
    operands: FILES,
  },
  awk: { values: 'Fv', script: { isHarmless: isHarmlessAwkProgram }, operands: FILES },
  sed: {
    flags: 'Enrsuz',
    values: 'e',
    long: ['quiet', 'regexp-extended', 'silent'],
    script: { option: 'e', isHarmless: isHarmlessSedScript },
    operands: FILES,
  },
  sort: {
    flags: 'bcCdfghiMnrRsuVz',
    values: 'kt',
    long: ['ignore-case', 'key=', 'numeric-sort', 'reverse', 'unique'],
    operands: FILES,
  },
  // It writes to a second file.
  uniq: {
    flags: 'cdDiuz',
    values: 'fsw',
    long: ['count', 'ignore-case', 'repeated'],
    operands: { kind: 'files', most: 1 },
  },
  wc: { flags: 'clLmw', long: ['bytes', 'chars', 'lines', 'words'], operands: FILES },
  cut: {
    flags: 'nsz',
    values: 'bcdf',
    long: ['characters=', 'complement', 'delimiter=', 'fields=', 'output-delimiter='],
    operands: FILES,
  },
  tr: { flags: 'cCdst', readsInput: true, operands: ANY_TEXT },
  diff: {
    flags: 'abBcdeiqstTuwy',
    values: 'CUW',
    long: ['brief', 'color', 'color=', 'ignore-all-space', 'side-by-side', 'unified', 'unified='],
    operands: FILES,
  },

  // Without the sign, it would set the clock.
  date: {
    flags: 'IRu',
    values: 'd',
    long: ['date=', 'iso-8601', 'iso-8601=', 'rfc-3339=', 'utc'],
    operands: { kind: 'text', isAllowed: (text) => text.startsWith('+') },
  },
  whoami: { operands: NONE },
  uname: { flags: 'aimnoprsv', operands: NONE },
  hostname: { flags: 'AdfiIs', operands: NONE },
  uptime: { flags: 'ps', operands: NONE },
  which: { flags: 'a', operands: { kind: 'text', isAllowed: (text) => /^[\w+.][\w+.-]*$/.test(text) } },
  echo: { hasNoOptions: true, operands: ANY_TEXT },
  printf: { hasNoOptions: true, operands: ANY_TEXT },

  ping: { flags: '46nq', values: 'citwW', operands: HOST },
  dig: {
    flags: '46',
    values: 'ptx',
    operands: { kind: 'text', isAllowed: (text) => /^[+@]?[\w:][\w.:=-]*$/.test(text), least: 1 },
  },
  nslookup: {
    hasNoOptions: true,
    operands: { kind: 'text', isAllowed: (text) => /^(?:-type=)?[\w:][\w.:-]*$/.test(text), least: 1 },
  },
  traceroute: { flags: '46In', values: 'mqw', operands: HOST },

  jq: {
    flags: 'aceCjMnrRsS',
    long: ['compact-output', 'null-input', 'raw-input', 'raw-output', 'slurp', 'sort-keys', 'tab'],
    script: { isHarmless: isHarmlessJqFilter },
    operands: FILES,
  },
  base64: { flags: 'dD', values: 'bw', long: ['decode', 'wrap='], operands: FILES },
  md5: { flags: 'qr', values: 's', operands: FILES },
  shasum: { flags: 'bt', values: 'a', long: ['algorithm='], operands: FILES },
  file: { flags: 'bIiN', long: ['brief', 'mime', 'mime-encoding', 'mime-type'], operands: FILES },
  stat: { flags: 'lLx', values: 'c', long: ['format=', 'printf=', 'terse'], operands: FILES },
}

/** Tests of `find` by the number of values that they take. None of them starts, writes or deletes anything. */
export const FIND_TESTS: Readonly<Record<string, number>> = {
  ...listTests(0, 'a and o or not empty readable writable executable print print0 ls prune quit depth'),
  ...listTests(0, 'mount xdev true false daystart'),
  ...listTests(1, 'name iname path ipath wholename regex iregex regextype type size perm user group'),
  ...listTests(1, 'maxdepth mindepth links printf amin cmin mmin atime ctime mtime newermt newerct'),
}

function listTests(valueCount: number, names: string): Record<string, number> {
  return Object.fromEntries(names.split(' ').map((name) => [name, valueCount]))
}
