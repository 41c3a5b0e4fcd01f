// Time that a step computed, in milliseconds: a busy machine only makes it wait.
export function cpuTime(step: () => void): number {
  const before = process.threadCpuUsage()
  step()
  const { user, system } = process.threadCpuUsage(before)
  return (user + system) / 1000
}
