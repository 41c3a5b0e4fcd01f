// Starts a demo desktop for a test, a journey or `npm start`.
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'
import { startElsewhere } from './startElsewhere.ts'
import { startHere } from './startHere.ts'

export function startDemoDesktop(options: DemoDesktopOptions = {}): Promise<DemoDesktop> {
  return options.ownProcess ? startElsewhere(options) : startHere(options)
}
