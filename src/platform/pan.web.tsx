import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { subscribeToDrags } from './browserDrags'
import type {
  PanActivationCallbacks,
  PanDistanceThresholds,
  PanGestureAreaProps,
  PanGestureOptions,
} from './pan'

export type { PanActivationCallbacks, PanDistanceThresholds, PanGestureAreaProps, PanGestureOptions }

export const PanGestureRoot = View

export function PanGestureArea({ pan, style, ...view }: PanGestureAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(pan)
  useLayoutEffect(() => {
    latest.current = pan
  })
  useLayoutEffect(() => subscribeToDrags(area.current as unknown as HTMLElement, () => latest.current), [])
  // If a drag has custom conditions (`isDrag`), they may exclude the mouse. So text can still be selected with the
  // mouse.
  const allowsSelection = 'isDrag' in pan.activation
  return <View ref={area} style={[styles[pan.axis], !allowsSelection && styles.plain, style]} {...view} />
}

const styles = StyleSheet.create({
  // `touchAction` defines the directions in which the browser may still scroll: for horizontal drags only vertically,
  // for vertical drags not at all.
  x: { touchAction: 'pan-y' } as ViewStyle,
  y: { touchAction: 'none' } as ViewStyle,
  plain: { userSelect: 'none' } as ViewStyle,
})
