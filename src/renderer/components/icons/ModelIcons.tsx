/*
 * Builds the model icons from a shared SVG frame into which each passes its own shapes. The frame
 * sets the square, the round line ends and no fill, so a shape must bring its own fill or stroke
 * to be seen. Since the shapes use currentColor, an icon follows the text colour around it.
 */
import type { ComponentType, ReactNode } from 'react'

export interface ModelIconProps {
  /** In pixels. */
  size?: number
  className?: string
}

/** Every model icon is drawn in the same square, in the colour of the text. */
function drawModelIcon(drawing: ReactNode): ComponentType<ModelIconProps> {
  return ({ size = 16, className }) => (
    <svg
      className={className}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {drawing}
    </svg>
  )
}

/**
 * Three bars turned by 0, 60 and 120 degrees. Each is centred on the pivot, as 8 + 8/2 and 2.5 +
 * 19/2 are both 12; moved without the pivot, they would no longer cross in the middle.
 */
export const OpenAiIcon = drawModelIcon(
  <g stroke="currentColor" strokeWidth="1.5">
    <rect x="8" y="2.5" width="8" height="19" rx="4" />
    <rect x="8" y="2.5" width="8" height="19" rx="4" transform="rotate(60 12 12)" />
    <rect x="8" y="2.5" width="8" height="19" rx="4" transform="rotate(120 12 12)" />
  </g>,
)

/**
 * The second subpath is the triangle within the A, which evenodd leaves open.
 */
export const AnthropicIcon = drawModelIcon(
  <path
    fill="currentColor"
    fillRule="evenodd"
    d="M7.2 4.5h3.4l5.4 15h-3.3l-1.1-3.3H6.1L5 19.5H1.7l5.5-15Zm1.7 3.6-1.9 5.5h3.8L8.9 8.1ZM13.6 4.5H17l5.4 15H19l-5.4-15Z"
  />,
)

/**
 * The eye is a hole: a circle of radius 1.4 around 7.5, 11.1.
 */
export const DeepSeekIcon = drawModelIcon(
  <path
    fill="currentColor"
    fillRule="evenodd"
    d="M1.8 12.6c0-4.3 3.7-7.1 8.3-7.1 4.2 0 7.1 2.2 8.3 5.3 1.6-.3 2.9-1.3 3.8-3 .5 3.4-.7 6.1-3.4 7.2-1.5 2.8-4.7 4.5-8.5 4.5-5 0-8.5-2.8-8.5-6.9Zm5.7-2.9a1.4 1.4 0 1 0 0 2.8 1.4 1.4 0 0 0 0-2.8Z"
  />,
)

/**
 * Its four tips lie 10.5 from the centre.
 */
export const GeminiIcon = drawModelIcon(
  <path
    fill="currentColor"
    d="M12 1.5c.7 5.9 4.6 9.8 10.5 10.5C16.6 12.7 12.7 16.6 12 22.5 11.3 16.6 7.4 12.7 1.5 12 7.4 11.3 11.3 7.4 12 1.5Z"
  />,
)

export const SeedreamIcon = drawModelIcon(
  <>
    <path
      stroke="currentColor"
      strokeWidth="1.5"
      d="M11 4c.6 5 3.4 7.9 8.5 8.5-5.1.6-7.9 3.5-8.5 8.5-.6-5-3.4-7.9-8.5-8.5C7.6 11.9 10.4 9 11 4Z"
    />
    <circle cx="19.5" cy="4.5" r="2" fill="currentColor" opacity=".7" />
  </>,
)

export const GrokIcon = drawModelIcon(
  <>
    <path
      stroke="currentColor"
      strokeWidth="1.8"
      d="M4.5 4.5 13 15.5c3 3.5 7.5 1 7.5-3.5 0-1.7-.5-3.2-1.4-4.5"
    />
    <path stroke="currentColor" strokeWidth="1.8" d="M4 20.5 20 3.5" />
  </>,
)

/**
 * Two leaves mirrored at x = 12, told apart by their opacity alone.
 */
export const SeedanceIcon = drawModelIcon(
  <>
    <path fill="currentColor" opacity=".9" d="M11 3C5 5.5 2.5 11 5 20.5 10 17 12.5 11 11 3Z" />
    <path fill="currentColor" opacity=".55" d="M13 3c6 2.5 8.5 8 6 17.5C14 17 11.5 11 13 3Z" />
  </>,
)

export const ImageModelIcon = drawModelIcon(
  <g stroke="currentColor" strokeWidth="1.6">
    <rect x="3" y="4" width="18" height="16" rx="2.5" />
    <circle cx="8.5" cy="9.5" r="1.6" />
    <path d="m3.5 17.5 4.7-4.2 3.3 3 4.2-4.8 5 5.3" />
  </g>,
)

export const VideoModelIcon = drawModelIcon(
  <g stroke="currentColor" strokeWidth="1.6">
    <rect x="2.5" y="6" width="13" height="12" rx="2.5" />
    <path d="m15.5 10.5 6-3.5v10l-6-3.5" />
  </g>,
)
