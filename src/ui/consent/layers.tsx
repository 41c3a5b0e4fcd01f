// What lies over what. A question counts as seen only while nothing covers it.
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { never, StaysAtEnd } from '@/platform/staysAtEnd'
import { useAppActive } from '../activity/appActive'
import { createListeners } from '../listeners'
import { useOverPages } from '../navigation/fromHere'

/** The windows above the app's screens, the topmost last. */
const windows: object[] = []
const SCREENS = {}
const listeners = createListeners()
const topmost = () => windows.at(-1) ?? SCREENS

const Layer = createContext<object>(SCREENS)
const Covered = createContext(false)

/** What a window holds that lies over all that was there before. */
export function WindowLayer({ children, leaving }: { children: ReactNode; leaving?: boolean }) {
  useOverPages(!leaving)
  const [layer] = useState(() => ({}))
  useLayoutEffect(() => {
    windows.push(layer)
    listeners.notify()
    return () => {
      windows.splice(windows.indexOf(layer), 1)
      listeners.notify()
    }
  }, [layer])
  return (
    <Layer value={layer}>
      <Covered value={false}>
        <StaysAtEnd value={never}>{children}</StaysAtEnd>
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
