// Browsers know no pulling down, and the framework's stand-in does nothing: here the list follows the finger, and stays
// open at its top until it was read anew.
import { type ReactNode, type TouchEvent, useEffect, useRef } from 'react'
import { ActivityIndicator, type RefreshControlProps, View } from 'react-native'

/** How far the list has to come down before it is read anew. */
const ENOUGH = 56
const FURTHEST = 88
const HELD = 44
const SIGN_HEIGHT = 20
/** A list that isn't being read by then has nothing to wait for. */
const BEGINS_WITHIN_MS = 400

interface Pull {
  x: number
  y: number
  /** Null until the finger has said where it goes. */
  isDown: boolean | null
  shift: number
}

/** `children` is the list: the scroll view puts itself inside. */
export function RefreshControl(props: RefreshControlProps & { children?: ReactNode }) {
  const { refreshing, onRefresh, tintColor, enabled = true, style, children } = props
  const frame = useRef<HTMLDivElement>(null)
  const sign = useRef<HTMLDivElement>(null)
  const pull = useRef<Pull | null>(null)
  const isHeld = useRef(false)
  const isReading = useRef(refreshing)

  const list = () => frame.current?.firstElementChild
  const show = (shift: number, glides: boolean) => {
    const content = list()?.firstElementChild
    if (!(content instanceof HTMLElement) || !sign.current) return
    const transition = glides ? 'transform 200ms ease-out, opacity 200ms' : 'none'
    Object.assign(content.style, { transition, transform: shift > 0 ? `translateY(${shift}px)` : '' })
    // In the middle of what has opened, below whatever lies over the top of the list.
    const room = Number.parseFloat(getComputedStyle(content).paddingTop) || 0
    const place = room + (shift - SIGN_HEIGHT) / 2
    const opacity = String(Math.min(1, shift / HELD))
    // Unseen it must not turn: that would have the browser draw frame after frame.
    const display = shift > 0 ? 'block' : 'none'
    Object.assign(sign.current.style, { transition, transform: `translateY(${place}px)`, opacity, display })
  }
  const letGo = () => {
    isHeld.current = false
    show(0, true)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: it ends with the reading alone
  useEffect(() => {
    isReading.current = refreshing
    if (!refreshing && isHeld.current) letGo()
  }, [refreshing])

  const begin = ({ touches }: TouchEvent) => {
    const finger = touches[0]
    const isFree = enabled && onRefresh && !isHeld.current && touches.length === 1
    const isAtTop = (list()?.scrollTop ?? 1) <= 0
    pull.current =
      isFree && isAtTop && finger ? { x: finger.clientX, y: finger.clientY, isDown: null, shift: 0 } : null
  }
  const move = ({ touches }: TouchEvent) => {
    const finger = touches[0]
    const now = pull.current
    if (!now || !finger) return
    const [right, down] = [finger.clientX - now.x, finger.clientY - now.y]
    if (now.isDown === null && Math.hypot(right, down) > 8) now.isDown = down > Math.abs(right)
    if (!now.isDown) return
    now.shift = Math.min(FURTHEST, Math.max(0, down / 2))
    show(now.shift, false)
  }
  const end = () => {
    const now = pull.current
    pull.current = null
    if (!now?.isDown) return
    if (now.shift < ENOUGH) {
      letGo()
      return
    }
    isHeld.current = true
    show(HELD, true)
    onRefresh?.()
    setTimeout(() => {
      if (!isReading.current) letGo()
    }, BEGINS_WITHIN_MS)
  }
  const cancel = () => {
    if (pull.current?.isDown) letGo()
    pull.current = null
  }
  return (
    <View style={style}>
      <div
        ref={frame}
        style={FRAME}
        onTouchStart={begin}
        onTouchMove={move}
        onTouchEnd={end}
        onTouchCancel={cancel}
      >
        {children}
      </div>
      <div ref={sign} aria-hidden style={SIGN}>
        <ActivityIndicator size="small" color={tintColor} />
      </div>
    </View>
  )
}

const FRAME = { display: 'flex', flexDirection: 'column', flex: 1, minHeight: 0 } as const
const SIGN = {
  position: 'absolute',
  top: 0,
  left: 0,
  right: 0,
  height: SIGN_HEIGHT,
  display: 'none',
  pointerEvents: 'none',
} as const
