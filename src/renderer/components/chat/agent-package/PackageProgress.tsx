/*
 * Draws a progress bar with a stop button, fed by the percentages that the host sends on one event
 * channel. Outside desktop mode it neither subscribes nor renders. A newly mounted bar begins at 0
 * and stays there until the first event arrives.
 */
import { useEffect, useState } from 'react'
import { getHostChannels, isDesktopMode } from '#renderer/client/host.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { EventPayload } from '#types/event-payloads.ts'

const TEXTS = {
  zh: { progress: '进度', stop: '停止' },
  en: { progress: 'Progress', stop: 'Stop' },
}

const EVENT = 'agent-package:progress'

/** How far the running export or import is. Only the desktop's host tells. */
export function PackageProgress({ onStop }: { onStop: () => void }) {
  const texts = TEXTS[useLanguage()]
  const [percent, setPercent] = useState(0)
  useEffect(() => {
    if (!isDesktopMode()) return
    const channels = getHostChannels()
    const handle = channels.on(EVENT, (progress) =>
      setPercent((progress as EventPayload<typeof EVENT>).percent),
    )
    // The listener is taken off by the handle that `on` returned, not by the function itself.
    return () => channels.removeListener(EVENT, handle)
  }, [])
  if (!isDesktopMode()) return null
  return (
    <div className="package-progress">
      <div className="progress" role="progressbar" aria-label={texts.progress} aria-valuenow={percent}>
        <i style={{ width: `${percent}%` }} />
      </div>
      <button type="button" className="btn quiet" onClick={onStop}>
        {texts.stop}
      </button>
    </div>
  )
}
