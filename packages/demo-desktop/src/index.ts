// The demo desktop: a small Tarn desktop that runs anywhere.

export type { DemoDesktop, DemoDesktopOptions, PairingForm } from './demoDesktop.ts'
export { type RunOptions, runDemoDesktop } from './run.ts'
export { sunsetPicture } from './samples/pictures.ts'
export type { Receipt } from './service/receipts.ts'
export type { Fault, FaultRun } from './service/trouble.ts'
export { randomFrom } from './service/trouble.ts'
export { startDemoDesktop } from './startDemoDesktop.ts'
export type { Thread } from './workspace/records.ts'
