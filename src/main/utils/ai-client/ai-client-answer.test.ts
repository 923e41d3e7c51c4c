/*
 * Checks the readers of AI answers against small hand-made answers in each of the four formats.
 * Each test is a table whose rows name the format, the answer and the expected outcome. The tables
 * cover the text, the token counts, and the diagnosis of answers that hold no text.
 */
import { expect, test } from 'vitest'
import type { ModelApiType } from '#types/config.ts'
import {
  type AiAnswer,
  describeEmptyAiResponse,
  readAnswerText,
  readAnswerUsage,
} from './ai-client-answer.ts'

test('the text is joined from the parts that hold the answer', () => {
  // Reasoning and refusals add nothing, and a part without text counts as empty. The `content` of
  // a tool call's input does count as text, which gives the "b" in the Anthropic row. Of several
  // choices only the first is read.
  const cases: [ModelApiType, AiAnswer, string][] = [
    [
      'google-generative-ai',
      { candidates: [{ content: { parts: [{ text: 'a' }, {}, { text: 'b' }] } }] },
      'ab',
    ],
    [
      'anthropic-messages',
      {
        content: [
          { type: 'thinking', text: 'hm' },
          { type: 'text', text: 'a' },
          { type: 'tool_use', input: { content: 'b' } },
          { type: 'tool_use', input: {} },
        ],
      },
      'ab',
    ],
    [
      'openai-responses',
      {
        output: [
          { type: 'reasoning', content: [{ type: 'output_text', text: 'hm' }] },
          { type: 'message', content: [{ type: 'output_text', text: 'a' }, { type: 'refusal' }] },
          { type: 'message', content: [{ type: 'output_text', text: 'b' }] },
        ],
      },
      'ab',
    ],
    ['openai-completions', { choices: [{ message: { content: 'a' } }, { message: { content: 'b' } }] }, 'a'],
    ['openai-completions', { choices: [{ message: { content: null } }] }, ''],
  ]
  for (const [apiType, answer, text] of cases) expect(readAnswerText(answer, apiType)).toBe(text)
})

test('the usage counts cached input once', () => {
  // In the first row 100 + 400 + 50 give 550 input tokens, and with 20 output tokens the missing
  // total becomes 570. A reported total is taken as it is, even the 7 that is less than its input.
  // For chat completions a missing total stays 0.
  const cases: [ModelApiType, AiAnswer, [number, number, number]][] = [
    [
      'anthropic-messages',
      {
        usage: {
          input_tokens: 100,
          cache_read_input_tokens: 400,
          cache_creation_input_tokens: 50,
          output_tokens: 20,
        },
      },
      [550, 20, 570],
    ],
    ['openai-responses', { usage: { input_tokens: 1000, output_tokens: 30 } }, [1000, 30, 1030]],
    ['openai-responses', { usage: { input_tokens: 1000, total_tokens: 7 } }, [1000, 0, 7]],
    ['openai-completions', { usage: { prompt_tokens: 5, completion_tokens: 2 } }, [5, 2, 0]],
    [
      'google-generative-ai',
      { usageMetadata: { promptTokenCount: 5, candidatesTokenCount: 2, totalTokenCount: 9 } },
      [5, 2, 9],
    ],
    ['openai-completions', {}, [0, 0, 0]],
  ]
  for (const [apiType, answer, counts] of cases) {
    // `Object.values` follows the order in which the fields are written, so each returned object
    // must list prompt, completion and total in this order.
    expect(Object.values(readAnswerUsage(answer, apiType))).toEqual(counts)
  }
})

test('an answer without text is explained, and whether asking again could help', () => {
  // The last column is `fatal`. A finish by `length`, an upstream error, a refusal, a block reason
  // or a reason for incompleteness sets it; an ordinary end such as `stop` or `end_turn` doesn't.
  // The order of the findings is part of the expected text.
  const cases: [ModelApiType, AiAnswer, string, boolean][] = [
    [
      'openai-completions',
      {
        choices: [{ finish_reason: 'length', message: { content: '' } }],
        usage: { completion_tokens: 64 },
      },
      'choices=1; finish_reason=length; 输出tokens=64',
      true,
    ],
    ['openai-completions', { choices: [{ finish_reason: 'stop' }] }, 'choices=1; finish_reason=stop', false],
    [
      'openai-completions',
      { choices: [{ message: { reasoning_content: 'hmm', tool_calls: [{}], refusal: 'No.' } }] },
      'choices=1; 仅返回思维链(3字); 仅返回工具调用; 命中拒答(refusal)',
      true,
    ],
    [
      'openai-completions',
      { error: { code: 429, message: 'see https://api.example/limits?key=secret' } },
      '上游错误=429 see [外部地址]; choices=0',
      true,
    ],
    [
      'openai-responses',
      {
        status: 'incomplete',
        incomplete_details: { reason: 'max_output_tokens' },
        output_text: 'Hi',
        output: [{ type: 'reasoning' }, { type: 'message', content: [{ type: 'refusal', refusal: 'No.' }] }],
      },
      'status=incomplete; 未完成原因=max_output_tokens; output_text 有内容但未被解析; output=reasoning,message; 内容块=refusal; 命中拒答(refusal)',
      true,
    ],
    [
      'anthropic-messages',
      { content: [{}, { type: 'thinking' }], stop_reason: 'end_turn' },
      'content=?,thinking; stop_reason=end_turn',
      false,
    ],
    ['anthropic-messages', { content: 'text' } as unknown as AiAnswer, 'content=空', false],
    [
      'google-generative-ai',
      { promptFeedback: { blockReason: 'SAFETY' }, usageMetadata: { candidatesTokenCount: 0 } },
      'candidates=无; blockReason=SAFETY; 输出tokens=0',
      true,
    ],
  ]
  // The row with a plain string as `content` must not throw: it is treated like an empty list. In
  // the Google row a count of 0 output tokens is still reported, since 0 is a number and not a
  // missing value.
  for (const [apiType, answer, summary, fatal] of cases) {
    expect(describeEmptyAiResponse(answer, apiType)).toEqual({ summary, fatal })
  }
})
