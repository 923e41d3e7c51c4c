/*
 * Checks the media type in both cases: extensions match in any case, and `.pdf` falls back to
 * JPEG.
 */
import { expect, test } from 'vitest'
import { imageToDataUrl } from './image-data-url.ts'

test('the media type follows the extension', () => {
  expect(imageToDataUrl(Buffer.from([255]), '.PNG')).toBe('data:image/png;base64,/w==')
  expect(imageToDataUrl(Buffer.from([255]), '.pdf')).toBe('data:image/jpeg;base64,/w==')
})
