// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen.
import { useIsFocused, usePathname } from 'expo-router'
import {
  type ComponentRef,
  type ReactNode,
  type RefObject,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { View } from 'react-native'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { InsetsContext } from '../frame/sessionLayout'
import { PLACES } from '../places/places'

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

const HOME = 'index'
const PLACE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

const pages = new Map<string, HTMLElement>()
const chatParts = new Set<HTMLElement>()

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
    return () => {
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

function useHeld<Value>(latest: Value, isFocused: boolean): Value {
  const [held, setHeld] = useState(latest)
  if (!isFocused || held === latest) return held
  setHeld(latest)
  return latest
}

/** Around what the frame draws for the chat home, and for no place. */
export function ChatPart({ children }: { children: ReactNode }) {
  const path = usePathname()
  const ref = useElement(element => {
    chatParts.add(element)
    return () => void chatParts.delete(element)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the router has followed, and what it shows holds again
  useLayoutEffect(() => {
    show(elementOf(ref), PART.display)
  }, [path])
  return (
    <View ref={ref} style={PART}>
      {children}
    </View>
  )
}

/** Gives the way back, or null when the page has yet to be built. */
export function showAhead(address: string): (() => void) | null {
  const page = pages.get(address.slice(1) || HOME)
  let screen = page?.parentElement
  while (screen && screen.style.display !== 'none') screen = screen.parentElement
  if (!page || !screen?.parentElement) return null
  const before: (() => void)[] = []
  const change = (element: Element | null, display: string) => {
    if (!(element instanceof HTMLElement)) return
    const { style } = element
    const [was, priority] = [style.display, style.getPropertyPriority('display')]
    before.push(() => style.setProperty('display', was, priority))
    show(element, display)
  }
  const isHome = page === pages.get(HOME)
  const body = page.closest<HTMLElement>(`[data-testid=${FRAME_BODY}]`)
  const padding = body?.style.paddingBottom ?? ''
  const footer = document.querySelector<HTMLElement>(`[data-testid=${FRAME_FOOTER}]`)
  // The frame lets the chat home run under the tab bar, and ends a place above it.
  const room = isHome || !footer ? '' : `${footer.offsetHeight}px`
  body?.style.setProperty('padding-bottom', room)
  before.push(() => body?.style.setProperty('padding-bottom', padding))
  for (const other of screen.parentElement.children) change(other, other === screen ? 'flex' : 'none')
  for (const part of chatParts) {
    change(part, isHome ? PART.display : 'none')
    if (isHome) for (const piece of part.children) change(piece, '')
  }
  return () => {
    for (const undo of before) undo()
  }
}

/** What waits is hidden with priority. */
function show({ style }: HTMLElement, display: string): void {
  style.removeProperty('display')
  style.display = display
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
const PART = { display: 'contents' } as const
