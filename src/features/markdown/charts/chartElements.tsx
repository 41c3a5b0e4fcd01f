// Components that several charts share.
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { Path, Rect } from 'react-native-svg'
import { useScheme } from '@/ui/theme/theme'
import { CELL } from './ditherCells'

/**
 * Measures its width and then renders its children with it. The height is reserved from the start, so that the layout
 * doesn't jump.
 */
export function Measured({ height, children }: { height: number; children: (width: number) => ReactNode }) {
  const [width, setWidth] = useState(0)
  return (
    <View
      style={{ height, width: '100%' }}
      onLayout={event => setWidth(Math.floor(event.nativeEvent.layout.width))}
    >
      {width > 0 && children(width)}
    </View>
  )
}

/** Draws the result of `cells`: one path for each color. */
export function Cells({
  paths,
  x = 0,
  y = 0,
}: {
  paths: ReadonlyMap<string, string>
  x?: number
  y?: number
}) {
  return Array.from(paths, ([color, data]) => (
    <Path key={color} d={data} fill={color} transform={`translate(${x} ${y})`} />
  ))
}

/** A stroke with a glow around it. The glow is weaker in the light scheme. */
export function Line(props: { d: string; color: string; x: number; y: number; width: number }) {
  const { d, color, x, y, width } = props
  const glow = useScheme() === 'dark' ? 1 : 0.45
  const strokes = [
    [width + 10, 0.07 * glow],
    [width + 5, 0.14 * glow],
    [width, 1],
  ] as const
  return strokes.map(([strokeWidth, opacity]) => (
    <Path
      key={strokeWidth}
      d={d}
      transform={`translate(${x} ${y})`}
      stroke={color}
      strokeWidth={strokeWidth}
      strokeOpacity={opacity}
      strokeLinecap="round"
      strokeLinejoin="round"
      fill="none"
    />
  ))
}

/** Marks the end of a line. */
export function Marker({ x, y, color }: { x: number; y: number; color: string }) {
  const square = (side: number, opacity: number) => (
    <Rect x={x - side / 2} y={y - side / 2} width={side} height={side} fill={color} fillOpacity={opacity} />
  )
  return (
    <>
      {square(2 * CELL + 6, 0.25)}
      {square(2 * CELL, 1)}
    </>
  )
}
