/*
 * Makes a file named in an answer work like a link: the `a` or `code` element gets the attributes
 * and the menu of `useFileActions`, with a tooltip around it.
 */
import { type HTMLAttributes, useContext } from 'react'
import { normalizeAgentFilePath } from '#renderer/agent-files/agent-file-path.ts'
import { openAgentFileLink } from '#renderer/agent-files/open-agent-file.ts'
import { AgentOutputContextTooltip } from '#renderer/components/AgentOutputContextTooltip/AgentOutputContextTooltip.tsx'
import { useFileActions } from '#renderer/components/InlineFileCard/use-file-actions.tsx'
import { ActiveTabContext } from '../active-tab.ts'

interface AgentFileLinkProps extends HTMLAttributes<HTMLElement> {
  as: 'a' | 'code'
  /** As the agent wrote it. */
  address: string
}

/** A file that an agent names in its text. */
export function AgentFileLink({ as: Element, address, ...attributes }: AgentFileLinkProps) {
  const path = normalizeAgentFilePath(address)
  const tabId = useContext(ActiveTabContext)
  // Opening takes the address as written, the other actions the normalized path.
  const actions = useFileActions(path, () => openAgentFileLink(address, tabId))
  // The actions' attributes are spread last, so they win over equal ones from outside.
  return (
    <>
      <AgentOutputContextTooltip action="open" filePath={path}>
        <Element {...attributes} {...actions.attributes} />
      </AgentOutputContextTooltip>
      {actions.menu}
    </>
  )
}
