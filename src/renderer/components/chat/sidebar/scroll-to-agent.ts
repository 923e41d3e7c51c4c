/** Brings the agent's row into sight, if the sidebar has one. */
export async function scrollToAgent(tabId: string): Promise<void> {
  // The row may be about to be drawn.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  const row = document.querySelector(`.agent-sidebar [data-tab-id="${CSS.escape(tabId)}"]`)
  row?.scrollIntoView({ block: 'nearest' })
}
