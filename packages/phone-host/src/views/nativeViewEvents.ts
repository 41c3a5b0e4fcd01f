// Events that some native views send by themselves once they are on the display. The app leaves some of these views
// empty until it receives the event.
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { SimulatedAppHost } from '../appHost.ts'
import type { NativeView } from './view.ts'

/** A view is "added" once, and "placed" after each change of its position or size. */
type ViewStage = 'added' | 'placed'

const NATIVE_VIEW_EVENTS: {
  viewNamePattern: RegExp
  at: ViewStage
  sendEvent: (host: SimulatedAppHost, view: NativeView) => void
}[] = [
  {
    // The provider renders its children only after it has received the safe-area insets.
    viewNamePattern: /^RNCSafeAreaProvider$/,
    at: 'placed',
    sendEvent: ({ device, views }, view) => {
      const { topInset, bottomInset, sideInset } = device.screen
      const insets = { top: topInset, right: sideInset, bottom: bottomInset, left: sideInset }
      const frame = { x: 0, y: 0, width: view.layout!.width, height: view.layout!.height }
      const corners = { verticalCornerAdaptedInsets: insets, horizontalCornerAdaptedInsets: insets }
      views.dispatchEvent(view, 'topInsetsChange', { insets, ...corners, frame })
    },
  },
  {
    viewNamePattern: /^(RNSScreen|RNSModalScreen)$/,
    at: 'added',
    sendEvent: ({ views }, view) => {
      views.dispatchEvent(view, 'topWillAppear')
      views.dispatchEvent(view, 'topAppear')
    },
  },
  // A web page counts as loaded at once, because its content is only tested in browsers.
  {
    viewNamePattern: /^RNCWebView$/,
    at: 'added',
    sendEvent: ({ views }, view) => views.dispatchEvent(view, 'topLoadingFinish'),
  },
  {
    // Only PNG files are read here. Images of other types never report that they have loaded.
    viewNamePattern: /ExpoImage$/,
    at: 'added',
    sendEvent: ({ views }, view) => {
      const [{ uri = '' } = {}] = [view.node?.props.source].flat()
      const filePath = String(uri).startsWith('file://') ? fileURLToPath(uri) : ''
      // The file may be missing if the test has ended and deleted the phone.
      const file = existsSync(filePath) ? readFileSync(filePath) : null
      if (file?.toString('latin1', 12, 16) !== 'IHDR') return
      const size = { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
      views.dispatchEvent(view, 'topOnLoad', {
        cacheType: 'none',
        source: { url: uri, ...size, isAnimated: false },
      })
    },
  },
  {
    viewNamePattern: /ExpoCamera$/,
    at: 'added',
    sendEvent: ({ device, views }, view) => {
      const data = device.visibleQrCode
      if (data !== null) views.dispatchEvent(view, 'topOnBarcodeScanned', { type: 'qr', data, raw: data })
    },
  },
  {
    viewNamePattern: /TextInput/,
    at: 'added',
    sendEvent: ({ keyboard }, view) => {
      if (view.node?.props.autoFocus) keyboard.focusField(view)
    },
  },
  {
    viewNamePattern: /ModalHostView/,
    at: 'added',
    sendEvent: ({ views }, view) => views.dispatchEvent(view, 'topShow'),
  },
]

export function dispatchNativeViewEvents(
  host: SimulatedAppHost,
  nativeView: NativeView,
  stage: ViewStage,
): void {
  for (const { viewNamePattern, at, sendEvent } of NATIVE_VIEW_EVENTS)
    if (at === stage && viewNamePattern.test(nativeView.viewName))
      setImmediate(() => nativeView.node && sendEvent(host, nativeView))
}

/** Toggles a native switch after a tap. Other native views don't change by themselves. */
export function toggleTappedSwitch({ views }: SimulatedAppHost, view: NativeView): void {
  const { on, value = on, enabled, disabled } = view.node?.props ?? {}
  if (!/Switch$/.test(view.viewName) || enabled === false || disabled) return
  views.dispatchEvent(view, 'topChange', { value: !value })
}
