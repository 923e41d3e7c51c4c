/** Sent as a user message after a model error or an empty answer. */
export const AUTO_RETRY_CONTINUE_PROMPT =
  '刚才模型被中断了,判断没有完成的工作,继续完成,不要重复做已经做过的工作。遵循原始计划继续执行，不要重新展示执行计划。不要显示告诉用户你中断了，直接执行该执行的任务。'

/** Sent when the user presses the retry button of a model that has shown nothing for long. */
export const MANUAL_LONG_THINKING_RETRY_PROMPT =
  '刚才模型长时间没有可见输出,请判断没有完成的工作,继续完成,不要重复做已经做过的工作。遵循原始计划继续执行，不要重新展示执行计划。不要显示告诉用户你中断了，直接执行该执行的任务。'

/** Put behind the user's text in every model request. */
export const NO_TOOL_CALL_NOTICE = '注意，你没有真实调用工具，禁止假装调用直接输出幻觉结果'
