// Takes the finger that paints over a picture, and tells the brush where on the picture it is.
import { StyleSheet } from 'react-native'
import { scheduleOnRN } from '@/platform/motion'
import { TouchArea } from '@/platform/touchArea'
import type { Brush } from '@/tarn/media/edits/brush'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { useStableCallback } from '@/ui/useStableCallback'
import type { Rect, Size } from './placement'

const THINNEST = 4

interface MaskCanvasProps {
  stage: Size
  /** Where the picture stands on it. */
  shown: Rect
  /** The brush's diameter as a part of the stage's shorter side. */
  size: number
  brush: Brush
  onStroke: (stroke: MaskStroke) => void
}

export function MaskCanvas({ stage, shown, size, brush, onStroke }: MaskCanvasProps) {
  /** A finger that slips off the stage stays at its edge. */
  const placeOf = (x: number, y: number) => ({
    x: (Math.min(Math.max(x, 0), stage.width) - shown.left) / shown.width,
    y: (Math.min(Math.max(y, 0), stage.height) - shown.top) / shown.width,
  })
  const putDown = useStableCallback((x: number, y: number) => {
    const points = Math.max(THINNEST, size * Math.min(stage.width, stage.height))
    brush.putDown(points / shown.width, placeOf(x, y))
  })
  const move = useStableCallback((x: number, y: number) => brush.moveTo(placeOf(x, y)))
  const lift = useStableCallback(() => {
    const stroke = brush.lift()
    if (stroke) onStroke(stroke)
  })
  return (
    <TouchArea
      style={StyleSheet.absoluteFill}
      touches={{
        onDown: (x, y) => {
          'worklet'
          scheduleOnRN(putDown, x, y)
        },
        onMove: (x, y) => {
          'worklet'
          scheduleOnRN(move, x, y)
        },
        onUp: () => {
          'worklet'
          scheduleOnRN(lift)
        },
        // What was painted before the system took the finger away stays.
        onLost: () => {
          'worklet'
          scheduleOnRN(lift)
        },
      }}
    />
  )
}
