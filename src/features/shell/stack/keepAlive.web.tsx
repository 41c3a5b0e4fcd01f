// What `showPageBeforeNavigation` needs to find: the pages of the tab bar, and what the frame draws for each of them.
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
import { ScreenInsetsContext } from '../frame/sessionLayout'
import { PLACES } from '../places/places'
import {
  FRAME_CONTENT_CSS_DISPLAY,
  keepLayoutWhileFramePartHidden,
  keepLayoutWhilePageHidden,
  setElementHidden,
} from './preserveLayout.web'
import { pageElementsByName, pageNamesByFramePart } from './showPageBeforeNavigation.web'

const PLACE_ROUTE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Around the page of each route of the stack. */
export function KeepAlivePage({ name, children }: { name: string; children: ReactNode }) {
  return name === HOME_ROUTE_NAME || PLACE_ROUTE_NAMES.has(name) ? (
    <TabPage name={name}>{children}</TabPage>
  ) : (
    children
  )
}

/** The room in the frame changes with every page; one that waits keeps its own, and is as it was when it is shown. */
function TabPage({ name, children }: { name: string; children: ReactNode }) {
  const isFocused = useIsFocused()
  const layout = useLatestWhile(useContext(ScreenInsetsContext), isFocused)
  const safeAreaInsets = useLatestWhile(useContext(SafeAreaInsetsContext), isFocused)
  const ref = useElementRegistration(element => {
    pageElementsByName.set(name, element)
    const stopPreserving = keepLayoutWhilePageHidden(element)
    return () => {
      stopPreserving()
      if (pageElementsByName.get(name) === element) pageElementsByName.delete(name)
    }
  })
  return (
    <ScreenInsetsContext value={layout}>
      <SafeAreaInsetsContext value={safeAreaInsets}>
        <View ref={ref} style={PAGE_STYLE}>
          {children}
        </View>
      </SafeAreaInsetsContext>
    </ScreenInsetsContext>
  )
}

/** With the page of a place, what the frame draws for it waits too. */
export const KEEPS_PAGES_ALIVE = true

interface KeepAliveFramePartProps {
  /** Of the tab bar: it belongs to this one alone. */
  page: string
  isHidden: boolean
  children: ReactNode
}

/** Around what the frame draws for one page. */
export function KeepAliveFramePart({ page, isHidden, children }: KeepAliveFramePartProps) {
  const path = usePathname()
  const ref = useElementRegistration(element => {
    pageNamesByFramePart.set(element, page)
    const stopPreserving = keepLayoutWhileFramePartHidden(element)
    return () => {
      stopPreserving()
      pageNamesByFramePart.delete(element)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the router has followed, and what it shows holds again
  useLayoutEffect(() => {
    setElementHidden(elementOf(ref), isHidden)
  }, [path, isHidden])
  return (
    <View ref={ref} style={PART_STYLE}>
      <Activity mode={isHidden ? 'hidden' : 'visible'}>
        <View style={CONTENT_STYLE}>{children}</View>
      </Activity>
    </View>
  )
}

function useElementRegistration(register: (element: HTMLElement) => () => void) {
  const ref = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an element belongs to one page
  useLayoutEffect(() => register(elementOf(ref)), [])
  return ref
}

/** In a browser a view is its element. */
const elementOf = ({ current }: RefObject<unknown>) => current as HTMLElement

const PAGE_STYLE = { flex: 1 } as const
/** Its pieces lie in the frame. */
const PART_STYLE = { position: 'static', flexShrink: 1, pointerEvents: 'box-none' } as const
const CONTENT_STYLE = { display: FRAME_CONTENT_CSS_DISPLAY } as const
