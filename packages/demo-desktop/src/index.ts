// The demo desktop: a small Tarn desktop that runs anywhere.

export type { DemoDesktop } from './demoDesktop.ts'
export { runDemoDesktop } from './run.ts'
export { sunsetPicture } from './samples/pictures.ts'
export type { Receipt } from './service/receipts.ts'
export { type Fault, randomFrom } from './service/trouble.ts'
export { startDemoDesktop } from './startDemoDesktop.ts'
