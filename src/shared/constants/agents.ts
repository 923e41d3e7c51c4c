/** The tab that is always open. */
export const MAIN_TAB_ID = 'default'

/** The connector by which outside customers reach agents. */
export const CUSTOMER_SERVICE_ID = 'smart-kf'

/** In UTF-16 units. */
export const MAX_WORK_PROMPT_LENGTH = 10_000

export const DEFAULT_AGENT_NAME = 'Korvane'
/** The default agent name of older versions. */
export const FORMER_AGENT_NAME = 'brenic'
