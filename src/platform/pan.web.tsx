// The browser's twin.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { subscribeToDrags } from './browserPan'
import type { CustomPanRecognition, PanAreaProps, PanDistanceThresholds, PanGestureOptions } from './pan'

export type {
  CustomPanRecognition as CustomPanActivation,
  PanAreaProps,
  PanDistanceThresholds as PanThresholds,
  PanGestureOptions as PanOptions,
}

export const PanGestureRoot = View

export function PanGestureArea({ pan, style, ...view }: PanAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(pan)
  useLayoutEffect(() => {
    latest.current = pan
  })
  useLayoutEffect(() => subscribeToDrags(area.current as unknown as HTMLElement, () => latest.current), [])
  // Whoever judges each touch may leave the mouse to the text.
  const allowsSelection = 'isDrag' in pan.activation
  return <View ref={area} style={[styles[pan.axis], !allowsSelection && styles.plain, style]} {...view} />
}

const styles = StyleSheet.create({
  // What the browser may scroll by itself.
  x: { touchAction: 'pan-y' } as ViewStyle,
  y: { touchAction: 'none' } as ViewStyle,
  plain: { userSelect: 'none' } as ViewStyle,
})
