/*
 * Renders the settings section with the address, token and readme of the Agent API, along with
 * shell commands to copy. The data comes from useAgentApi, which loads it on mount; the component
 * itself holds just the flag that unmasks the token. Info, error and readme are drawn
 * independently of each other, so a failed readme request leaves the address rows standing with
 * the error beneath them, and a failed refresh keeps the older info on screen. Copying goes
 * through one helper that reports its outcome as a toast, and renewing the token waits for a
 * confirmation.
 */
import { Eye, EyeOff, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { isDesktopMode } from '#renderer/client/host.ts'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { MarkdownContent } from '#renderer/components/MarkdownContent/MarkdownContent.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import { copyText } from '#renderer/text/copy-text.ts'
import { fillText } from '#renderer/text/translate.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { AgentApiInfoRow } from './AgentApiInfoRow.tsx'
import { AGENT_API_TEXTS } from './agent-api-texts.ts'
import { buildSendExample, maskToken } from './token-texts.ts'
import { useAgentApi } from './use-agent-api.ts'
import './agent-api-panel.css'

/** How other programs reach the agents. */
export function AgentApiPanel() {
  const texts = AGENT_API_TEXTS[useLanguage()]
  const confirm = useConfirm()
  const { info, readme, error, isLoading, load, isRenewing, renewToken } = useAgentApi()
  // Starts masked on every mount and affects the display alone: the row still receives the full
  // token as its value, and the send example contains it in full. maskToken shows a token of 20
  // characters as its first 4, 12 bullets and its last 4; one of 12 or fewer becomes bullets only.
  const [isTokenShown, setIsTokenShown] = useState(false)
  // Besides the title and the introduction, this decides what a stopped API is blamed on (a taken
  // port on the desktop, an unreachable host otherwise) and how buildSendExample obtains a token
  // that info lacks: by reading the token file on the desktop, or through a placeholder with a
  // docker hint in a browser.
  const isDesktop = isDesktopMode()
  const mode = isDesktop ? 'desktop' : 'web'

  // The label is appended to the copied text as it is, so any separator between the two has to be
  // part of the translation.
  const copy = async (value: string, label: string) => {
    if (await copyText(value)) showToast('success', texts.copied + label)
    else showToast('error', texts.copyFailed)
  }
  // Declining the confirmation leaves the token as it is. Nothing is caught here because
  // renewToken turns its own failures into toasts.
  const renew = async () => {
    // The translation is a list of paragraphs, while the dialog takes one string; a blank line
    // keeps them apart.
    const message = texts.renewMessage.join('\n\n')
    if (await confirm({ title: texts.renewTitle, message })) await renewToken()
  }

  // The loading line needs both info and error to be absent, so a refresh with info on screen is
  // shown by the busy button alone. The token file row prefers tokenHint and falls back to the
  // path when the hint is null or undefined.
  return (
    <section className="agent-api-panel">
      <header>
        <h2 className="grow">{texts.title[mode]}</h2>
        <button
          type="button"
          className={`btn quiet sm ${isLoading ? 'busy' : ''}`}
          disabled={isLoading}
          onClick={() => load()}
        >
          <Icon icon={RefreshCw} small />
          {texts.refresh}
        </button>
      </header>
      <p className="about">{texts.about[mode]}</p>
      {isLoading && !info && !error && <p className="about">{texts.loading}</p>}
      {info && (
        <>
          <p className="state">
            <i className={info.running ? 'dot running' : 'dot stopped'} />
            {info.running ? texts.running : texts.stopped}
            {info.version && <span className="meta num">v{info.version}</span>}
          </p>
          {!info.running && (
            <p className="notice warning">
              {isDesktop ? fillText(texts.portTaken, { port: info.port }) : texts.unreachable}
            </p>
          )}
          <dl>
            <AgentApiInfoRow label={texts.baseUrl} value={info.baseUrl} onCopy={copy} />
            <AgentApiInfoRow label={texts.readmeUrl} value={info.readmeUrl} onCopy={copy} />
            <AgentApiInfoRow label={texts.demoUrl} value={info.demoUrl} onCopy={copy} />
            <AgentApiInfoRow
              label="Token"
              value={info.token}
              onCopy={copy}
              buttonBefore={
                <IconButton
                  icon={isTokenShown ? EyeOff : Eye}
                  small
                  label={isTokenShown ? texts.hide : texts.show}
                  disabled={!info.token}
                  onClick={() => setIsTokenShown(!isTokenShown)}
                />
              }
              buttonAfter={
                <IconButton
                  icon={RefreshCw}
                  small
                  className={isRenewing ? 'busy' : ''}
                  label={texts.renewTip}
                  disabled={isRenewing}
                  onClick={renew}
                />
              }
            >
              {info.token ? (
                <code>{isTokenShown ? info.token : maskToken(info.token)}</code>
              ) : (
                <span className="meta">{texts.noToken}</span>
              )}
            </AgentApiInfoRow>
            <AgentApiInfoRow
              label={texts.tokenFile}
              value={info.tokenHint ?? info.tokenFilePath}
              onCopy={copy}
            />
          </dl>
          <div className="examples">
            <button
              type="button"
              className="btn sm"
              onClick={() => copy(`curl -s ${info.readmeUrl}`, texts.curlName)}
            >
              {texts.copyCurl}
            </button>
            <button
              type="button"
              className="btn sm"
              onClick={() => copy(buildSendExample(info, isDesktop), texts.exampleName)}
            >
              {texts.copyExample}
            </button>
            <a href={info.demoUrl} target="_blank" rel="noopener noreferrer">
              {texts.openDemo}
            </a>
          </div>
        </>
      )}
      {error && (
        <Notice kind="error">
          {texts.error}
          {error}
        </Notice>
      )}
      {readme && (
        <>
          <header>
            <h3 className="grow">{texts.readme}</h3>
            <button
              type="button"
              className="btn quiet sm"
              title={texts.copyAllTip}
              onClick={() => copy(readme, texts.readmeName)}
            >
              {texts.copyAll}
            </button>
          </header>
          <div className="readme">
            <MarkdownContent content={readme} />
          </div>
        </>
      )}
    </section>
  )
}
