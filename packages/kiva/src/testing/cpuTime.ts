// Returns the CPU time of a step in milliseconds. Unlike the elapsed time, it hardly depends on how busy the machine
// is.
export function cpuTime(step: () => void): number {
  const before = process.threadCpuUsage()
  step()
  const { user, system } = process.threadCpuUsage(before)
  return (user + system) / 1000
}
