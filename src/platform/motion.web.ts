// The browser's twin.
export {
  withDelay,
  withRepeat,
  withSpring,
  withTiming,
} from './browserMotion/animations'
export { Easing, interpolate } from './browserMotion/easing'
export {
  cancelAnimation,
  makeMutable,
  scheduleOnRN,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useDerivedValue,
  useSharedValue,
} from './browserMotion/hooks'
export { FadeIn, FadeInDown, FadeOut, SlideInDown } from './browserMotion/passages'
export { ReducedMotionConfig, ReduceMotion, useReducedMotion } from './browserMotion/reducedMotion'
export { useAnimatedStyle } from './browserMotion/styles'
export { Animated as default } from './browserMotion/views'
