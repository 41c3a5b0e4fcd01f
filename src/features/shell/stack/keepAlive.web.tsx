// Keeps the pages of the tab bar mounted in browsers, and registers their elements for `showTabPageBeforeNavigation`.
import { useIsFocused, usePathname } from 'expo-router'
import {
  Activity,
  type ComponentRef,
  type ReactNode,
  type RefObject,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react'
import { View } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { useLatestWhile } from '@/ui/useLatestWhile'
import { HOME_ROUTE_NAME } from '../frame/frameNames'
import { SessionLayoutContext } from '../frame/sessionScreenLayout'
import { PLACES } from '../places/navigationDestinations'
import {
  OVERLAY_CONTENT_CSS_DISPLAY,
  preserveHiddenOverlayLayout,
  preserveHiddenPageLayout,
  setElementHidden,
} from './hiddenPageLayout.web'
import { pageElementsByName, pageNamesByOverlay } from './showTabPageBeforeNavigation.web'

const PLACE_ROUTE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Wraps the page of each route. The pages of the tab bar stay mounted when the user leaves them. */
export function KeepAlivePage({ name, children }: { name: string; children: ReactNode }) {
  return name === HOME_ROUTE_NAME || PLACE_ROUTE_NAMES.has(name) ? (
    <TabPage name={name}>{children}</TabPage>
  ) : (
    children
  )
}

/**
 * Wraps a page of the tab bar. While the page is hidden, it keeps its own insets, so that it looks the same when it is
 * shown again.
 */
function TabPage({ name, children }: { name: string; children: ReactNode }) {
  const isFocused = useIsFocused()
  const layout = useLatestWhile(useContext(SessionLayoutContext), isFocused)
  const safeAreaInsets = useLatestWhile(useContext(SafeAreaInsetsContext), isFocused)
  const ref = useElementRegistration(element => {
    pageElementsByName.set(name, element)
    const stopPreserving = preserveHiddenPageLayout(element)
    return () => {
      stopPreserving()
      if (pageElementsByName.get(name) === element) pageElementsByName.delete(name)
    }
  })
  return (
    <SessionLayoutContext value={layout}>
      <SafeAreaInsetsContext value={safeAreaInsets}>
        <View ref={ref} style={PAGE_STYLE}>
          {children}
        </View>
      </SafeAreaInsetsContext>
    </SessionLayoutContext>
  )
}

/** True in browsers: the header and composer of a tab's page stay mounted together with the page. */
export const KEEPS_PAGES_ALIVE = true

interface KeepMountedWhileHiddenProps {
  /** Name of the tab's page to which the header or composer belongs. */
  page: string
  isHidden: boolean
  children: ReactNode
}

/** Wraps the header or the composer of one page. Hidden ones keep their layout, so that a tap shows them at once. */
export function KeepMountedWhileHidden({ page, isHidden, children }: KeepMountedWhileHiddenProps) {
  const path = usePathname()
  const ref = useElementRegistration(element => {
    pageNamesByOverlay.set(element, page)
    const stopPreserving = preserveHiddenOverlayLayout(element)
    return () => {
      stopPreserving()
      pageNamesByOverlay.delete(element)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: run again after the router has caught up, because `showTabPageBeforeNavigation` may have changed the styles in the meantime
  useLayoutEffect(() => {
    setElementHidden(elementOf(ref), isHidden)
  }, [path, isHidden])
  return (
    <View ref={ref} style={OVERLAY_STYLE}>
      <Activity mode={isHidden ? 'hidden' : 'visible'}>
        <View style={CONTENT_STYLE}>{children}</View>
      </Activity>
    </View>
  )
}

function useElementRegistration(register: (element: HTMLElement) => () => void) {
  const ref = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an element belongs to the same page for its whole lifetime
  useLayoutEffect(() => register(elementOf(ref)), [])
  return ref
}

/** In browsers, the ref of a view is its DOM element. */
const elementOf = ({ current }: RefObject<unknown>) => current as HTMLElement

const PAGE_STYLE = { flex: 1 } as const
/** Not positioned, so that its content is laid out relative to the frame. */
const OVERLAY_STYLE = { position: 'static', flexShrink: 1, pointerEvents: 'box-none' } as const
const CONTENT_STYLE = { display: OVERLAY_CONTENT_CSS_DISPLAY } as const
