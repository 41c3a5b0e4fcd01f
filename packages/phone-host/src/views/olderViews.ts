// Views whose library is older than the renderer: their native side describes them by word.
import type { Platform } from '../device.ts'

const PROPS =
  'androidRenderingMode accessible accessibilityLabel testID nativeID collapsable pointerEvents onLayout'

export const OLDER_VIEWS: Record<string, object> = {
  RNCMaskedView: {
    NativeProps: Object.fromEntries(PROPS.split(' ').map(name => [name, 'String'])),
    Commands: {},
    Constants: {},
    bubblingEventTypes: {},
    directEventTypes: {},
  },
}

export const olderViews = (platform: Platform): object =>
  platform === 'android'
    ? { LazyViewManagersEnabled: true }
    : {
        ...OLDER_VIEWS,
        genericBubblingEventTypes: {},
        genericDirectEventTypes: { topLayout: { registrationName: 'onLayout' } },
      }
