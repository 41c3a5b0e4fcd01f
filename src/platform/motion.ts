// Values that move views on the display's frame clock. A browser has its own, much smaller twin: what the app
// uses of the library is named here, and nowhere else.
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
