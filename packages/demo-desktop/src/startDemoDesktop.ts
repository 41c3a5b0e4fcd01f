// Starts a demo desktop for a test, a journey or `npm start`.
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'
import { startElsewhere } from './startElsewhere.ts'
import { startHere } from './startHere.ts'

/** With DESKTOP=plain, whatever starts one meets a plain one. */
const plain = process.env.DESKTOP === 'plain'

export function startDemoDesktop(given: DemoDesktopOptions = {}): Promise<DemoDesktop> {
  const options = { plain, ...given }
  return options.ownProcess ? startElsewhere(options) : startHere(options)
}
