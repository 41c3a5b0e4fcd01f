// The browser's twin.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { watchDrags } from './browserPan'
import type { Pan, PanAreaProps, PanJudge, PanReach } from './pan'

export type { Pan, PanAreaProps, PanJudge, PanReach }

export const PanRoot = View

export function PanArea({ pan, style, ...view }: PanAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(pan)
  useLayoutEffect(() => {
    latest.current = pan
  })
  useLayoutEffect(() => watchDrags(area.current as unknown as HTMLElement, () => latest.current), [])
  // Whoever judges each touch may leave the mouse to the text.
  const selects = 'isDrag' in pan.begins
  return <View ref={area} style={[styles[pan.axis], !selects && styles.plain, style]} {...view} />
}

const styles = StyleSheet.create({
  // What the browser may scroll by itself.
  x: { touchAction: 'pan-y' } as ViewStyle,
  y: { touchAction: 'none' } as ViewStyle,
  plain: { userSelect: 'none' } as ViewStyle,
})
