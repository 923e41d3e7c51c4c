/**
 * Gives a byte count in steps of 1024, stopping at GB: 1536 becomes 1.5 KB.
 */
const UNITS = ['B', 'KB', 'MB', 'GB']

export function formatFileSize(bytes: number): string {
  // Below 1 the logarithm would be negative or infinite, which names no unit.
  const power = bytes < 1 ? 0 : Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length - 1)
  return `${(bytes / 1024 ** power).toFixed(power === 0 ? 0 : 1)} ${UNITS[power]}`
}
