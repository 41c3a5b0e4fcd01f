export { useAnimatedStyle } from './browserMotion/animatedStyle'
export { Animated as default } from './browserMotion/animatedViews'
export {
  withDelay,
  withRepeat,
  withSpring,
  withTiming,
} from './browserMotion/animations'
export { Easing, interpolate } from './browserMotion/easing'
export { FadeIn, FadeInDown, FadeOut, SlideInDown } from './browserMotion/entryExitAnimation'
export { ReducedMotionConfig, ReduceMotion, useReducedMotion } from './browserMotion/reducedMotion'
export {
  cancelAnimation,
  makeMutable,
  scheduleOnRN,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useDerivedValue,
  useSharedValue,
} from './browserMotion/sharedValueHooks'
