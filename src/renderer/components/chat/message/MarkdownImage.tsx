/*
 * Draws an image from Markdown as a button that opens its address in a new window.
 */
import type { ComponentProps } from 'react'
import type { ExtraProps } from 'react-markdown'
import { getLanguage } from '#renderer/text/language.ts'

const TEXTS = {
  zh: { image: '图片', enlarge: '点击查看大图' },
  en: { image: '图片', enlarge: 'Click to enlarge' },
}

/**
 * An empty or missing alt leaves out the caption, and the image gets the general text of TEXTS
 * instead.
 */
export function MarkdownImage({ src = '', alt }: ComponentProps<'img'> & ExtraProps) {
  const texts = TEXTS[getLanguage()]
  return (
    <figure>
      <button
        type="button"
        title={texts.enlarge}
        onClick={() => window.open(src, '_blank', 'noopener,noreferrer')}
      >
        <img src={src} alt={alt || texts.image} loading="lazy" />
      </button>
      {alt && <figcaption>{alt}</figcaption>}
    </figure>
  )
}
