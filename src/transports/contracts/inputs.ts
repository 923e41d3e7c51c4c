import { arr, bool, obj, opt, type Properties, type Static, str, unknown } from '@earendil-works/pi-schema'
import type { OperationName } from '#types/channels.ts'

// Every schema lets fields through that it doesn't name: clients of other versions may send them.

const input = <const Fields extends Properties>(fields: Fields) => obj(fields, { open: true })

const objectInput = input({})

/** Inputs that must be exact before the operation may run. */
export const inputSchemas = {
  'message:send': input({
    content: str({ minLength: 1 }),
    sessionId: opt(str()),
    displayContent: opt(str()),
    clearHistory: opt(bool()),
    isSupplementary: opt(bool()),
    userMessageId: opt(str()),
    attachmentPaths: opt(arr(str())),
  }),
  'message:stop': input({ sessionId: opt(str()) }),
  'tab:create': input({ title: opt(str()) }),
  'tab:close': input({ tabId: str({ minLength: 1 }) }),
} satisfies { [Name in OperationName]?: unknown }

/** Inputs that the operations judge themselves: only the types of the fields are checked. */
export const compatibilityInputs = {
  'tab:get-all': objectInput,
  'tab:switch': input({ tabId: opt(str()), loadHistory: opt(bool()), activate: opt(bool()) }),
  'model-config:get': objectInput,
  'model-config:profiles:get': objectInput,
  'model-config:profiles:save': input({ profiles: opt(arr(objectInput)) }),
  'name-config:get': objectInput,
  'name-config:save-user-name': input({ userName: opt(str()) }),
  'app-setting:save': input({ key: opt(str()), value: opt(unknown()), baseValue: opt(str()) }),
  'app-setting:get': input({ key: opt(str()) }),
} satisfies { [Name in OperationName]?: unknown }

type Schemas = typeof compatibilityInputs & typeof inputSchemas

/** The window sends what it likes, so a body may rely on this type only for what it can bear to be wrong. */
export type OperationInput<Name extends OperationName> = Name extends keyof Schemas
  ? Static<Schemas[Name]>
  : never
