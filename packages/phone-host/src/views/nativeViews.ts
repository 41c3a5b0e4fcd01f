// What some native views tell by themselves once they stand on the display. Others stay empty until they do.
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Host } from '../host.ts'
import type { Family } from './view.ts'

type Moment = 'added' | 'placed'

const SAYS: { view: RegExp; at: Moment; tell: (host: Host, family: Family) => void }[] = [
  {
    // Draws nothing before it knows the screen's edges.
    view: /^RNCSafeAreaProvider$/,
    at: 'placed',
    tell: ({ device, views }, family) => {
      const { top, bottom, sides } = device.screen
      const insets = { top, right: sides, bottom, left: sides }
      const frame = { x: 0, y: 0, width: family.layout!.width, height: family.layout!.height }
      const corners = { verticalCornerAdaptedInsets: insets, horizontalCornerAdaptedInsets: insets }
      views.tell(family, 'topInsetsChange', { insets, ...corners, frame })
    },
  },
  {
    view: /^(RNSScreen|RNSModalScreen)$/,
    at: 'added',
    tell: ({ views }, family) => {
      views.tell(family, 'topWillAppear')
      views.tell(family, 'topAppear')
    },
  },
  // A page is there at once: what stands in it is a browser's business.
  { view: /^RNCWebView$/, at: 'added', tell: ({ views }, family) => views.tell(family, 'topLoadingFinish') },
  {
    // Only PNGs are looked into; other pictures never tell that they are there.
    view: /ExpoImage$/,
    at: 'added',
    tell: ({ views }, family) => {
      const [{ uri = '' } = {}] = [family.node?.props.source].flat()
      const place = String(uri).startsWith('file://') ? fileURLToPath(uri) : ''
      // The journey may have ended, and the phone is gone.
      const file = existsSync(place) ? readFileSync(place) : null
      if (file?.toString('latin1', 12, 16) !== 'IHDR') return
      const size = { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
      views.tell(family, 'topOnLoad', { cacheType: 'none', source: { url: uri, ...size, isAnimated: false } })
    },
  },
  {
    view: /ExpoCamera$/,
    at: 'added',
    tell: ({ device, views }, family) => {
      const data = device.codeInSight
      if (data !== null) views.tell(family, 'topOnBarcodeScanned', { type: 'qr', data, raw: data })
    },
  },
  {
    view: /TextInput/,
    at: 'added',
    tell: ({ keyboard }, family) => {
      if (family.node?.props.autoFocus) keyboard.focus(family)
    },
  },
  { view: /ModalHostView/, at: 'added', tell: ({ views }, family) => views.tell(family, 'topShow') },
]

export function tellOfItself(host: Host, family: Family, moment: Moment): void {
  for (const { view, at, tell } of SAYS)
    if (at === moment && view.test(family.viewName)) setImmediate(() => family.node && tell(host, family))
}

/** What a native view does by itself under a finger that came and went. */
export function pressNative({ views }: Host, family: Family): void {
  const { on, value = on, enabled, disabled } = family.node?.props ?? {}
  if (!/Switch$/.test(family.viewName) || enabled === false || disabled) return
  views.tell(family, 'topChange', { value: !value })
}
