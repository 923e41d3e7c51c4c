/*
 * Changes an existing file by exact replacements and tries once more with mended ones if that
 * fails. Arguments are first brought into one shape, then each attempt checks the list, reads the
 * bytes, applies all replacements and writes the result within changeFile. A failed attempt
 * becomes a message instead of an exception, which lets the first failure lead to a repair and the
 * second to the answer. A cancel is the exception: it is thrown on at each stage, so that it
 * neither starts a repair nor looks like a failed edit.
 */
import { isUtf8 } from 'node:buffer'
import { existsSync } from 'node:fs'
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { resolveMutationPath } from '#main/tools/mutation-path.ts'
import { openAllowedFile } from '#main/utils/path-security.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { changeFile } from './change-file.ts'
import { optimizeEditParamsWithVad } from './edit-repair.ts'
import { normalizeToolParams } from './file-arguments.ts'
import { applyEdits, type EditReplacement } from './text-edits.ts'
import { writeAllowedFile } from './write-allowed-file.ts'

const logger = createLogger('File Tool')

export type EditParams = {
  /** May be missing in a call whose text of edits can't be read. */
  path?: string
  /** A text is what couldn't be read. */
  edits: EditReplacement[] | string
}

const EditReplacementSchema = {
  type: 'object',
  required: ['oldText', 'newText'],
  properties: {
    oldText: { type: 'string', description: '要替换的原始文本，必须在文件中唯一匹配' },
    newText: { type: 'string', description: '替换后的新文本' },
  },
}

/**
 * Wider than what an edit needs: path isn't required and edits may be a text. Such calls reach
 * execute, which answers them with a failure of its own wording.
 */
const RecoverableEditSchema = {
  type: 'object',
  required: ['edits'],
  properties: {
    path: { type: 'string', description: '文件路径；正常调用必须提供' },
    edits: {
      anyOf: [
        { type: 'array', items: EditReplacementSchema, description: '一个或多个精确文本替换' },
        { type: 'string', description: '兼容格式：被模型错误序列化的 edits JSON 数组字符串' },
      ],
    },
  },
}

/** Relative paths start from the folder. */
export function createEditTool(workspaceDir: string): AgentTool<EditParams> {
  return {
    name: 'edit',
    label: 'Edit',
    description:
      '用精确文本替换修改已有文件。每个 oldText 必须与原文完全一致，并且在文件中只出现一次；所有替换都针对修改前的原文，互不重叠。同一文件的多处修改请放在一次调用中。',
    parameters: RecoverableEditSchema,
    prepareArguments: prepareEditArguments,
    async execute(toolCallId, params, signal) {
      const { path, edits } = params
      if (!path) return describeFailure('缺少 path 参数')
      const file = resolveMutationPath(path, workspaceDir)
      /** Answers why it failed, if it did. Only a cancel is thrown. */
      const tryEdit = async (edits: EditParams['edits']) => {
        try {
          const change = () => editFile(file, edits, signal)
          return { fileChange: await changeFile(toolCallId, path, file, change) }
        } catch (error) {
          // Must come before the error is turned into a message, or a cancelled call would go on
          // to ask the model for a repair.
          signal?.throwIfAborted()
          return { failure: getErrorMessage(error) }
        }
      }
      const about = { toolCallId, path: file }
      logger.info('EDIT_START', { ...about, editCount: Array.isArray(edits) ? edits.length : 0 })

      let outcome = await tryEdit(edits)
      let details: ToolResult['details'] = {}
      if (outcome.failure !== undefined) {
        logger.warn('EDIT_INITIAL_FAILURE', { ...about, error: outcome.failure })
        const repaired = await repairEdits(file, edits, signal)
        // Without a repair the first failure stands. With one, the outcome of the second attempt
        // replaces it, success or not, and the details name the optimizer in both cases.
        if (repaired) {
          outcome = await tryEdit(repaired)
          details = { editOptimizedBy: 'vad-beta' }
          const failed = outcome.failure !== undefined
          logger.info('EDIT_RETRY_RESULT', { ...about, optimizedByVad: true, failed })
        }
      }
      const { fileChange, failure } = outcome
      if (failure !== undefined) return describeFailure(failure, details)
      return {
        content: [{ type: 'text', text: `✅ 已修改文件: ${path}` }],
        details: { ...details, success: true, fileChange },
      }
    },
  }
}

/** Some models write a single replacement without a list. */
function prepareEditArguments(args: unknown): EditParams {
  const params = normalizeToolParams(args)
  // Aliases such as old_string have been renamed by now. A pair beside a list is added behind its
  // entries, so { path, edits: [a], oldText, newText } becomes two replacements. Edits that are
  // still a text are dropped in favour of the pair.
  if (params?.oldText === undefined || params.newText === undefined) return params as EditParams
  const { oldText, newText, edits, ...rest } = params
  return { ...rest, edits: [...(Array.isArray(edits) ? edits : []), { oldText, newText }] }
}

function describeFailure(reason: string, details: ToolResult['details'] = {}): ToolResult {
  return {
    content: [{ type: 'text', text: `❌ 编辑失败: ${reason}` }],
    details: { ...details, success: false, error: reason },
    isError: true,
  }
}

async function editFile(file: string, edits: EditParams['edits'], signal?: AbortSignal): Promise<void> {
  if (!Array.isArray(edits) || edits.length === 0) throw new Error('edits 必须是非空的替换列表')
  if (!existsSync(file)) throw new Error(`文件不存在: ${file}`)
  const bytes = await readBytes(file)
  // The new text is put in as UTF-8 bytes. In a file of another encoding these would be read as
  // different characters, whereas ASCII has the same bytes in UTF-8 and in the many encodings that
  // extend ASCII.
  if (!isUtf8(bytes) && edits.some(({ newText }) => /[^\0-\x7F]/.test(newText))) {
    throw new Error('文件不是 UTF-8 编码，newText 只能包含 ASCII 字符')
  }
  // With a character for each byte, whatever isn't replaced stays as it is in any encoding.
  const toBytes = (text: string) => Buffer.from(text).toString('latin1')
  const edited = applyEdits(
    bytes.toString('latin1'),
    edits.map(({ oldText, newText }) => ({ oldText: toBytes(oldText), newText: toBytes(newText) })),
  )
  // The last point at which a cancel leaves the file as it was, since the signal isn't passed on
  // to the write.
  signal?.throwIfAborted()
  await writeAllowedFile(file, Buffer.from(edited, 'latin1'))
}

async function readBytes(file: string): Promise<Buffer> {
  await using handle = await openAllowedFile(file)
  return await handle.readFile()
}

async function repairEdits(
  file: string,
  edits: EditParams['edits'],
  signal?: AbortSignal,
): Promise<EditReplacement[] | undefined> {
  // Edits that are still a text have no oldText to look for, so the failure of the first attempt
  // is kept.
  if (!Array.isArray(edits)) return undefined
  try {
    const repair = await optimizeEditParamsWithVad(edits, file, signal)
    if (!repair.edits) logger.warn('EDIT_REPAIR_NOT_APPLIED', { path: file, reason: repair.reason })
    return repair.edits
  } catch (error) {
    // A repair is optional, so its errors are only logged and the first failure is answered. A
    // cancel still has to reach the caller.
    signal?.throwIfAborted()
    logger.warn('Vad edit 优化失败，保留原始 edit 结果:', error)
    return undefined
  }
}
