/** Brings the row of an agent or a group into sight, if the sidebar has one. */
export async function scrollToRow(id: string): Promise<void> {
  // The row may be about to be drawn.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  const row = document.querySelector(`.agent-sidebar [data-row-id="${CSS.escape(id)}"]`)
  row?.scrollIntoView({ block: 'nearest' })
}
