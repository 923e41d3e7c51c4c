import type { ElementContent, RootContent } from 'hast'
import { common, createLowlight } from 'lowlight'
import { createElement, type ReactNode, useEffect, useState } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import './highlighted-code.css'

const highlighter = createLowlight(common)

/** Longer code would hold up the page. */
const MAX_LENGTH = 30_000
/** While code streams in, colouring it takes no more than one part in so many of the time. */
const TIME_SHARE = 10

export interface HighlightedCodeProps {
  language: string
  code: string
}

/** Loaded with the first code that names its language. What streams in stays plain until its turn comes. */
export function HighlightedCode({ language, code }: HighlightedCodeProps) {
  const [highlighted, setHighlighted] = useState(() => highlight(language, code))
  const latestCode = useLatest(code)
  const isBehind = highlighted.code !== code
  useEffect(() => {
    if (!isBehind) return
    const update = () => setHighlighted(highlight(language, latestCode.current))
    const timer = setTimeout(update, highlighted.duration * TIME_SHARE)
    return () => clearTimeout(timer)
  }, [isBehind, highlighted, language, latestCode])

  if (!code.startsWith(highlighted.code)) return code
  return (
    <>
      {highlighted.content}
      {code.slice(highlighted.code.length)}
    </>
  )
}

function highlight(language: string, code: string): { code: string; content: ReactNode; duration: number } {
  const start = performance.now()
  const isKnown = code.length <= MAX_LENGTH && highlighter.registered(language)
  const content = isKnown ? highlighter.highlight(language, code).children.map(toElement) : code
  return { code, content, duration: performance.now() - start }
}

function toElement(node: RootContent | ElementContent, index: number): ReactNode {
  if (node.type === 'text') return node.value
  if (node.type !== 'element') return null
  const className = (node.properties.className as string[]).join(' ')
  return createElement('span', { key: index, className }, ...node.children.map(toElement))
}
