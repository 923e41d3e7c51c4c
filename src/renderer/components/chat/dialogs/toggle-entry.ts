export function toggleEntry<Entry>(entries: ReadonlySet<Entry>, entry: Entry): ReadonlySet<Entry> {
  const toggled = new Set(entries)
  if (!toggled.delete(entry)) toggled.add(entry)
  return toggled
}
