/** What this thread has worked so far, in milliseconds. Other than the clock, it stands still while others work. */
export function cpuTime(): number {
  const { user, system } = process.threadCpuUsage()
  return (user + system) / 1000
}
