const FAILURE_LINE = /^❌[^\S\n]*\*\*(?:模型调用失败|模型无响应)\*\*(?:\([^)\n]*\))?[^\S\n]*[:：](.+)/m

/** Why the model failed for good, if the answer tells so: the runtime writes it there in a line of its own. */
export function getTerminalTaskFailure(response: string): string | undefined {
  return FAILURE_LINE.exec(response)?.[1]?.trim() || undefined
}
