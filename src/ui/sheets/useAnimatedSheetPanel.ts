// The animations of an open sheet: opening, closing, dragging, and the change between its two heights. Gestures only
// change animated values, so the content isn't rendered again during a drag.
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

/** Minimum gap between the status bar and the panel, even if the keyboard pushes the panel up. */
const TOP_GAP = 8

interface SheetPanelOptions extends Pick<OpenCloseAnimationOptions, 'open' | 'onExited'> {
  onClose: () => void
  /** [collapsed, expanded] in points, or null for a sheet that is as high as its content. */
  heights: readonly [number, number] | null
  maxHeight: number
  windowHeight: number
  topInset: number
  bottomInset: number
  followsKeyboard: boolean
  draggable: boolean
}

export function useAnimatedSheetPanel(options: SheetPanelOptions) {
  const { open, onClose, onExited, heights, maxHeight, bottomInset } = options
  const reduceMotion = useReduceMotion()
  const config = getSheetMotionConfig(reduceMotion)
  const [expanded, setExpanded] = useState(false)
  const [collapsedHeight, expandedHeight] = heights ?? [0, 0]
  const detent = expanded ? expandedHeight : collapsedHeight
  const hasDetents = heights !== null

  const progress = useOpenAnimationProgress({ open, onExited, reduceMotion, ...config })
  const dragOffset = useSharedValue(0)
  // Until the panel has been laid out, assume its maximum height. With a smaller value, its top edge would be visible
  // for a moment before it slides in.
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

  // Counts the sheet's requests to be closed, which the owner may ignore. The counter changes in the same render as
  // `open`. So the effect below can tell whether the sheet has to return to its position.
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
    // Updated at once, so that two calls before the next render count as one.
    isExpanded.current = toExpanded
    changeDetent(toExpanded)
  }

  const drag: PanGestureOptions = {
    enabled: options.draggable,
    axis: 'y',
    // Start the drag only when the movement is clearly vertical. Until then, the touch can still become a tap.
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
        // Don't move the panel back. The closing animation starts where the panel was released.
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
    const hiddenHeight = (1 - progress.get()) * panelHeight.get()
    return { opacity: 1, transform: [{ translateY: hiddenHeight + dragOffset.get() - lift.get() }] }
  })
  // When the keyboard opens, a tall panel shrinks at its top, so that its last field can still be scrolled into view.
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
