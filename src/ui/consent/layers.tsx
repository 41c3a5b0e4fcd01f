// What lies over what. A question counts as seen only while nothing covers it, and the second tap of a double tap is
// kept from whatever came under the finger since the first.
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { StyleSheet, View } from 'react-native'
import { useAppActive } from '../activity/appActive'
import { createListeners } from '../listeners'
import { msSinceTouch } from './touches'

/** No second tap of a double tap comes later. */
export const DOUBLE_TAP_MS = 300

/** The windows above the app's screens, the topmost last. */
const windows: object[] = []
const SCREENS = {}
const listeners = createListeners()
const topmost = () => windows.at(-1) ?? SCREENS

const Layer = createContext<object>(SCREENS)
const Covered = createContext(false)

/** What a window holds that lies over all that was there before. */
export function WindowLayer({ children }: { children: ReactNode }) {
  const [layer] = useState(() => ({}))
  useLayoutEffect(() => {
    windows.push(layer)
    catchSecondTap()
    return () => {
      windows.splice(windows.indexOf(layer), 1)
      catchSecondTap()
    }
  }, [layer])
  return (
    <Layer value={layer}>
      <Covered value={false}>
        {children}
        <SecondTap />
      </Covered>
    </Layer>
  )
}

/** Screens that something of the app's own frame may lie over, as its drawer does. */
export function CoveredWhen({ covered, children }: { covered: boolean; children: ReactNode }) {
  return <Covered value={useContext(Covered) || covered}>{children}</Covered>
}

export function useInSight(): boolean {
  const layer = useContext(Layer)
  const isCovered = useContext(Covered)
  const isTop = useSyncExternalStore(listeners.subscribe, topmost, topmost) === layer
  return useAppActive() && isTop && !isCovered
}

let catching = false
let end: ReturnType<typeof setTimeout> | undefined

/** To be called as soon as something else lies under the finger. */
export function catchSecondTap(): void {
  const left = DOUBLE_TAP_MS - msSinceTouch()
  catching = left > 0
  clearTimeout(end)
  // Whoever goes on tapping is still at what he tapped first.
  if (catching) end = setTimeout(catchSecondTap, left)
  listeners.notify()
}

const isCatching = () => catching

/** Lies over its layer as long as a second tap may come. */
export function SecondTap() {
  const isTop = useContext(Layer) === useSyncExternalStore(listeners.subscribe, topmost, topmost)
  const catches = useSyncExternalStore(listeners.subscribe, isCatching, isCatching)
  return catches && isTop && <View style={styles.all} onStartShouldSetResponder={() => true} />
}

const styles = StyleSheet.create({
  // Android's gestures look through what has no colour at all.
  all: { position: 'absolute', inset: 0, zIndex: 1000, backgroundColor: 'rgba(0, 0, 0, 0.004)' },
})
