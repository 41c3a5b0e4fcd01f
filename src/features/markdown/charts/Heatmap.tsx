// A heatmap that shows each value as a block of dots. If there isn't enough space, only the latest columns are shown.
import Svg, { Text } from 'react-native-svg'
import { useColors, withAlpha } from '@/ui/theme/theme'
import { Cells, Measured } from './chartElements'
import { estimateLabelWidth, truncateLabel } from './chartLabels'
import { useAxis } from './chartStyles'
import {
  HEATMAP_BLOCK_SIZE_PX,
  heatmapPathsByColor,
  hiddenHeatmapColumnCount,
} from './heatmapAndProgressPaths'

interface HeatmapProps {
  values: readonly (readonly number[])[]
  rows: readonly string[]
  columns: readonly string[]
  tint: string
}

const MIN_LABEL_DISTANCE = 36
const LABEL_GAP = 6
const ROW_LABEL_WIDTH = { min: 34, max: 90 }

export function Heatmap({ values, rows, columns, tint }: HeatmapProps) {
  const { content } = useColors()
  const axisTextStyle = useAxis()
  const rowLabels = rows.map(label => truncateLabel(label, ROW_LABEL_WIDTH.max - LABEL_GAP))
  const left = rowLabels.reduce(
    (widest, label) => Math.max(widest, Math.ceil(estimateLabelWidth(label)) + LABEL_GAP),
    rows.length && ROW_LABEL_WIDTH.min,
  )
  const top = columns.length ? 18 : 0
  const height = top + values.length * HEATMAP_BLOCK_SIZE_PX
  return (
    <Measured height={height}>
      {width => (
        <Svg width={width} height={height}>
          <Cells
            paths={heatmapPathsByColor(values, width - left, tint, withAlpha(content, 0.07))}
            x={left}
            y={top}
          />
          {rowLabels.map((label, i) =>
            rows.length > 4 && i % 2 === 1 ? null : (
              // biome-ignore lint/suspicious/noArrayIndexKey: two rows may have the same label
              <Text {...axisTextStyle} key={i} x={0} y={top + HEATMAP_BLOCK_SIZE_PX * i + 6 + 3.5}>
                {label}
              </Text>
            ),
          )}
          {positionColumnLabels(columns.slice(hiddenHeatmapColumnCount(values, width - left))).map(
            ({ label, x }) => (
              <Text {...axisTextStyle} key={x} x={left + x} y={top / 2 + 3.5}>
                {label}
              </Text>
            ),
          )}
        </Svg>
      )}
    </Measured>
  )
}

/**
 * Returns the labels that fit without overlapping. A label that repeats the previous one, such as the month of each
 * day, is left out.
 */
export function positionColumnLabels(labels: readonly string[]): { label: string; x: number }[] {
  const visibleLabels: { label: string; x: number }[] = []
  let nextFreeX = 0
  labels.forEach((label, i) => {
    const x = HEATMAP_BLOCK_SIZE_PX * i
    if (x < nextFreeX || label === visibleLabels.at(-1)?.label) return
    visibleLabels.push({ label, x })
    nextFreeX = x + Math.max(MIN_LABEL_DISTANCE, estimateLabelWidth(label) + LABEL_GAP)
  })
  return visibleLabels
}
