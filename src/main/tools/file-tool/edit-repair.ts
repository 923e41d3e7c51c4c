/*
 * Mends a list of replacements in which exactly one oldText fails to stand at a single place in
 * the file. The file is read once, and finding the failed entry, building candidates and checking
 * the chosen one all work on that same text with its line ends unified. No match and several
 * matches lead to different questions, but share one request and one reading of the answer.
 * Refusals come back as a reason without edits, while errors from opening the file or asking the
 * model are thrown to the caller.
 */
import { requestSmartDecision } from '#main/tools/smart-decision/smart-decision-client.ts'
import { openAllowedFile } from '#main/utils/path-security.ts'
import { createLogger } from '#shared/utils/logger.ts'
import {
  buildDuplicateOccurrencesCandidates,
  buildEditCandidates,
  type EditCandidate,
} from './edit-candidates.ts'
import { type EditReplacement, findOccurrences, unifyLineEnds } from './text-edits.ts'

const logger = createLogger('File Tool')

const CONFIDENCE_THRESHOLD = 0.6
const MAX_DESCRIPTION = 4000
const MAX_DUPLICATE_TEXT = 2000
/** Comparing all lines of a larger file would hold up the host. */
const MAX_FILE_BYTES = 4 * 1024 * 1024

export interface EditRepair {
  /** Why there are no edits, or which candidate they hold. */
  reason: string
  edits?: EditReplacement[]
}

/** What the decision model is asked about one failed replacement. */
interface RepairQuestion {
  candidates: EditCandidate[]
  instructions: string
  /** The lines in front of the candidates. */
  facts: string[]
}

/**
 * Lets the decision model choose which part of the file a failed replacement meant. It writes no text itself: it
 * chooses among parts of the file, and a part that isn't unique is refused.
 */
export async function optimizeEditParamsWithVad(
  edits: readonly EditReplacement[],
  file: string,
  signal?: AbortSignal,
): Promise<EditRepair> {
  const text = await readText(file)
  if (text === undefined) return { reason: '目标文件不存在，无法进行智能优化' }
  const wanted = edits.map(({ oldText, newText }) => ({ oldText: unifyLineEnds(oldText), newText }))
  const places = wanted.map(({ oldText }) => findOccurrences(text, oldText))
  // Both no match and several matches count as failed. Places found 1, 0 and 1 times give [1], and
  // 2, 1 and 0 times give [0, 2].
  const failedIndexes = places.flatMap((found, index) => (found.length === 1 ? [] : index))
  logger.info('EDIT_REPAIR_START', { path: file, editCount: edits.length, failedIndexes })

  const reject = (cause: string, reason: string, details: object): EditRepair => {
    logger.warn('EDIT_REPAIR_REJECT', { path: file, reason: cause, ...details })
    return { reason }
  }
  // One decision settles one replacement, so a second failed index ends the attempt. The list can
  // also be empty, when the edit failed for a reason other than its matches, and then there is
  // nothing to choose either.
  const [targetIndex, ...others] = failedIndexes
  if (targetIndex === undefined || others.length > 0) {
    return reject('failed-index-count', '仅支持对一个未匹配 oldText 进行智能优化', { failedIndexes })
  }
  const target = wanted[targetIndex]!
  const count = places[targetIndex]!.length
  const isDuplicate = count > 0
  const { candidates, facts, instructions } = isDuplicate
    ? askWhichPlace(text, target, count, findNeighbourLines(text, places, targetIndex))
    : askWhatWasMeant(text, target)
  if (candidates.length === 0) {
    return isDuplicate
      ? reject(
          'no-unique-context-candidates',
          `oldText 在文件中出现 ${count} 次，扩展上下文后仍未能生成唯一片段`,
          { targetIndex },
        )
      : reject('no-local-candidates', '未找到可供 Vad 选择的本地候选片段', { targetIndex })
  }

  // Names count from 1, so candidate_2 stands for candidates[1]. Only the description shown to the
  // model is cut; the candidate's own oldText stays whole for the check and the edit.
  const choices = Object.fromEntries(
    candidates.map(({ description }, index) => [
      `candidate_${index + 1}`,
      description.slice(0, MAX_DESCRIPTION),
    ]),
  )
  const { answers } = await requestSmartDecision(
    {
      state: [`文件：${file}`, ...facts, JSON.stringify(choices)].join('\n'),
      questions: {
        edit_candidate: {
          type: 'choice',
          instructions,
          criteria: { ...choices, none: '没有足够把握的候选' },
        },
      },
    },
    signal,
  )
  const { selected, confidence } = readDecision(answers)
  logger.info('VAD_DECISION', {
    path: file,
    targetIndex,
    isDuplicateScenario: isDuplicate,
    selected,
    confidence,
  })

  // The answer "none", an empty choice and any other wording give no number and end here. A number
  // outside the list, such as candidate_0, gets through but finds no candidate below.
  const number = /^candidate_(\d+)$/.exec(selected)?.[1]
  if (number === undefined) return reject('invalid-decision', 'Vad 未选择可靠的编辑候选', { selected })
  const candidate = candidates[Number(number) - 1]
  // The choice is counted again in the text, because a replacement needs exactly one place and the
  // model's answer proves nothing about that.
  if (!candidate || findOccurrences(text, candidate.oldText).length !== 1) {
    const reason = isDuplicate
      ? 'Vad 选中的候选片段在文件中不唯一，已拒绝自动编辑'
      : 'Vad 候选不是文件中的唯一片段，已拒绝自动编辑'
    return reject('candidate-not-unique', reason, { selected })
  }
  // The threshold holds only for text that wasn't found: 0.59 is refused and 0.6 passes. A missing
  // confidence becomes NaN, for which this comparison is false, so it passes too.
  if (!isDuplicate && confidence < CONFIDENCE_THRESHOLD) {
    return reject('low-confidence', `Vad 候选置信度过低（${confidence}）`, { selected, confidence })
  }
  logger.info('EDIT_REPAIR_ACCEPT', { path: file, targetIndex, selected, confidence })
  const { oldText, newText } = candidate
  // Puts the candidate into a copy at the failed index. The caller's list is unchanged, and the
  // other replacements keep their order and their original line ends.
  return { reason: `Vad 已选择 ${selected}`, edits: edits.with(targetIndex, { oldText, newText }) }
}

async function readText(path: string): Promise<string | undefined> {
  await using file = await openAllowedFile(path)
  // The size is checked before the content is loaded, so a larger file never gets into memory
  // here. A file of exactly 4 MiB is still read.
  if ((await file.stat()).size > MAX_FILE_BYTES) return undefined
  return unifyLineEnds((await file.readFile()).toString())
}

/** The lines, counted from 1, of the nearest replacements on either side that stand at one place. */
function findNeighbourLines(text: string, places: number[][], targetIndex: number): (number | undefined)[] {
  const isOnly = (found: number[]) => found.length === 1
  return [places.slice(0, targetIndex).findLast(isOnly), places.slice(targetIndex + 1).find(isOnly)].map(
    (found) => found && text.slice(0, found[0]).split('\n').length,
  )
}

function askWhatWasMeant(text: string, edit: EditReplacement): RepairQuestion {
  return {
    candidates: buildEditCandidates(text, edit),
    instructions: '选择与原始 oldText 最匹配的候选片段；无法确定时选择 none。',
    facts: [
      '原始 oldText 未精确匹配。请从以下本地候选中选择唯一一个最符合原始 oldText 的片段。只能选择候选，不要生成新文本。',
      '原始 oldText：',
      edit.oldText.slice(0, MAX_DESCRIPTION),
      '候选：',
    ],
  }
}

function askWhichPlace(
  text: string,
  edit: EditReplacement,
  count: number,
  [precedingLine, followingLine]: (number | undefined)[],
): RepairQuestion {
  return {
    candidates: buildDuplicateOccurrencesCandidates(text, edit, precedingLine, followingLine),
    instructions:
      '用户需要将 oldText 替换为 newText。由于 oldText 在文件中重复出现多次，请结合 newText 中的变量名、函数和业务逻辑，选择用户真正想要替换的那一处代码位置。如果无法确定，请选 none。',
    facts: [
      `目标：用户正在编辑该文件。原 oldText 在文件中重复出现了 ${count} 次，需要确定具体的修改位置。`,
      '',
      '【原始 oldText】：',
      edit.oldText.slice(0, MAX_DUPLICATE_TEXT),
      '',
      '【待替换的 newText】：',
      edit.newText.slice(0, MAX_DUPLICATE_TEXT),
      '',
      '【各出现位置的扩展唯一候选】：',
    ],
  }
}

/** Without a confidence the choice counts as sure. */
function readDecision(answers: unknown): { selected: string; confidence: number } {
  // Missing answers or a missing entry end as an empty choice, which the caller refuses, rather
  // than as a thrown error.
  const { edit_candidate } = (answers ?? {}) as Record<string, { choice?: unknown; confidence?: unknown }>
  const { choice, confidence } = edit_candidate ?? {}
  return { selected: typeof choice === 'string' ? choice : '', confidence: Number(confidence) }
}
