// A simulated phone for tests. Runs the JavaScript of an Android or iOS build on a native side that is written in
// Node.js.

export {
  type PhonePlatform as Platform,
  SimulatedPhone as Device,
  type SimulatedPhoneOptions as DeviceOptions,
} from './device.ts'
export type { DisplayPoint as Point } from './finger/touchInput.ts'
export type { ViewTextMatcher as Wanted } from './finger/visibleViews.ts'
export { RunningApp } from './runningApp.ts'
export { writeModuleDefinitions as describeApp } from './writeModuleDefinitions.ts'
