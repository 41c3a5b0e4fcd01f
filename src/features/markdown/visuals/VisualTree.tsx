// Renders a visual: charts, texts and controls that an agent has arranged. It isn't interactive, and its controls only
// show a state.
import { type ReactNode, useState } from 'react'
import { View, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { Text } from '@/ui/text/Text'
import { MAX_FONT_SCALE, RADIUS_CURVE, themedStyles, weights, withAlpha } from '@/ui/theme/theme'
import { WideContentScroll } from '../blocks/WideContentScroll'
import { Cartesian } from '../charts/Cartesian'
import { ChartText } from '../charts/ChartText'
import { useVisualColor } from '../charts/chartStyles'
import { Donut } from '../charts/Donut'
import { Gauge } from '../charts/Gauge'
import { Heatmap } from '../charts/Heatmap'
import { Progress } from '../charts/Progress'
import { type InlineVisualTextSize, type VisualNode, visualAspectRatio } from './inlineVisualNode'
import { ReadOnlyControl } from './ReadOnlyControl'
import { ShapeCanvas } from './ShapeCanvas'
import { StatisticView } from './StatisticView'

/**
 * Calls itself through `ChildNodes` and `Grid` for nodes that contain others, so nesting may be of
 * any depth. The hooks stand before the switch because they have to run in the same order whatever
 * the kind.
 */
export function VisualTree({ node }: { node: VisualNode }) {
  const t = useT()
  const styles = useStyles()
  const colorOf = useVisualColor()
  switch (node.kind) {
    case 'column':
    case 'card':
      return (
        <View style={[{ gap: node.gap }, node.kind === 'card' && styles.card]}>
          <ChildNodes nodes={node.children} />
        </View>
      )
    // Cells start at 120 and grow to fill their line. In a width of 300 with a gap of 8, two cells
    // need 248 and fit, while a third would need 376 and wraps. The first two then grow to 146,
    // and the third takes a whole line.
    case 'row':
      return (
        <View style={[styles.row, { gap: node.gap }]}>
          <ChildNodes nodes={node.children} cell={styles.rowCell} />
        </View>
      )
    // A component of its own, because it needs state for its width and a hook can't be called
    // inside a case.
    case 'grid':
      return <Grid {...node} />
    case 'text': {
      // The line height follows the size: 14 gives 20.3, rounded to 20. Sizes above `body` get the
      // heavier weight, so changing `body` in the table also moves that limit.
      const size = TEXT_SIZES[node.size]
      return (
        <Text
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          style={{
            fontSize: size,
            lineHeight: Math.round(size * 1.45),
            fontWeight: size > TEXT_SIZES.body ? weights.title : weights.regular,
            color: colorOf(node.color ?? 'ink'),
          }}
        >
          {node.text}
        </Text>
      )
    }
    case 'stat':
      return <StatisticView node={node} />
    case 'table':
      return <Table columns={node.columns} rows={node.rows} />
    case 'chart':
      // A height of 0 or less counts as not given and becomes 220.
      return (
        <Cartesian
          kind={node.chart_type}
          series={node.series}
          labels={node.labels}
          height={node.height > 0 ? node.height : 220}
        />
      )
    case 'gauge':
      // `tint` comes after the spread, so the resolved color wins over a field of that name in the
      // node. The heatmap and the progress bar rely on the same order.
      return <Gauge {...node} tint={colorOf(node.color)} />
    case 'donut':
      return <Donut slices={node.slices} label={node.label} value={node.value} />
    case 'heatmap':
      return <Heatmap {...node} tint={colorOf(node.color)} />
    case 'progress':
      return <Progress {...node} tint={colorOf(node.color)} />
    case 'canvas':
      return <ShapeCanvas node={node} />
    case 'scene':
      // The placeholder takes the proportions of the scene it stands for.
      return (
        <View
          style={[styles.card, styles.scene, { aspectRatio: visualAspectRatio(node.width, node.height) }]}
        >
          <ChartText size={12} opacity={0.55}>
            {t('Open this 3D scene in Tarn on your computer to see it.')}
          </ChartText>
        </View>
      )
    // Needs its own case, since the default would hand the node to `ReadOnlyControl`, which
    // accepts only controls.
    case 'unknown':
      return null
    default:
      return <ReadOnlyControl node={node} />
  }
}

const TEXT_SIZES: Record<InlineVisualTextSize, number> = {
  caption: 11,
  small: 12,
  body: 14,
  subtitle: 17,
  title: 22,
  hero: 34,
}

/** If the style `cell` is given, each node is rendered in its own cell. The cell of an unknown node stays empty. */
function ChildNodes({ nodes, cell }: { nodes: readonly VisualNode[]; cell?: ViewStyle }): ReactNode {
  // The index as key ties state, such as the measured width of a grid, to the position in the
  // list. Without `cell` there is no wrapper, so an unknown node in a column leaves no element and
  // no extra gap.
  return nodes.map((node, i) => {
    // biome-ignore-start lint/suspicious/noArrayIndexKey: nodes have no id
    if (!cell) return <VisualTree key={i} node={node} />
    return (
      <View key={i} style={cell}>
        <VisualTree node={node} />
      </View>
    )
    // biome-ignore-end lint/suspicious/noArrayIndexKey: as above
  })
}

/**
 * Decides how many columns fit. Gaps aren't counted, so cells can end up somewhat narrower: a
 * width of 360 with a gap of 12 gives two cells of 174.
 */
const MIN_CELL_WIDTH = 180

function Grid({ columns, gap, children }: Extract<VisualNode, { kind: 'grid' }>) {
  const [width, setWidth] = useState(0)
  // `columns` is an upper limit. With 3 columns, a width of 400 and a gap of 12, only 2 fit, and
  // each cell gets (400 - 12) / 2 = 194. The lower limit of 1 covers widths below 180 and prevents
  // a division by zero in the next step.
  const columnCount = Math.max(1, Math.min(columns, Math.floor(width / MIN_CELL_WIDTH)))
  // Round down. Otherwise the last cell of a full row could wrap to the next row.
  const cell = { width: Math.floor((width - gap * (columnCount - 1)) / columnCount) }
  // The outer view is rendered right away, because its layout event supplies the width. The
  // children wait for that, as their cells would have a width of 0 until then.
  return (
    <View
      onLayout={event => setWidth(event.nativeEvent.layout.width)}
      style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap }}
    >
      {width > 0 && <ChildNodes nodes={children} cell={cell} />}
    </View>
  )
}

/**
 * The column names become row 0, which is why that index gets the heavier, fainter style. Rows are
 * laid out independently, and only the fixed cell width keeps their columns aligned. Five columns
 * take 550, which may be more than the screen offers, hence the scroll view. A row with fewer
 * cells just ends earlier.
 */
function Table({ columns, rows }: { columns: readonly string[]; rows: readonly (readonly string[])[] }) {
  const styles = useStyles()
  return (
    <WideContentScroll>
      <View>
        {[columns, ...rows].map((row, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no id
          <View key={i} style={styles.tableRow}>
            {row.map((cell, j) => (
              <ChartText
                // biome-ignore lint/suspicious/noArrayIndexKey: cells have no id
                key={j}
                size={12}
                opacity={i === 0 ? 0.65 : 1}
                style={[styles.tableCell, i === 0 && { fontWeight: weights.title }]}
              >
                {cell}
              </ChartText>
            ))}
          </View>
        ))}
      </View>
    </WideContentScroll>
  )
}

/**
 * `minWidth` in `rowCell` repeats the basis of 120, so that `flexShrink` can't squeeze a cell
 * below it.
 */
const useStyles = themedStyles(({ content }) => ({
  card: {
    padding: 16,
    borderRadius: 16,
    ...RADIUS_CURVE,
    backgroundColor: withAlpha(content, 0.03),
    borderWidth: 1,
    borderColor: withAlpha(content, 0.08),
  },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start' },
  rowCell: { flexGrow: 1, flexShrink: 1, flexBasis: 120, minWidth: 120 },
  scene: { alignItems: 'center', justifyContent: 'center' },
  tableRow: { flexDirection: 'row', borderBottomWidth: 1, borderBottomColor: withAlpha(content, 0.08) },
  tableCell: { width: 110, padding: 8 },
}))
