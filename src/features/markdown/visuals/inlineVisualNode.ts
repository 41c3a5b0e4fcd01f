// The nodes of an inline visual. The names must match the JSON that agents write.

export type InlineVisualTextSize = 'caption' | 'small' | 'body' | 'subtitle' | 'title' | 'hero'

export const INLINE_VISUAL_TEXT_SIZES: readonly InlineVisualTextSize[] = [
  'caption',
  'small',
  'body',
  'subtitle',
  'title',
  'hero',
]

export type VisualNode =
  | { kind: 'column' | 'row' | 'card'; gap: number; children: VisualNode[] }
  | { kind: 'grid'; columns: number; gap: number; children: VisualNode[] }
  | { kind: 'text'; text: string; size: InlineVisualTextSize; color?: string }
  | StatisticNode
  | { kind: 'table'; columns: string[]; rows: string[][] }
  | { kind: 'chart'; chart_type: string; labels: string[]; series: VisualSeries[]; height: number }
  | { kind: 'gauge'; label: string; value: number; min: number; max: number; color?: string; unit?: string }
  | { kind: 'progress'; label: string; value: number; max: number; color?: string; detail?: string }
  | {
      kind: 'donut'
      slices: { label: string; value: number; color?: string }[]
      label?: string
      value?: string
    }
  | { kind: 'heatmap'; values: number[][]; rows: string[]; columns: string[]; color?: string }
  | { kind: 'button'; label: string; disabled: boolean }
  | { kind: 'toggle'; label: string; value: boolean }
  | { kind: 'input'; label: string; value: string; placeholder: string }
  | { kind: 'select'; label: string; options: string[]; selected: number }
  | { kind: 'slider'; label: string; value: number; min: number; max: number }
  | { kind: 'tabs'; labels: string[]; selected: number }
  | { kind: 'canvas'; width: number; height: number; shapes: CanvasShape[] }
  | { kind: 'scene'; width?: number; height?: number }
  /** A kind that this version doesn't support. It still takes up its cell in a row or grid. */
  | { kind: 'unknown' }

export interface StatisticNode {
  kind: 'stat'
  label: string
  value: string
  detail: string | null
  color?: string
  delta?: string
  lower_is_better?: boolean
  trend?: number[]
}

interface VisualSeries {
  label: string
  values: number[]
  color?: string
}

export type CanvasShape = { color?: string } & (
  | { kind: 'rect'; x: number; y: number; width: number; height: number }
  | { kind: 'circle'; x: number; y: number; radius: number }
  | { kind: 'line'; x1: number; y1: number; x2: number; y2: number; width: number }
  | { kind: 'polyline'; points: [number, number][]; width: number }
  | { kind: 'label'; x: number; y: number; text: string }
)

/** Returns null for an empty text. */
export function createVisualTextNode(text: string, size: InlineVisualTextSize = 'body'): VisualNode | null {
  return text === '' ? null : { kind: 'text', text, size, color: 'ink' }
}

/** Aspect ratio of a drawing. A drawing is never more than four times as high as it is wide. */
export function visualAspectRatio(width = 0, height = 0): number {
  return width > 0 && height > 0 ? Math.max(width / height, 0.25) : 16 / 9
}
