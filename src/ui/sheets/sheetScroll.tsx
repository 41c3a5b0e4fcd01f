// Lets the content of a sheet with two heights expand it: by scrolling, by a swipe, or by asking.
import {
  Children,
  cloneElement,
  createContext,
  isValidElement,
  type ReactNode,
  useContext,
  useRef,
} from 'react'
import {
  type GestureResponderEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  SectionList,
  StyleSheet,
  View,
} from 'react-native'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { ScrollView } from '@/ui/lists/ScrollView'
import { List } from '../lists/List'
import { shouldExpandDetentOnScroll, shouldExpandDetentOnTouchMove } from './sheetRules'

type ScrollEvent = NativeSyntheticEvent<NativeScrollEvent>

export interface SheetScroll {
  hasDetents: boolean
  expanded: boolean
  expandToFull: () => void
  collapseToHalf: () => void
  onScroll: (event: ScrollEvent) => void
}

const nothing = () => {}

/**
 * Outside a provider, a component reads this default: no detents, not expanded, and functions that
 * do nothing, so callers can use them without a check.
 */
export const SheetScrollContext = createContext<SheetScroll>({
  hasDetents: false,
  expanded: false,
  expandToFull: nothing,
  collapseToHalf: nothing,
  onScroll: nothing,
})

export function useBottomSheetScroll(): SheetScroll {
  return useContext(SheetScrollContext)
}

/**
 * A missing offset counts as 0, which is below the scroll threshold of 12 points and so doesn't
 * expand the sheet.
 */
export function scrollExpands(event: ScrollEvent, expanded: boolean): boolean {
  return shouldExpandDetentOnScroll(event.nativeEvent?.contentOffset?.y ?? 0, expanded)
}

interface Scrollable {
  onScroll?: (event: ScrollEvent) => void
  scrollEventThrottle?: number
}

/**
 * Compared by component identity. A wrapper around one of these is recognised only if it has an
 * onScroll prop itself.
 */
const SCROLLERS = new Set<unknown>([ScrollView, List, SectionList, KeyboardAvoidScroll])

/** A single scrolling child tells the sheet of its scrolling, after its own handler has run. */
function withScrollReport(children: ReactNode, report: (event: ScrollEvent) => void): ReactNode {
  // Children.count also counts null and false, so a list beside a condition that is off counts as
  // two children and is returned unchanged.
  const only = Children.count(children) === 1 ? Children.toArray(children)[0] : null
  if (!isValidElement<Scrollable>(only) || !(only.props.onScroll || SCROLLERS.has(only.type))) return children
  const { props } = only
  return cloneElement(only, {
    scrollEventThrottle: props.scrollEventThrottle ?? 16,
    onScroll: (event: ScrollEvent) => {
      props.onScroll?.(event)
      report(event)
    },
  })
}

export function ExpandingContent({ scroll, children }: { scroll: SheetScroll; children: ReactNode }) {
  // The starting point of the touch being watched, or null when no swipe can expand the sheet.
  // It's a ref, so that storing it doesn't render the content again.
  const touch = useRef<{ x: number; y: number } | null>(null)
  const forget = () => {
    touch.current = null
  }
  return (
    <View
      style={styles.content}
      onTouchStart={({ nativeEvent }: GestureResponderEvent) => {
        touch.current = scroll.expanded ? null : { x: nativeEvent.pageX, y: nativeEvent.pageY }
      }}
      onTouchMove={({ nativeEvent }: GestureResponderEvent) => {
        const start = touch.current
        if (!start) return
        const [dx, dy] = [nativeEvent.pageX - start.x, nativeEvent.pageY - start.y]
        // With dx 10 and dy -20 the sheet expands. With dx 25 and dy -20 it doesn't, since the
        // finger has moved more sideways than up.
        if (!shouldExpandDetentOnTouchMove(dx, dy, scroll.expanded)) return
        // Cleared before the request, so that the remaining moves of this touch find no start and
        // one swipe asks only once.
        forget()
        scroll.expandToFull()
      }}
      onTouchEnd={forget}
      onTouchCancel={forget}
    >
      {withScrollReport(children, scroll.onScroll)}
    </View>
  )
}

const styles = StyleSheet.create({ content: { flex: 1, minHeight: 0 } })
