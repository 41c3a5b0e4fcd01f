// Where a browser lays its keyboard over the page, as Safari does on phones, the page ends above it. Others make the
// window lower by themselves, as public/index.html asks for.
import { isField } from './isTyping.web'
import { hasMouse } from './mouse'

/** Less is a bar of the browser. */
const LEAST_KEYBOARD = 100
/** A turned phone has less above its keyboard. There Safari shows the field and what stands around it. */
const LEAST_ROOM = 200
/** Less is a matter of rounding. */
const ENLARGED = 1.05
/** By then the page is laid out anew, and Safari, which had moved it, no longer tells its old place. */
const SETTLED_MS = 100

export function endAboveKeyboard(): () => void {
  const seen = window.visualViewport
  if (!seen) return () => {}
  const { documentElement, body } = document
  const makeRoom = () => {
    const isCovered = documentElement.clientHeight - seen.height > LEAST_KEYBOARD
    // Whoever has enlarged the page moves it himself.
    const isWhole = seen.scale < ENLARGED && seen.height >= LEAST_ROOM
    const isLower = isCovered && isWhole && !hasMouse() && isField(document.activeElement)
    body.style.height = isLower ? `${seen.height}px` : ''
    // What lies over the page comes along.
    body.style.transform = isLower ? `translateY(${window.scrollY + seen.offsetTop}px)` : ''
  }
  let settled: ReturnType<typeof setTimeout> | undefined
  let isResized = false
  const follow = ({ type }: Event) => {
    isResized ||= type === 'resize'
    makeRoom()
    clearTimeout(settled)
    settled = setTimeout(() => {
      makeRoom()
      const field = document.activeElement
      // What was scrolled by hand stays so.
      if (isResized && !hasMouse() && isField(field)) field?.scrollIntoView({ block: 'nearest' })
      isResized = false
    }, SETTLED_MS)
  }
  seen.addEventListener('resize', follow)
  seen.addEventListener('scroll', follow)
  return () => {
    clearTimeout(settled)
    seen.removeEventListener('resize', follow)
    seen.removeEventListener('scroll', follow)
  }
}

/** At a tap into a field with small letters an iPhone would enlarge the page, and leave it so. Two fingers still may. */
export function keepSize(): void {
  if (!CSS.supports('-webkit-touch-callout', 'none')) return
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (viewport) viewport.content += ', maximum-scale=1'
}
