// A simulated phone for tests. Runs the JavaScript of an Android or iOS build on a native side that is written in
// Node.js.

export { AppUnderTest } from './appUnderTest.ts'
export type { DisplayPoint } from './finger/touchInput.ts'
export type { ViewTextMatcher } from './finger/visibleViewFinder.ts'
export {
  type PhonePlatform,
  SimulatedPhone,
  type SimulatedPhoneOptions,
} from './simulatedPhone.ts'
export { writeModuleDefinitions } from './writeModuleDefinitions.ts'
