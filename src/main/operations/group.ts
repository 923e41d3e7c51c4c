import type { PageEvents } from '#main/gateway/page-events.ts'
import type { OperationInput } from '#transports/contracts/inputs.ts'
import type { OperationContext } from '#transports/contracts/operation-context.ts'
import type { OperationName } from '#types/channels.ts'
import type { OperationAnswer } from '#types/operation-answers.ts'

export interface HandlerContext extends OperationContext {
  /** Where messages sent by this call come from. */
  messageSource: 'desktop' | 'internal'
}

/** What the bodies need of the Gateway. */
export interface OperationGateway {
  readonly pageEvents: PageEvents
}

export interface GroupContext {
  /** Nothing before the main window exists, so ask on each call. */
  getGateway(): OperationGateway | undefined
}

/** The bodies of a family's operations, free of any transport. */
export type Group = {
  [Name in OperationName]?: (
    input: OperationInput<Name>,
    context: HandlerContext,
  ) => OperationAnswer<Name> | Promise<OperationAnswer<Name>>
}
