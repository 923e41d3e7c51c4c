/** Some answers reach the desktop inside one more record. */
export function unwrapResultData<Answer>(
  answer: Answer,
): Answer extends { data: infer Data } ? Data : Answer {
  const { data } = (answer ?? {}) as { data?: unknown }
  return (data ?? answer ?? {}) as ReturnType<typeof unwrapResultData<Answer>>
}
