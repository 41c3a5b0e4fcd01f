// Starts a demo desktop, for tests and for `npm start`.
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'
import { startDesktopInChildProcess } from './startDesktopInChildProcess.ts'
import { startDesktopInThisProcess } from './startDesktopInThisProcess.ts'

/** The environment variable DESKTOP=plain sets the default of the option `plain`, which is explained in `plain.ts`. */
const plain = process.env.DESKTOP === 'plain'

export function startDemoDesktop(requestedOptions: DemoDesktopOptions = {}): Promise<DemoDesktop> {
  const options = { plain, ...requestedOptions }
  return options.ownProcess ? startDesktopInChildProcess(options) : startDesktopInThisProcess(options)
}
