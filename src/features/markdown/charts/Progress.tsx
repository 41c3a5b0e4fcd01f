// A progress bar with a label. The filled part gets brighter towards its end.
import { View } from 'react-native'
import Svg from 'react-native-svg'
import { withAlpha } from '@/ui/theme/theme'
import { ChartText } from './ChartText'
import { Cells, Measured } from './chartElements'
import { formatPercent } from './chartScale'
import { PROGRESS_BAR_HEIGHT, progressBarPathsByColor } from './heatmapAndProgressPaths'

interface ProgressProps {
  label: string
  value: number
  /**
   * A maximum of 0 is treated as 1, so the share can be computed without dividing by zero.
   */
  max: number
  detail?: string
  tint: string
}

export function Progress({ label, value, max, detail, tint }: ProgressProps) {
  // 30 of 120 gives 0.25, and results outside 0 to 1 are clamped. Both the percentage and the bar
  // use this share, so 150 of 100 shows as 100 percent with a full bar, and a negative value as an
  // empty one.
  const filled = Math.min(Math.max(value / (max || 1), 0), 1)
  return (
    <View style={{ gap: 8 }}>
      <View style={{ flexDirection: 'row', alignItems: 'baseline', gap: 8 }}>
        <ChartText size={13} numberOfLines={1} style={{ flex: 1 }}>
          {label}
        </ChartText>
        <ChartText size={12} opacity={0.55} mono>
          {formatPercent(filled * 100)}
        </ChartText>
      </View>
      <Measured height={PROGRESS_BAR_HEIGHT}>
        {width => (
          <Svg width={width} height={PROGRESS_BAR_HEIGHT}>
            <Cells paths={progressBarPathsByColor(filled, width, tint, withAlpha(tint, 0.14))} />
          </Svg>
        )}
      </Measured>
      {detail && (
        <ChartText size={12} opacity={0.55}>
          {detail}
        </ChartText>
      )}
    </View>
  )
}
