// The demo desktop: a small Tarn desktop that runs anywhere.

export type { DemoDesktop } from './demoDesktop.ts'
export { runDemoDesktop } from './runDemoDesktop.ts'
export { createSunsetPng } from './samples/sunsetPng.ts'
export { type SimulatedFault, seededRandom } from './service/faultInjector.ts'
export type { ReceivedRequest } from './service/requestLog.ts'
export { startDemoDesktop } from './startDemoDesktop.ts'
