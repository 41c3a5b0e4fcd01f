// Values as blocks of dots, the latest columns when not all have room.
import Svg, { Text } from 'react-native-svg'
import { useColors, withAlpha } from '@/ui/theme/theme'
import { BLOCK_SIZE, heatmapCells, skippedColumns } from './blockShapes'
import { Cells, Measured } from './kit'
import { cutLabel, labelWidth } from './labels'
import { useAxis } from './visualColors'

interface HeatmapProps {
  values: readonly (readonly number[])[]
  rows: readonly string[]
  columns: readonly string[]
  tint: string
}

const LABEL_DISTANCE = 36
const LABEL_GAP = 6
const ROW_LABELS = { least: 34, most: 90 }

export function Heatmap({ values, rows, columns, tint }: HeatmapProps) {
  const { content } = useColors()
  const axis = useAxis()
  const rowLabels = rows.map(label => cutLabel(label, ROW_LABELS.most - LABEL_GAP))
  const left = rowLabels.reduce(
    (widest, label) => Math.max(widest, Math.ceil(labelWidth(label)) + LABEL_GAP),
    rows.length && ROW_LABELS.least,
  )
  const top = columns.length ? 18 : 0
  const height = top + values.length * BLOCK_SIZE
  return (
    <Measured height={height}>
      {width => (
        <Svg width={width} height={height}>
          <Cells
            paths={heatmapCells(values, width - left, tint, withAlpha(content, 0.07))}
            x={left}
            y={top}
          />
          {rowLabels.map((label, i) =>
            rows.length > 4 && i % 2 === 1 ? null : (
              // biome-ignore lint/suspicious/noArrayIndexKey: two rows may be named alike
              <Text {...axis} key={i} x={0} y={top + BLOCK_SIZE * i + 6 + 3.5}>
                {label}
              </Text>
            ),
          )}
          {spacedLabels(columns.slice(skippedColumns(values, width - left))).map(({ label, x }) => (
            <Text {...axis} key={x} x={left + x} y={top / 2 + 3.5}>
              {label}
            </Text>
          ))}
        </Svg>
      )}
    </Measured>
  )
}

/** Repeated labels, as the months of days are, show once; others only where there is room. */
export function spacedLabels(labels: readonly string[]): { label: string; x: number }[] {
  const shown: { label: string; x: number }[] = []
  let free = 0
  labels.forEach((label, i) => {
    const x = BLOCK_SIZE * i
    if (x < free || label === shown.at(-1)?.label) return
    shown.push({ label, x })
    free = x + Math.max(LABEL_DISTANCE, labelWidth(label) + LABEL_GAP)
  })
  return shown
}
