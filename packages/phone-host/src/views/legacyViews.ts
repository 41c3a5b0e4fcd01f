// Views from libraries that were written for React Native's old renderer. The native side has to describe their props
// and events.
import type { PhonePlatform } from '../simulatedPhone.ts'

const PROPS =
  'androidRenderingMode accessible accessibilityLabel testID nativeID collapsable pointerEvents onLayout'

export const LEGACY_VIEW_CONFIGS: Record<string, object> = {
  RNCMaskedView: {
    NativeProps: Object.fromEntries(PROPS.split(' ').map(name => [name, 'String'])),
    Commands: {},
    Constants: {},
    bubblingEventTypes: {},
    directEventTypes: {},
  },
}

export const legacyViewManagerConstants = (platform: PhonePlatform): object =>
  platform === 'android'
    ? { LazyViewManagersEnabled: true }
    : {
        ...LEGACY_VIEW_CONFIGS,
        genericBubblingEventTypes: {},
        genericDirectEventTypes: { topLayout: { registrationName: 'onLayout' } },
      }
