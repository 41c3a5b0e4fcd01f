// What was painted over a picture, and what is being painted. It fills the picture and ends at its edges.
import { memo, useSyncExternalStore } from 'react'
import { StyleSheet, View } from 'react-native'
import { Path, Svg } from '@/platform/svg'
import type { Brush } from '@/tarn/media/edits/brush'
import { DRAWN_WIDTH, type MaskStroke, strokeToSvgPath } from '@/tarn/media/edits/maskStrokes'

const CORAL = 'rgb(240, 113, 86)'
const SHEER = 0.48

interface PaintedMaskProps {
  strokes: readonly MaskStroke[]
  brush: Brush
  /** The picture's height in its widths. */
  ratio: number
}

export function PaintedMask({ strokes, brush, ratio }: PaintedMaskProps) {
  return (
    <View style={styles.over}>
      <Strokes strokes={strokes} ratio={ratio} />
      {/* As one picture, or its pieces would show where they meet. */}
      <View style={[styles.over, { opacity: SHEER }]} needsOffscreenAlphaCompositing>
        <FinishedPieces brush={brush} ratio={ratio} />
        <Tip brush={brush} ratio={ratio} />
      </View>
    </View>
  )
}

const Strokes = memo(function Strokes({ strokes, ratio }: Pick<PaintedMaskProps, 'strokes' | 'ratio'>) {
  if (strokes.length === 0) return null
  return (
    <Drawing ratio={ratio}>
      {strokes.map(stroke => (
        <Line key={stroke.id} path={strokeToSvgPath(stroke)} size={stroke.size} opacity={SHEER} />
      ))}
    </Drawing>
  )
})

type GrowingProps = Pick<PaintedMaskProps, 'brush' | 'ratio'>

const NO_PIECES: readonly string[] = []

function FinishedPieces({ brush, ratio }: GrowingProps) {
  const read = () => brush.snapshot()?.pieces ?? NO_PIECES
  const pieces = useSyncExternalStore(brush.subscribe, read, read)
  const size = brush.snapshot()?.size ?? 0
  if (pieces.length === 0) return null
  return (
    <Drawing ratio={ratio}>
      {pieces.map(path => (
        <Line key={path} path={path} size={size} />
      ))}
    </Drawing>
  )
}

function Tip({ brush, ratio }: GrowingProps) {
  const stroke = useSyncExternalStore(brush.subscribe, brush.snapshot, brush.snapshot)
  if (!stroke) return null
  return (
    <Drawing ratio={ratio}>
      <Line path={stroke.tip} size={stroke.size} />
    </Drawing>
  )
}

function Drawing({ ratio, children }: { ratio: number; children: React.ReactNode }) {
  return (
    <Svg style={styles.over} width="100%" height="100%" viewBox={`0 0 ${DRAWN_WIDTH} ${DRAWN_WIDTH * ratio}`}>
      {children}
    </Svg>
  )
}

const Line = memo(function Line({ path, size, opacity }: { path: string; size: number; opacity?: number }) {
  return (
    <Path
      d={path}
      fill="none"
      stroke={CORAL}
      strokeOpacity={opacity}
      strokeWidth={size * DRAWN_WIDTH}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  )
})

const styles = StyleSheet.create({
  over: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    bottom: 0,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
})
