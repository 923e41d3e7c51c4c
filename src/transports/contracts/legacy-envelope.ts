import { OPERATIONS, type OperationName } from '#types/channels.ts'
import type { EnvelopedOperation } from '#types/operations.ts'

const isConnectorOperation = (name: OperationName) => name.startsWith('connector:')

/** The window receives the answers of these operations inside one more record, with `success` and `data`. */
export const legacyEnvelopeMethods: ReadonlySet<OperationName> = new Set<EnvelopedOperation>([
  ...(Object.values(OPERATIONS).filter(isConnectorOperation) as EnvelopedOperation[]),
  'model-config:get',
  'model-config:save',
  'model-config:profiles:get',
  'model-config:profiles:save',
])
