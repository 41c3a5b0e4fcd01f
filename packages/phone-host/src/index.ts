// A phone without a phone: runs the JavaScript of an Android or iOS build on a native side written in Node.

export { describeApp } from './describeApp.ts'
export { Device, type DeviceOptions, type Platform } from './device.ts'
export type { Wanted } from './finger/eyes.ts'
export type { Point } from './finger/finger.ts'
export { RunningApp } from './runningApp.ts'
