/**
 * What the callers of an operation send, and what they get. An operation without an answer type isn't served yet.
 */
export interface Operation<Input, Answer = never> {
  input: Input
  answer: Answer
}

/** For operations that need nothing from their callers. */
export type NoInput = Record<never, never>

export interface Failure {
  success: false
  /** A text for the user. */
  error: string
}

export type Result<Fields = unknown> = ({ success: true } & Fields) | Failure
