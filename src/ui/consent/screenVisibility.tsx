// Tracks which windows and screens are covered by others. A question only counts as seen while nothing covers it.
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { IsScrollPinnedToEndContext, neverPinnedToEnd } from '@/platform/isScrollPinnedToEndContext'
import { useAppActive } from '../activity/appActive'
import { createListeners } from '../listeners'
import { useRegisterOpenOverlay } from '../navigation/navigateIfStillOnPage'

/** Windows that are open above the app's screens, topmost last. */
const openWindows: object[] = []
const SCREEN_LAYER = {}
const listeners = createListeners()
const topmostLayer = () => openWindows.at(-1) ?? SCREEN_LAYER

const LayerContext = createContext<object>(SCREEN_LAYER)
const CoveredContext = createContext(false)

/** Wraps the content of a window that covers everything below it. */
export function ModalLayerProvider({ children, isClosing }: { children: ReactNode; isClosing?: boolean }) {
  useRegisterOpenOverlay(!isClosing)
  const [layer] = useState(() => ({}))
  useLayoutEffect(() => {
    openWindows.push(layer)
    listeners.notify()
    return () => {
      openWindows.splice(openWindows.indexOf(layer), 1)
      listeners.notify()
    }
  }, [layer])
  return (
    <LayerContext value={layer}>
      <CoveredContext value={false}>
        <IsScrollPinnedToEndContext value={neverPinnedToEnd}>{children}</IsScrollPinnedToEndContext>
      </CoveredContext>
    </LayerContext>
  )
}

/** Wraps screens that can be covered by another part of the app, such as the drawer. */
export function ScreenVisibilityProvider({ covered, children }: { covered: boolean; children: ReactNode }) {
  return <CoveredContext value={useContext(CoveredContext) || covered}>{children}</CoveredContext>
}

export function useIsVisible(): boolean {
  const layer = useContext(LayerContext)
  const isCovered = useContext(CoveredContext)
  const isTop = useSyncExternalStore(listeners.subscribe, topmostLayer, topmostLayer) === layer
  return useAppActive() && isTop && !isCovered
}
