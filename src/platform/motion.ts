// The animation library for phones. Always import animations from this module, because browsers use our own, smaller
// version, which only supports what is exported here.
export type { AnimatedStyle, EasingFunction, SharedValue, WithTimingConfig } from 'react-native-reanimated'
export {
  cancelAnimation,
  default,
  Easing,
  FadeIn,
  FadeInDown,
  FadeOut,
  interpolate,
  makeMutable,
  ReducedMotionConfig,
  ReduceMotion,
  SlideInDown,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useDerivedValue,
  useReducedMotion,
  useSharedValue,
  withDelay,
  withRepeat,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
export { scheduleOnRN } from 'react-native-worklets'
