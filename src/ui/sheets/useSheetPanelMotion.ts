// The motion of one opened sheet: its entrance and exit, the drag, and the move between its two heights.
// Everything a finger does changes animated values only, so the content is never redrawn during a drag.
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useKeyboardAnimation } from '@/platform/keyboard'
import {
  type SharedValue,
  scheduleOnRN,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withSpring,
  withTiming,
} from '@/platform/motion'
import type { PanGestureOptions } from '@/platform/pan'
import { haptics } from '@/ui/haptics'
import { snapTiming, useReduceMotion } from '@/ui/theme/animationTimings'
import { type OpenCloseAnimationOptions, useOpenAnimationProgress } from './openTransition'
import {
  computeDraggedSheetHeight,
  computeSheetDragOffset,
  getSheetMotionConfig,
  MIN_SHEET_DRAG_DISTANCE,
  resolveDetentTransition,
  shouldDismissSheet,
} from './sheetGestureRules'

/** What stays free below the status area, however high the keyboard pushes the panel. */
const TOP_GAP = 8

interface SheetPanelOptions extends Pick<OpenCloseAnimationOptions, 'open' | 'onExited'> {
  onClose: () => void
  /** [collapsed, expanded] in points, or null for a sheet as high as its content. */
  heights: readonly [number, number] | null
  maxHeight: number
  windowHeight: number
  topInset: number
  bottomInset: number
  followsKeyboard: boolean
  draggable: boolean
}

export function useSheetPanelMotion(options: SheetPanelOptions) {
  const { open, onClose, onExited, heights, maxHeight, bottomInset } = options
  const reduceMotion = useReduceMotion()
  const config = getSheetMotionConfig(reduceMotion)
  const [expanded, setExpanded] = useState(false)
  const [collapsedHeight, expandedHeight] = heights ?? [0, 0]
  const detent = expanded ? expandedHeight : collapsedHeight
  const hasDetents = heights !== null

  const progress = useOpenAnimationProgress({ open, onExited, reduceMotion, ...config })
  const dragOffset = useSharedValue(0)
  // Until it has been laid out it may be as high as it can: less, and its top would flash up before it slides in.
  const panelHeight = useSharedValue(heights ? collapsedHeight : maxHeight)
  const detentHeight = useSharedValue(collapsedHeight)

  const settle = (value: SharedValue<number>, to: number) => {
    'worklet'
    value.set(reduceMotion ? to : withSpring(to, config.spring))
  }

  const settledDetent = useRef(detent)
  useEffect(() => {
    if (settledDetent.current === detent) return
    settledDetent.current = detent
    panelHeight.set(detent)
    detentHeight.set(
      reduceMotion ? withTiming(detent, snapTiming(0, true)) : withSpring(detent, config.spring),
    )
  }, [detent, reduceMotion, config.spring, panelHeight, detentHeight])

  // Asking to close is only a request: a sheet whose owner keeps it open comes back to its place. The
  // counter changes in the same redraw as the owner's answer, so the answer is known here.
  const [closeRequests, setCloseRequests] = useState(0)
  const requestClose = () => {
    haptics.selection()
    onClose()
    setCloseRequests(count => count + 1)
  }
  const settleBack = () => {
    'worklet'
    settle(dragOffset, 0)
    if (hasDetents) settle(detentHeight, detent)
  }
  const settleBackIfOpen = useEffectEvent(() => {
    if (open) settleBack()
  })
  useEffect(() => {
    if (closeRequests > 0) settleBackIfOpen()
  }, [closeRequests])

  const changeDetent = (toExpanded: boolean) => {
    haptics.selection()
    setExpanded(toExpanded)
  }
  const isExpanded = useRef(false)
  useLayoutEffect(() => {
    isExpanded.current = expanded
  }, [expanded])
  const goTo = (toExpanded: boolean) => {
    if (!heights || isExpanded.current === toExpanded) return
    // Marked at once, so that two calls before the next drawing count as one.
    isExpanded.current = toExpanded
    changeDetent(toExpanded)
  }

  const drag: PanGestureOptions = {
    enabled: options.draggable,
    axis: 'y',
    // Until it is clearly vertical it may become a tap.
    activation: { along: MIN_SHEET_DRAG_DISTANCE, across: 2 * MIN_SHEET_DRAG_DISTANCE },
    onMove: distance => {
      'worklet'
      if (hasDetents && !expanded && distance < 0) {
        dragOffset.set(0)
        detentHeight.set(computeDraggedSheetHeight(distance, collapsedHeight, expandedHeight))
      } else {
        dragOffset.set(computeSheetDragOffset(distance))
      }
    },
    onEnd: (distance, velocity) => {
      'worklet'
      const height = panelHeight.get()
      const transition = hasDetents
        ? resolveDetentTransition(expanded, distance, velocity, height)
        : shouldDismissSheet(distance, velocity, height)
          ? 'dismiss'
          : 'stay'
      if (transition === 'dismiss') {
        // The panel leaves from where it was let go.
        scheduleOnRN(requestClose)
        return
      }
      if (transition === 'stay') return settleBack()
      settle(dragOffset, 0)
      scheduleOnRN(changeDetent, transition === 'expand')
    },
    onCancel: settleBack,
  }

  const keyboard = useKeyboardAnimation()
  const followsKeyboard = open && options.followsKeyboard
  const lift = useDerivedValue(() => {
    const keyboardLift = -keyboard.height.get() - bottomInset * keyboard.progress.get()
    return followsKeyboard ? Math.max(0, keyboardLift) : 0
  })
  const motionStyle = useAnimatedStyle(() => {
    if (!config.useSlide) return { opacity: progress.get(), transform: [{ translateY: -lift.get() }] }
    const hidden = (1 - progress.get()) * panelHeight.get()
    return { opacity: 1, transform: [{ translateY: hidden + dragOffset.get() - lift.get() }] }
  })
  // A high panel gives way to the keyboard at its top, so that its last field can still be scrolled into sight.
  const availableHeight = options.windowHeight - options.topInset - TOP_GAP
  const heightStyle = useAnimatedStyle(() => ({
    maxHeight: Math.min(maxHeight, availableHeight - lift.get()),
    ...(hasDetents && { height: detentHeight.get() }),
  }))
  const scrimStyle = useAnimatedStyle(() => ({ opacity: progress.get() }))

  return {
    expanded,
    goTo,
    drag,
    panelStyle: [heightStyle, motionStyle],
    scrimStyle,
    onPanelLayout: (height: number) => {
      if (height > 0) panelHeight.set(height)
    },
  }
}
