// The demo desktop: a small Tarn desktop that runs anywhere.

export type { DemoDesktop } from './demoDesktop.ts'
export { runDemoDesktop } from './runDemoDesktop.ts'
export { createSunsetPng as sunsetPicture } from './samples/pictures.ts'
export { type SimulatedFault as Fault, seededRandom } from './service/faultInjector.ts'
export type { ReceivedRequest } from './service/requestLog.ts'
export { startDemoDesktop } from './startDemoDesktop.ts'
