// Converts visuals that are written as a list of JSON blocks: texts, statistics, charts and tables.
import {
  asNumber,
  asText,
  isRecord,
  listOrEmpty,
  recordOrEmpty,
  type UnknownRecord,
} from '@/tarn/tools/payloadValues'
import { createVisualTextNode, type StatisticNode, type VisualNode } from './inlineVisualNode'

/**
 * Turns one loosely typed block into a node to draw, or into null if nothing in it can be shown.
 * convertSpecBlock picks a converter by the type of the block, and the converters skip incomplete
 * items or fill their gaps, so that one bad item doesn't cost the whole visual. Charts and tables
 * also pass through withTitle, which puts their title above them. No state is kept between calls.
 */
const CHART_HEIGHT = 180

export function convertSpecBlock(block: unknown): VisualNode | null {
  if (!isRecord(block)) return null
  switch (asText(block.type)) {
    case 'markdown':
    case 'text':
      return createVisualTextNode(asText(block.text) ?? asText(block.content) ?? '')
    case 'stats':
      return stats(block)
    case 'bar-chart':
      return withTitle(block, barChart(block))
    case 'line-chart':
      return withTitle(block, lineChart(block))
    case 'table':
      return withTitle(block, table(block))
    default:
      return null
  }
}

/**
 * A title is never shown alone: if the converter returned null, so does this. Without a heading,
 * the node stays unwrapped.
 */
function withTitle({ title }: UnknownRecord, node: VisualNode | null): VisualNode | null {
  const heading = createVisualTextNode(asText(title) ?? '', 'subtitle')
  return heading && node ? { kind: 'column', gap: 8, children: [heading, node] } : node
}

const TONES = new Map([
  ['accent', 'accent'],
  ['success', 'positive'],
  ['positive', 'positive'],
  ['warning', 'warning'],
  ['danger', 'negative'],
  ['negative', 'negative'],
])

/**
 * Tones that aren't in the map become 'ink'. A Map has no inherited keys, so even 'constructor' is
 * unknown here.
 */
export function mapToneColor(tone: unknown): string {
  return (typeof tone === 'string' && TONES.get(tone)) || 'ink'
}

function stats({ items }: UnknownRecord): VisualNode | null {
  const children = listOrEmpty(items).flatMap((item): StatisticNode[] => {
    if (!isRecord(item)) return []
    const label = asText(item.label)
    const value = asText(item.value) ?? asNumber(item.value)?.toString()
    if (!label || !value) return []
    const detail = asText(item.detail) ?? null
    return [{ kind: 'stat', label, value, detail, color: mapToneColor(item.tone) }]
  })
  if (children.length === 0) return null
  return { kind: 'grid', columns: Math.min(3, children.length), gap: 10, children }
}

function barChart(block: UnknownRecord): VisualNode | null {
  const labels: string[] = []
  const values: number[] = []
  const baselines: number[] = []
  for (const item of listOrEmpty(block.items)) {
    const { label, value, baseline } = recordOrEmpty(item)
    const name = asText(label)
    const height = asNumber(value)
    if (name === undefined || height === undefined) continue
    labels.push(name)
    values.push(height)
    // The three lists grow together, so an index means the same bar in each. NaN holds the place
    // of a missing baseline.
    baselines.push(asNumber(baseline) ?? Number.NaN)
  }
  if (labels.length === 0) return null
  const series = [{ label: asText(block.valueLabel) ?? 'Value', values, color: 'series1' }]
  // A single NaN leaves out the second series: baselines of 4, NaN and 6 give a chart with the
  // values only.
  if (baselines.every(Number.isFinite)) {
    const label = asText(block.baselineLabel) ?? 'Baseline'
    series.push({ label, values: baselines, color: 'series2' })
  }
  return { kind: 'chart', chart_type: 'bar', labels, series, height: CHART_HEIGHT }
}

function lineChart(block: UnknownRecord): VisualNode | null {
  const labels = listOrEmpty(block.labels).map(cellText)
  const series = listOrEmpty(block.series).flatMap((entry, i) => {
    const { name, values: rawValues } = recordOrEmpty(entry)
    const values = listOrEmpty(rawValues)
    if (values.length === 0) return []
    // The index also counts skipped entries: if the first has no values, the second is still
    // 'Series 2' in series2. Colors repeat after six, so index 6 gets series1 again.
    const label = asText(name) ?? `Series ${i + 1}`
    return [
      { label, values: values.map(value => asNumber(value) ?? Number.NaN), color: `series${(i % 6) + 1}` },
    ]
  })
  if (labels.length === 0 || series.length === 0) return null
  return { kind: 'chart', chart_type: 'line', labels, series, height: CHART_HEIGHT }
}

function table(block: UnknownRecord): VisualNode | null {
  const headings = listOrEmpty(block.columns).map(column => {
    if (typeof column === 'string') return column
    return isRecord(column) ? (asText(column.label) ?? asText(column.key) ?? '') : ''
  })
  // Leave out unnamed columns only at the end, so that the other headings stay above their columns.
  const columns = headings.slice(0, headings.findLastIndex(heading => heading !== '') + 1)
  // The headings 'Name', '', 'Price', '' keep the first three. If all are empty, findLastIndex
  // gives -1, so the slice is empty.
  if (columns.length === 0) return null
  const rows = listOrEmpty(block.rows).map(row => listOrEmpty(row).map(cellText))
  return { kind: 'table', columns, rows }
}

/** Lists and records become an empty text, because converting a deeply nested one would overflow the stack. */
function cellText(value: unknown): string {
  // Null has the type 'object' too and becomes empty, while 0 and false are written out.
  return typeof value === 'object' ? '' : String(value)
}
