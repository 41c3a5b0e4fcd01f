// Starts a demo desktop for a test, a journey or `npm start`.
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'
import { startInOwnProcess } from './startInOwnProcess.ts'
import { startInThisProcess } from './startInThisProcess.ts'

/** With DESKTOP=plain, whatever starts one meets a plain one. */
const plain = process.env.DESKTOP === 'plain'

export function startDemoDesktop(requestedOptions: DemoDesktopOptions = {}): Promise<DemoDesktop> {
  const options = { plain, ...requestedOptions }
  return options.ownProcess ? startInOwnProcess(options) : startInThisProcess(options)
}
