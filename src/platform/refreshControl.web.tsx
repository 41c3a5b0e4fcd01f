// Pull to refresh for browsers, where React Native Web's own `RefreshControl` does nothing. The list follows the
// finger, and stays pulled down until the refresh is complete.
import { type ReactNode, type TouchEvent, useEffect, useRef } from 'react'
import { ActivityIndicator, type RefreshControlProps, View } from 'react-native'

/** How far the list must be pulled down to start a refresh. */
const REFRESH_DISTANCE = 56
const MAX_PULL_DISTANCE = 88
/** How far the list stays pulled down during a refresh. */
const OPEN_DISTANCE = 44
const SPINNER_HEIGHT = 20
/** If no refresh has started within this time after the list was released, the list moves back. */
const REFRESH_START_MS = 400

interface Pull {
  x: number
  y: number
  /** Null until the direction of the movement is clear. */
  isPullingDown: boolean | null
  distance: number
}

/** `children` is the list, because React Native Web renders a scroll view inside of its refresh control. */
export function RefreshControl(props: RefreshControlProps & { children?: ReactNode }) {
  const { refreshing, onRefresh, tintColor, enabled = true, style, children } = props
  const frame = useRef<HTMLDivElement>(null)
  const spinner = useRef<HTMLDivElement>(null)
  const pull = useRef<Pull | null>(null)
  const isHeldOpen = useRef(false)
  const isRefreshing = useRef(refreshing)

  const list = () => frame.current?.firstElementChild
  const moveContent = (distance: number, animated: boolean) => {
    const content = list()?.firstElementChild
    if (!(content instanceof HTMLElement) || !spinner.current) return
    const transition = animated ? 'transform 200ms ease-out, opacity 200ms' : 'none'
    Object.assign(content.style, { transition, transform: distance > 0 ? `translateY(${distance}px)` : '' })
    // Center the spinner in the gap above the content, below any header that covers the top of the list.
    const paddingTop = Number.parseFloat(getComputedStyle(content).paddingTop) || 0
    const spinnerTop = paddingTop + (distance - SPINNER_HEIGHT) / 2
    const opacity = String(Math.min(1, distance / OPEN_DISTANCE))
    // Remove the invisible spinner from the layout, because its animation would make the browser paint every frame.
    const display = distance > 0 ? 'block' : 'none'
    Object.assign(spinner.current.style, {
      transition,
      transform: `translateY(${spinnerTop}px)`,
      opacity,
      display,
    })
  }
  const close = () => {
    isHeldOpen.current = false
    moveContent(0, true)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list only moves back when a refresh ends
  useEffect(() => {
    isRefreshing.current = refreshing
    if (!refreshing && isHeldOpen.current) close()
  }, [refreshing])

  const begin = ({ touches }: TouchEvent) => {
    const finger = touches[0]
    const isFree = enabled && onRefresh && !isHeldOpen.current && touches.length === 1
    const isAtTop = (list()?.scrollTop ?? 1) <= 0
    pull.current =
      isFree && isAtTop && finger
        ? { x: finger.clientX, y: finger.clientY, isPullingDown: null, distance: 0 }
        : null
  }
  const move = ({ touches }: TouchEvent) => {
    const finger = touches[0]
    const currentPull = pull.current
    if (!currentPull || !finger) return
    const [right, down] = [finger.clientX - currentPull.x, finger.clientY - currentPull.y]
    if (currentPull.isPullingDown === null && Math.hypot(right, down) > 8)
      currentPull.isPullingDown = down > Math.abs(right)
    if (!currentPull.isPullingDown) return
    currentPull.distance = Math.min(MAX_PULL_DISTANCE, Math.max(0, down / 2))
    moveContent(currentPull.distance, false)
  }
  const end = () => {
    const currentPull = pull.current
    pull.current = null
    if (!currentPull?.isPullingDown) return
    if (currentPull.distance < REFRESH_DISTANCE) {
      close()
      return
    }
    isHeldOpen.current = true
    moveContent(OPEN_DISTANCE, true)
    onRefresh?.()
    setTimeout(() => {
      if (!isRefreshing.current) close()
    }, REFRESH_START_MS)
  }
  const cancel = () => {
    if (pull.current?.isPullingDown) close()
    pull.current = null
  }
  return (
    <View style={style}>
      <div
        ref={frame}
        style={FRAME_STYLE}
        onTouchStart={begin}
        onTouchMove={move}
        onTouchEnd={end}
        onTouchCancel={cancel}
      >
        {children}
      </div>
      <div ref={spinner} aria-hidden style={SPINNER_STYLE}>
        <ActivityIndicator size="small" color={tintColor} />
      </div>
    </View>
  )
}

const FRAME_STYLE = { display: 'flex', flexDirection: 'column', flex: 1, minHeight: 0 } as const
const SPINNER_STYLE = {
  position: 'absolute',
  top: 0,
  left: 0,
  right: 0,
  height: SPINNER_HEIGHT,
  display: 'none',
  pointerEvents: 'none',
} as const
