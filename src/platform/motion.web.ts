export { useAnimatedStyle } from './browserMotion/animatedStyle'
export {
  withDelay,
  withRepeat,
  withSpring,
  withTiming,
} from './browserMotion/animations'
export { Easing, interpolate } from './browserMotion/easing'
export { FadeIn, FadeInDown, FadeOut, SlideInDown } from './browserMotion/entryExitAnimation'
export {
  cancelAnimation,
  makeMutable,
  scheduleOnRN,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useDerivedValue,
  useSharedValue,
} from './browserMotion/hooks'
export { ReducedMotionConfig, ReduceMotion, useReducedMotion } from './browserMotion/reducedMotion'
export { Animated as default } from './browserMotion/views'
