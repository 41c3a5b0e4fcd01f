// Events that some native views send by themselves once they are on the display. The app leaves some of these views
// empty until it receives the event.
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { SimulatedAppHost } from '../appHost.ts'
import type { ViewFamily } from './view.ts'

type ViewStage = 'added' | 'placed'

const INITIAL_EVENTS: {
  view: RegExp
  at: ViewStage
  tell: (host: SimulatedAppHost, family: ViewFamily) => void
}[] = [
  {
    // The provider renders its children only after it has received the safe-area insets.
    view: /^RNCSafeAreaProvider$/,
    at: 'placed',
    tell: ({ device, views }, family) => {
      const { topInset, bottomInset, sideInset } = device.screen
      const insets = { top: topInset, right: sideInset, bottom: bottomInset, left: sideInset }
      const frame = { x: 0, y: 0, width: family.layout!.width, height: family.layout!.height }
      const corners = { verticalCornerAdaptedInsets: insets, horizontalCornerAdaptedInsets: insets }
      views.dispatchEvent(family, 'topInsetsChange', { insets, ...corners, frame })
    },
  },
  {
    view: /^(RNSScreen|RNSModalScreen)$/,
    at: 'added',
    tell: ({ views }, family) => {
      views.dispatchEvent(family, 'topWillAppear')
      views.dispatchEvent(family, 'topAppear')
    },
  },
  // A web page counts as loaded at once, because its content is only tested in browsers.
  {
    view: /^RNCWebView$/,
    at: 'added',
    tell: ({ views }, family) => views.dispatchEvent(family, 'topLoadingFinish'),
  },
  {
    // Only PNG files are read here. Images of other types never report that they have loaded.
    view: /ExpoImage$/,
    at: 'added',
    tell: ({ views }, family) => {
      const [{ uri = '' } = {}] = [family.node?.props.source].flat()
      const place = String(uri).startsWith('file://') ? fileURLToPath(uri) : ''
      // The file may be missing if the test has ended and deleted the phone.
      const file = existsSync(place) ? readFileSync(place) : null
      if (file?.toString('latin1', 12, 16) !== 'IHDR') return
      const size = { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
      views.dispatchEvent(family, 'topOnLoad', {
        cacheType: 'none',
        source: { url: uri, ...size, isAnimated: false },
      })
    },
  },
  {
    view: /ExpoCamera$/,
    at: 'added',
    tell: ({ device, views }, family) => {
      const data = device.visibleQrCode
      if (data !== null) views.dispatchEvent(family, 'topOnBarcodeScanned', { type: 'qr', data, raw: data })
    },
  },
  {
    view: /TextInput/,
    at: 'added',
    tell: ({ keyboard }, family) => {
      if (family.node?.props.autoFocus) keyboard.focusField(family)
    },
  },
  { view: /ModalHostView/, at: 'added', tell: ({ views }, family) => views.dispatchEvent(family, 'topShow') },
]

export function dispatchInitialViewEvents(
  host: SimulatedAppHost,
  family: ViewFamily,
  stage: ViewStage,
): void {
  for (const { view, at, tell } of INITIAL_EVENTS)
    if (at === stage && view.test(family.viewName)) setImmediate(() => family.node && tell(host, family))
}

/** Toggles a native switch after a tap. Other native views don't change by themselves. */
export function toggleTappedSwitch({ views }: SimulatedAppHost, family: ViewFamily): void {
  const { on, value = on, enabled, disabled } = family.node?.props ?? {}
  if (!/Switch$/.test(family.viewName) || enabled === false || disabled) return
  views.dispatchEvent(family, 'topChange', { value: !value })
}
