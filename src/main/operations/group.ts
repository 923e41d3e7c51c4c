import type { OperationContext } from '#transports/contracts/operation-context.ts'
import type { OperationName } from '#types/channels.ts'
import type { OperationAnswer, OperationInput } from '#types/operations.ts'

export interface HandlerContext extends OperationContext {
  /** Where messages sent by this call come from. */
  messageSource: 'desktop' | 'internal'
}

/** The bodies of a family's operations, free of any transport. Callers may leave out any field. */
export type Group = {
  [Name in OperationName]?: (
    input: Partial<OperationInput<Name>>,
    context: HandlerContext,
  ) => OperationAnswer<Name> | Promise<OperationAnswer<Name>>
}
