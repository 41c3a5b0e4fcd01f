// The child process that `startInOwnProcess` starts. It runs one demo desktop at a time.
import type { DemoDesktop } from './demoDesktop.ts'
import type { DesktopMethodCall, DesktopMethodResult } from './startInOwnProcess.ts'
import { startInThisProcess } from './startInThisProcess.ts'

let desktop: DemoDesktop | null = null

async function callMethod({ lever, given }: DesktopMethodCall): Promise<unknown> {
  if (!desktop) {
    desktop = await startInThisProcess(given[0] as Parameters<typeof startInThisProcess>[0])
    return { origin: desktop.origin, port: desktop.port }
  }
  const levers = desktop as unknown as Record<string, (...given: unknown[]) => Promise<unknown>>
  const value = await levers[lever]!(...given)
  if (lever === 'close') desktop = null
  return value
}

process.on('message', (call: DesktopMethodCall) => {
  const reply = (rest: Omit<DesktopMethodResult, 'id'>) =>
    process.send?.({ id: call.id, ...rest } satisfies DesktopMethodResult)
  callMethod(call).then(
    value => reply({ value }),
    error => reply({ failed: String(error instanceof Error ? error.message : error) }),
  )
})

// The parent process has ended.
process.on('disconnect', () => {
  void (desktop?.close() ?? Promise.resolve()).finally(() => process.exit(0))
})
