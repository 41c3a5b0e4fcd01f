// Visuals as a list of JSON blocks: texts, figures, charts and tables.
import { isRecord, listOf, numberOf, type PayloadRecord, recordOf, textOf } from '@/tarn/tools/payload'
import { type StatNode, textNode, type VisualNode } from './tree'

const CHART_HEIGHT = 180

export function convertSpecBlock(block: unknown): VisualNode | null {
  if (!isRecord(block)) return null
  switch (textOf(block.type)) {
    case 'markdown':
    case 'text':
      return textNode(textOf(block.text) ?? textOf(block.content) ?? '')
    case 'stats':
      return stats(block)
    case 'bar-chart':
      return titled(block, barChart(block))
    case 'line-chart':
      return titled(block, lineChart(block))
    case 'table':
      return titled(block, table(block))
    default:
      return null
  }
}

function titled({ title }: PayloadRecord, node: VisualNode | null): VisualNode | null {
  const heading = textNode(textOf(title) ?? '', 'subtitle')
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

export function mapToneColor(tone: unknown): string {
  return (typeof tone === 'string' && TONES.get(tone)) || 'ink'
}

function stats({ items }: PayloadRecord): VisualNode | null {
  const children = listOf(items).flatMap((item): StatNode[] => {
    if (!isRecord(item)) return []
    const label = textOf(item.label)
    const value = textOf(item.value) ?? numberOf(item.value)?.toString()
    if (!label || !value) return []
    const detail = textOf(item.detail) ?? null
    return [{ kind: 'stat', label, value, detail, color: mapToneColor(item.tone) }]
  })
  if (children.length === 0) return null
  return { kind: 'grid', columns: Math.min(3, children.length), gap: 10, children }
}

function barChart(block: PayloadRecord): VisualNode | null {
  const labels: string[] = []
  const values: number[] = []
  const baselines: number[] = []
  for (const item of listOf(block.items)) {
    const { label, value, baseline } = recordOf(item)
    const name = textOf(label)
    const height = numberOf(value)
    if (name === undefined || height === undefined) continue
    labels.push(name)
    values.push(height)
    baselines.push(numberOf(baseline) ?? Number.NaN)
  }
  if (labels.length === 0) return null
  const series = [{ label: textOf(block.valueLabel) ?? 'Value', values, color: 'series1' }]
  if (baselines.every(Number.isFinite)) {
    const label = textOf(block.baselineLabel) ?? 'Baseline'
    series.push({ label, values: baselines, color: 'series2' })
  }
  return { kind: 'chart', chart_type: 'bar', labels, series, height: CHART_HEIGHT }
}

function lineChart(block: PayloadRecord): VisualNode | null {
  const labels = listOf(block.labels).map(cellText)
  const series = listOf(block.series).flatMap((one, i) => {
    const { name, values: written } = recordOf(one)
    const values = listOf(written)
    if (values.length === 0) return []
    const label = textOf(name) ?? `Series ${i + 1}`
    return [
      { label, values: values.map(value => numberOf(value) ?? Number.NaN), color: `series${(i % 6) + 1}` },
    ]
  })
  if (labels.length === 0 || series.length === 0) return null
  return { kind: 'chart', chart_type: 'line', labels, series, height: CHART_HEIGHT }
}

function table(block: PayloadRecord): VisualNode | null {
  const columns = listOf(block.columns)
    .map(column => {
      if (typeof column === 'string') return column
      return isRecord(column) ? (textOf(column.label) ?? textOf(column.key) ?? '') : ''
    })
    .filter(column => column !== '')
  if (columns.length === 0) return null
  const rows = listOf(block.rows).map(row => listOf(row).map(cellText))
  return { kind: 'table', columns, rows }
}

/** Lists and records have no text: a deep one would overflow the stack. */
function cellText(value: unknown): string {
  return typeof value === 'object' ? '' : String(value)
}
