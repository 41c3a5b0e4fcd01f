// The demo desktop: a small Tarn desktop that runs anywhere.
export { type RunOptions, runDemoDesktop } from './run.ts'
export type { Receipt } from './service/receipts.ts'
export type { Fault, FaultRun } from './service/trouble.ts'
export {
  type DemoDesktop,
  type DemoDesktopOptions,
  type PairingForm,
  startDemoDesktop,
} from './startDemoDesktop.ts'
export type { Thread } from './workspace/records.ts'
