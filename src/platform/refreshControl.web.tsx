// Browsers know no pulling down, and the framework's stand-in does nothing: this one follows the finger.
import { type ReactNode, type TouchEvent, useRef } from 'react'
import { ActivityIndicator, type RefreshControlProps, View } from 'react-native'

/** How far the sign has to come down before the list is read anew. */
const ENOUGH = 56
const FURTHEST = 80
const SIZE = 36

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
  const sign = useRef<HTMLDivElement>(null)
  const pull = useRef<Pull | null>(null)

  const show = (shift: number, glides: boolean) => {
    const style = sign.current?.style
    if (!style) return
    style.transition = glides ? 'transform 180ms, opacity 180ms' : 'none'
    style.transform = `translateY(${shift - SIZE}px)`
    style.opacity = String(Math.min(1, shift / ENOUGH))
  }
  const begin = ({ touches, currentTarget }: TouchEvent<HTMLElement>) => {
    const finger = touches[0]
    const list = currentTarget.firstElementChild
    const isFree = enabled && onRefresh && !refreshing && touches.length === 1
    pull.current =
      isFree && finger && list && list.scrollTop <= 0
        ? { x: finger.clientX, y: finger.clientY, isDown: null, shift: 0 }
        : null
    // Under whatever lies over the top of the list.
    if (pull.current && sign.current && list?.firstElementChild) {
      const room = Number.parseFloat(getComputedStyle(list.firstElementChild).paddingTop) || 0
      sign.current.style.top = `${Math.max(0, room - SIZE / 2)}px`
    }
  }
  const move = ({ touches }: TouchEvent<HTMLElement>) => {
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
    const { isDown, shift } = pull.current ?? {}
    pull.current = null
    if (!isDown) return
    show(0, true)
    if (shift !== undefined && shift >= ENOUGH) onRefresh?.()
  }
  return (
    <View style={style}>
      <div
        style={INSIDE}
        onTouchStart={begin}
        onTouchMove={move}
        onTouchEnd={end}
        onTouchCancel={() => {
          pull.current = null
          show(0, true)
        }}
      >
        {children}
      </div>
      <div ref={sign} aria-hidden style={SIGN}>
        <ActivityIndicator size="small" color={tintColor} />
      </div>
      {refreshing && (
        <div
          role="status"
          style={{ ...SIGN, opacity: 1, top: sign.current?.style.top || 0, transform: 'none' }}
        >
          <ActivityIndicator size="small" color={tintColor} />
        </div>
      )}
    </View>
  )
}

const INSIDE = { display: 'flex', flexDirection: 'column', flex: 1, minHeight: 0 } as const
const SIGN = {
  position: 'absolute',
  left: 0,
  right: 0,
  height: SIZE,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  opacity: 0,
  pointerEvents: 'none',
} as const
