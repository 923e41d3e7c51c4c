/**
 * Makes identifiers from a prefix, the time in milliseconds and, for messages, steps and tasks, up
 * to seven random characters in base 36. Executions, plans and tabs go without the random part. No
 * state is kept between calls, so a caller who needs tabs told apart must pass the counter.
 */
function randomPart(length = 7): string {
  return Math.random()
    .toString(36)
    .slice(2, 2 + length)
}

export function generateId(prefix = 'id'): string {
  return `${prefix}-${Date.now()}-${randomPart()}`
}

export function generateMessageId(): string {
  return generateId('msg')
}

export function generateUserMessageId(): string {
  return generateId('user-msg')
}

export function generateStepId(): string {
  return generateId('step')
}

export function generateTaskId(): string {
  return generateId('task')
}

/** Without a random part: two made within one millisecond are equal. */
export function generateTimestampId(prefix = 'id'): string {
  return `${prefix}-${Date.now()}`
}

/** The counter keeps tabs apart that are made within one millisecond. */
export function generateTabId(counter?: number): string {
  const id = generateTimestampId('tab')
  return counter === undefined ? id : `${id}-${counter}`
}

export function generateExecutionId(purpose: string): string {
  return generateTimestampId(purpose)
}

export function generatePlanId(): string {
  return generateTimestampId('plan')
}

export function generateShortId(length = 8): string {
  // The random text can be shorter than asked: 0.5 is `0.i` in base 36, which gives `i0000000`.
  return randomPart(length).padEnd(length, '0')
}

export function generateUUID(): string {
  return crypto.randomUUID()
}
