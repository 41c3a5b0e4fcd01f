// Lets the content of a sheet with two heights expand the sheet: by scrolling, by a swipe, or with a function call.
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
import { shouldExpandDetentOnScroll, shouldExpandDetentOnTouchMove } from './sheetGestureRules'

type ScrollEvent = NativeSyntheticEvent<NativeScrollEvent>

export interface SheetExpansionControls {
  hasDetents: boolean
  expanded: boolean
  expandToFull: () => void
  collapseToHalf: () => void
  onScroll: (event: ScrollEvent) => void
}

const noop = () => {}

/**
 * Without a provider above, content sees a sheet without detents, and its calls do nothing.
 * Components can therefore use the hook outside a sheet too.
 */
export const SheetExpansionContext = createContext<SheetExpansionControls>({
  hasDetents: false,
  expanded: false,
  expandToFull: noop,
  collapseToHalf: noop,
  onScroll: noop,
})

export function useBottomSheetScroll(): SheetExpansionControls {
  return useContext(SheetExpansionContext)
}

/**
 * An event without an offset counts as 0, the top of the content.
 */
export function shouldScrollExpandSheet(event: ScrollEvent, isSheetExpanded: boolean): boolean {
  return shouldExpandDetentOnScroll(event.nativeEvent?.contentOffset?.y ?? 0, isSheetExpanded)
}

interface Scrollable {
  onScroll?: (event: ScrollEvent) => void
  scrollEventThrottle?: number
}

/**
 * Compared by identity. A component that wraps one of these isn't recognized, unless its element
 * has an `onScroll` prop of its own.
 */
const SCROLLING_COMPONENTS = new Set<unknown>([ScrollView, List, SectionList, KeyboardAvoidScroll])

/**
 * Passes the scroll events of the sheet's content to `listener`, after the content's own handler. Only works if the
 * content is a single scrolling component.
 */
function withScrollListener(children: ReactNode, listener: (event: ScrollEvent) => void): ReactNode {
  // A lone `null` or `false` also counts as one child, but `toArray` drops it, so `onlyChild` is
  // undefined and the children are returned unchanged. A fragment isn't unpacked: a list inside
  // one gets no listener.
  const onlyChild = Children.count(children) === 1 ? Children.toArray(children)[0] : null
  if (
    !isValidElement<Scrollable>(onlyChild) ||
    !(onlyChild.props.onScroll || SCROLLING_COMPONENTS.has(onlyChild.type))
  )
    return children
  const { props } = onlyChild
  return cloneElement(onlyChild, {
    scrollEventThrottle: props.scrollEventThrottle ?? 16,
    onScroll: (event: ScrollEvent) => {
      props.onScroll?.(event)
      listener(event)
    },
  })
}

/**
 * Two ways lead to a larger sheet: scroll events go to `scroll.onScroll`, and an upward swipe
 * calls `expandToFull` directly. The swipe also works on content that is too short to scroll or
 * that `withScrollListener` can't extend.
 */
export function ExpandSheetOnScroll({
  scroll,
  children,
}: {
  scroll: SheetExpansionControls
  children: ReactNode
}) {
  // Where the current touch began, or null if it can no longer expand the sheet. A ref, because
  // touch moves mustn't render the content again.
  const touch = useRef<{ x: number; y: number } | null>(null)
  const endTouch = () => {
    touch.current = null
  }
  return (
    <View
      style={styles.content}
      onTouchStart={({ nativeEvent }: GestureResponderEvent) => {
        // A touch that starts while the sheet is expanded is ignored until it ends, even if the
        // sheet collapses in the meantime.
        touch.current = scroll.expanded ? null : { x: nativeEvent.pageX, y: nativeEvent.pageY }
      }}
      onTouchMove={({ nativeEvent }: GestureResponderEvent) => {
        const start = touch.current
        if (!start) return
        const [dx, dy] = [nativeEvent.pageX - start.x, nativeEvent.pageY - start.y]
        if (!shouldExpandDetentOnTouchMove(dx, dy, scroll.expanded)) return
        // Forgetting the start makes the remaining moves of this touch return early, so one swipe
        // calls `expandToFull` only once.
        endTouch()
        scroll.expandToFull()
      }}
      onTouchEnd={endTouch}
      onTouchCancel={endTouch}
    >
      {withScrollListener(children, scroll.onScroll)}
    </View>
  )
}

const styles = StyleSheet.create({ content: { flex: 1, minHeight: 0 } })
