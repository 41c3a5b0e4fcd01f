// What `showAhead` needs to find: the pages of the tab bar, and what the frame draws for each of them.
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
import { useHeld } from '@/ui/useHeld'
import { HOME } from '../frame/frameNames'
import { InsetsContext } from '../frame/sessionLayout'
import { PLACES } from '../places/places'
import { frameParts, pages } from './showAhead.web'
import { keepLayout, keepPieces, SHOWN_PIECES, setWaits } from './waitingLayout.web'

const PLACE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Around the page of each route of the stack. */
export function WaitingPage({ name, children }: { name: string; children: ReactNode }) {
  return name === HOME || PLACE_NAMES.has(name) ? <TabPage name={name}>{children}</TabPage> : children
}

/** The room in the frame changes with every page; one that waits keeps its own, and is as it was when it is shown. */
function TabPage({ name, children }: { name: string; children: ReactNode }) {
  const isFocused = useIsFocused()
  const room = useHeld(useContext(InsetsContext), isFocused)
  const edges = useHeld(useContext(SafeAreaInsetsContext), isFocused)
  const ref = useElement(element => {
    pages.set(name, element)
    const letGo = keepLayout(element)
    return () => {
      letGo()
      if (pages.get(name) === element) pages.delete(name)
    }
  })
  return (
    <InsetsContext value={room}>
      <SafeAreaInsetsContext value={edges}>
        <View ref={ref} style={WHOLE}>
          {children}
        </View>
      </SafeAreaInsetsContext>
    </InsetsContext>
  )
}

/** With the page of a place, what the frame draws for it waits too. */
export const KEEPS_PLACES = true

interface FramePartProps {
  /** Of the tab bar: it belongs to this one alone. */
  page: string
  waits: boolean
  children: ReactNode
}

/** Around what the frame draws for one page. */
export function FramePart({ page, waits, children }: FramePartProps) {
  const path = usePathname()
  const ref = useElement(element => {
    frameParts.set(element, page)
    const letGo = keepPieces(element)
    return () => {
      letGo()
      frameParts.delete(element)
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the router has followed, and what it shows holds again
  useLayoutEffect(() => {
    setWaits(elementOf(ref), waits)
  }, [path, waits])
  return (
    <View ref={ref} style={PART}>
      <Activity mode={waits ? 'hidden' : 'visible'}>
        <View style={PIECES}>{children}</View>
      </Activity>
    </View>
  )
}

function useElement(register: (element: HTMLElement) => () => void) {
  const ref = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an element belongs to one page
  useLayoutEffect(() => register(elementOf(ref)), [])
  return ref
}

/** In a browser a view is its element. */
const elementOf = ({ current }: RefObject<unknown>) => current as HTMLElement

const WHOLE = { flex: 1 } as const
/** Its pieces lie in the frame. */
const PART = { position: 'static', flexShrink: 1, pointerEvents: 'box-none' } as const
const PIECES = { display: SHOWN_PIECES } as const
