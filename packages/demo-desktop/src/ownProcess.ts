// The child process that `startDesktopInChildProcess` starts. It runs one demo desktop at a time.
import type { DemoDesktop } from './demoDesktop.ts'
import type { DesktopMethodCall, DesktopMethodResponse } from './startDesktopInChildProcess.ts'
import { startDesktopInThisProcess } from './startDesktopInThisProcess.ts'

let desktop: DemoDesktop | null = null

/** Calls a method of the desktop. If none is running, starts one instead, and returns its address. */
async function callMethod({ method, args }: DesktopMethodCall): Promise<unknown> {
  if (!desktop) {
    desktop = await startDesktopInThisProcess(args[0] as Parameters<typeof startDesktopInThisProcess>[0])
    return { origin: desktop.origin, port: desktop.port }
  }
  const methods = desktop as unknown as Record<string, (...args: unknown[]) => Promise<unknown>>
  const value = await methods[method]!(...args)
  if (method === 'close') desktop = null
  return value
}

process.on('message', (call: DesktopMethodCall) => {
  const reply = (result: Omit<DesktopMethodResponse, 'id'>) =>
    process.send?.({ id: call.id, ...result } satisfies DesktopMethodResponse)
  callMethod(call).then(
    value => reply({ value }),
    error => reply({ failed: String(error instanceof Error ? error.message : error) }),
  )
})

// The parent process has ended, or it has disconnected because the desktop couldn't start.
process.on('disconnect', () => {
  void (desktop?.close() ?? Promise.resolve()).finally(() => process.exit(0))
})
