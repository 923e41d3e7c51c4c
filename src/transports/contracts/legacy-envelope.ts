import { OPERATIONS as O, type OperationName } from '#types/channels.ts'

const connectorOperations = Object.values(O).filter((name) => name.startsWith('connector:'))

/** The window receives the answers of these operations inside one more record, with `success` and `data`. */
export const legacyEnvelopeMethods: ReadonlySet<OperationName> = new Set([
  ...connectorOperations,
  O.GET_MODEL_CONFIG,
  O.SAVE_MODEL_CONFIG,
  O.GET_MODEL_CONFIG_PROFILES,
  O.SAVE_MODEL_CONFIG_PROFILES,
])
