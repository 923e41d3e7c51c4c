/*
 * Covers how a model and key select an analysis mode, how answers and errors are recognised as a
 * missing image, which URLs belong to the domain, and how the marker lines are asked for and
 * removed. Most cases are tables whose rows differ in one detail that tips the result.
 */
import { expect, test } from 'vitest'
import { KORVANE_DOMAIN } from './config/endpoints.ts'
import {
  buildImageAnalysisPrompt,
  IMAGE_ANALYSIS_OUTPUT_CONTRACT,
  isImageTransportError,
  isImageUnrecognizedResponse,
  isKorvaneOwnedBaseUrl,
  isNativeImageAnalysisMode,
  KORVANE_DOMESTIC_MEDIA_KEY_PREFIX,
  resolveMediaAnalysisMode,
  stripImageAnalysisMarkers,
} from './image-analysis.ts'

// The order of the checks matters: `Claude-via-gpt` contains two known names and the first check
// wins. The key prefix counts after no model name has matched.
test.each([
  ['Claude-via-gpt', '', 'anthropic'],
  ['gpt-image-2', '', 'gpt'],
  [' DeepSeek-Chat ', '', 'deepseek'],
  ['deepseek-reasoner', '', undefined],
  ['deepseek-reasoner', ` ${KORVANE_DOMESTIC_MEDIA_KEY_PREFIX}1`, 'domestic'],
  [undefined, undefined, undefined],
])('the model %j with the key %j has the mode %s', (modelId, apiKey, mode) => {
  expect(resolveMediaAnalysisMode({ modelId, apiKey })).toBe(mode)
})

test('only models that see images themselves are native', () => {
  const modes = [undefined, 'domestic', 'grok'] as const
  expect(modes.map(isNativeImageAnalysisMode)).toEqual([false, false, true])
})

// The negative marker wins even beside the positive one, which in turn overrules refusal wording.
// The repeated full stops push a refusal past 400 characters, so it counts as a description. The
// patterns know the straight apostrophe but not the curly one.
test.each([
  ['', false],
  ['IMAGE_RECEIVED\nIMAGE_NOT_RECEIVED', true],
  ['IMAGE_RECEIVED\n我没有收到任何图片', false],
  ['我没有收到任何图片', true],
  [`我没有收到任何图片${'。'.repeat(400)}`, false],
  ['图片加载失败', true],
  ['请您重新上传一张清晰的图片', true],
  ["Sorry, I can't see the image.", true],
  ['Sorry, I can’t see the image.', false],
  ['Please re-upload the photo', true],
  ['图片中有一只猫', false],
])('%j is a refusal: %s', (answer, refusal) => {
  expect(isImageUnrecognizedResponse(answer)).toBe(refusal)
})

test.each([
  ['Invalid image in messages[0]: Native image input requires base64 data', true],
  ['image URL is not supported', true],
  ['Failed to fetch the image', true],
  ['429 Too many requests', false],
])('%j is a transport error: %s', (message, expected) => {
  expect(isImageTransportError(message)).toBe(expected)
})

// A name that merely ends in the domain doesn't match, nor does the bare domain without a scheme.
test('our domain covers its subdomains and nothing else', () => {
  const urls = [
    `https://${KORVANE_DOMAIN.toUpperCase()}/v1`,
    `https://a.${KORVANE_DOMAIN}`,
    `https://not${KORVANE_DOMAIN}`,
    KORVANE_DOMAIN,
    '',
  ]
  expect(urls.map(isKorvaneOwnedBaseUrl)).toEqual([true, true, false, false, false])
})

test('the prompt asks for a marker line, which the answer then loses', () => {
  expect(buildImageAnalysisPrompt(' ')).toBe(`请详细描述这个文件的内容\n\n${IMAGE_ANALYSIS_OUTPUT_CONTRACT}`)
  // A line goes when the marker is all it holds after trimming, so `IMAGE_RECEIVED too` survives.
  expect(stripImageAnalysisMarkers(' IMAGE_RECEIVED \n\nA cat\nIMAGE_RECEIVED too\n')).toBe(
    'A cat\nIMAGE_RECEIVED too',
  )
})
