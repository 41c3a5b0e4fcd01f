// Time that a step computed, in milliseconds: a busy machine only makes it wait.
export function cpuTime(step: () => void): number {
  const before = process.cpuUsage()
  step()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1000
}
