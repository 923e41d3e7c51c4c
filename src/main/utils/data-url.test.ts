/*
 * Pins both directions of the Base64 data URL code, with the byte 255 (`/w==`) as sample. Decoding
 * gives null for values that aren't strings, for missing `;base64` and for further parameters
 * before it.
 */
import { expect, test } from 'vitest'
import { decodeDataUrl, imageToDataUrl } from './data-url.ts'

test('the media type follows the extension', () => {
  expect(imageToDataUrl(Buffer.from([255]), '.PNG')).toBe('data:image/png;base64,/w==')
  expect(imageToDataUrl(Buffer.from([255]), '.pdf')).toBe('data:image/jpeg;base64,/w==')
})

test('only a Base64 data URL is decoded', () => {
  expect(decodeDataUrl('data:image/png;base64,/w==')).toEqual(Buffer.from([255]))
  expect(decodeDataUrl('data:;base64,')).toEqual(Buffer.alloc(0))
  for (const other of [
    '',
    'data:text/plain,a',
    'data:a;charset=b;base64,YQ==',
    'https://a.example/,',
    1,
    null,
  ]) {
    expect(decodeDataUrl(other)).toBeNull()
  }
})
