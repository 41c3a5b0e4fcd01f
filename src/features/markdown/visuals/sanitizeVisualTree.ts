// Makes a visual from an agent safe to render: every field gets a valid type, and the size is limited. Otherwise,
// thirty lines that each use the previous one twice would create a billion nodes.
import { asNumber, isRecord, listOrEmpty, type UnknownRecord } from '@/tarn/tools/payloadValues'
import { type CanvasShape, INLINE_VISUAL_TEXT_SIZES, type VisualNode } from './inlineVisualNode'

/**
 * The root has depth 0, so nodes down to depth 24 are kept, which makes 25 levels. Children below
 * that are replaced by an ellipsis or left out.
 */
const MAX_DEPTH = 24
/** Approximate height of a line of text in pixels. `MAX_LINES` limits the height of a visual. */
const LINE_HEIGHT = 20
/**
 * The budget for one visual, about 20,000 pixels. Wide content is charged in the same unit, for
 * example one line for each table cell.
 */
const MAX_LINES = 1000
const MAX_CHART_HEIGHT = 1000
const MAX_GAP = 64

/**
 * Accepts anything, including null, and returns null unless the root is a record with a text as
 * its `kind`. A new sanitizer is needed for each tree, because its budget isn't reset.
 */
export function sanitizeVisualTree(root: unknown): VisualNode | null {
  return new TreeSanitizer().sanitizeNode(root, 0)
}

const ELLIPSIS = '…'
const ELLIPSIS_NODE: VisualNode = { kind: 'text', text: ELLIPSIS, size: 'body', color: 'muted' }

class TreeSanitizer {
  /**
   * All nodes of a tree draw on this one counter in reading order, so a large early child can
   * leave nothing for its later siblings. Negative values are expected and mean the same as 0.
   */
  private linesLeft = MAX_LINES
  /**
   * Set by the first container that is cut short. Later ones lose their remaining children without
   * another ellipsis.
   */
  private hasEllipsis = false

  /**
   * Copies known fields into a new node and calls itself through `sanitizeChildren`. The line
   * taken here for every node bounds the total, even when a few shared objects would unfold into a
   * billion nodes. The cases below charge more for tall nodes or long lists.
   */
  sanitizeNode(value: unknown, depth: number): VisualNode | null {
    if (!isRecord(value) || typeof value.kind !== 'string') return null
    this.linesLeft--
    switch (value.kind) {
      case 'column':
      case 'row':
      case 'card':
        return { kind: value.kind, gap: readGap(value), children: this.sanitizeChildren(value, depth) }
      case 'grid': {
        // A grid needs at least one column, so 0 and negative counts become 1.
        const columns = Math.max(1, numberOr(value.columns, 1))
        return { kind: 'grid', columns, gap: readGap(value), children: this.sanitizeChildren(value, depth) }
      }
      case 'text': {
        const size = INLINE_VISUAL_TEXT_SIZES.find(known => known === value.size) ?? 'body'
        return { kind: 'text', text: textOr(value.text, ''), size, ...readColor(value) }
      }
      case 'stat':
        return this.sanitizeStatistic(value)
      case 'table':
        // The header is charged before the rows because properties are evaluated in the order they
        // are written.
        return { kind: 'table', columns: this.texts(value.columns), rows: this.rows(value.rows) }
      case 'chart':
        return this.sanitizeChart(value)
      case 'gauge':
        this.linesLeft -= 10
        return { kind: 'gauge', ...readRange(value), ...readColor(value), ...optionalText(value, 'unit') }
      case 'progress': {
        // `min` is left out on purpose, as a progress node has no such field.
        const { label, value: filled, max } = readRange(value)
        return {
          kind: 'progress',
          label,
          value: filled,
          max,
          ...readColor(value),
          ...optionalText(value, 'detail'),
        }
      }
      case 'donut':
        return {
          kind: 'donut',
          slices: this.records(value.slices, 1).map(slice => ({
            label: textOr(slice.label, ''),
            value: numberOr(slice.value, 0),
            ...readColor(slice),
          })),
          ...optionalText(value, 'label'),
          ...optionalText(value, 'value'),
        }
      case 'heatmap':
        // Values are charged by row and not by cell, and row labels are charged again: three rows
        // with labels cost 1 + 3 + 3 = 7 lines.
        return {
          kind: 'heatmap',
          values: this.takeFitting(listOrEmpty(value.values), 1).map(readNumbers),
          rows: this.texts(value.rows),
          columns: listOrEmpty(value.columns).map(label => textOr(label, '')),
          ...readColor(value),
        }
      case 'button':
        return { kind: 'button', label: textOr(value.label, ''), disabled: value.disabled === true }
      case 'toggle':
        return { kind: 'toggle', label: textOr(value.label, ''), value: value.value === true }
      case 'input': {
        const [label, text] = [textOr(value.label, ''), textOr(value.value, '')]
        return { kind: 'input', label, value: text, placeholder: textOr(value.placeholder, '') }
      }
      case 'select': {
        const options = listOrEmpty(value.options).map(option => textOr(option, ''))
        // The fallback of -1 matches no option, whereas 0 would select the first one.
        return {
          kind: 'select',
          label: textOr(value.label, ''),
          options,
          selected: numberOr(value.selected, -1),
        }
      }
      case 'slider':
        return { kind: 'slider', ...readRange(value) }
      case 'tabs':
        return { kind: 'tabs', labels: this.texts(value.labels), selected: numberOr(value.selected, -1) }
      case 'canvas':
        this.linesLeft -= 10
        // With the 10 lines above, a canvas with 20 shapes costs 31. Shapes of an unknown kind are
        // dropped only after they were charged.
        return {
          kind: 'canvas',
          width: numberOr(value.width, 0),
          height: numberOr(value.height, 0),
          shapes: this.records(value.shapes, 1).flatMap(shape => readShape(shape) ?? []),
        }
      case 'scene':
        this.linesLeft -= 10
        return { kind: 'scene', width: numberOr(value.width, 0), height: numberOr(value.height, 0) }
      default:
        // Returned instead of null so that the neighbors in a row or grid keep their places.
        return { kind: 'unknown' }
    }
  }

  private sanitizeChildren({ children }: UnknownRecord, depth: number): VisualNode[] {
    const nodes: VisualNode[] = []
    for (const child of listOrEmpty(children)) {
      // Tested once for each child, before it is read. As soon as the budget is used up, all
      // containers that are still being read stop here, so the work ends soon after.
      if (this.linesLeft <= 0 || depth >= MAX_DEPTH) {
        if (!this.hasEllipsis) nodes.push(ELLIPSIS_NODE)
        this.hasEllipsis = true
        break
      }
      const node = this.sanitizeNode(child, depth + 1)
      if (node) nodes.push(node)
    }
    return nodes
  }

  private sanitizeStatistic(value: UnknownRecord): VisualNode {
    this.linesLeft -= 4
    // Missing points are dropped, so [1, null, 3] becomes [1, 3]. If nothing remains, the node
    // gets no `trend` at all.
    const trend = numbersOrNaN(value.trend).filter(point => !Number.isNaN(point))
    return {
      kind: 'stat',
      label: textOr(value.label, ''),
      value: textOr(value.value, ''),
      detail: textOr(value.detail, '') || null,
      ...readColor(value),
      ...optionalText(value, 'delta'),
      ...(value.lower_is_better === true && { lower_is_better: true }),
      ...(trend.length > 0 && { trend }),
    }
  }

  private sanitizeChart(value: UnknownRecord): VisualNode {
    // Limited first, so that the cost below matches the height that is returned. A height of 180
    // costs 10 + 9 lines on top of the one for the node.
    const height = Math.min(numberOr(value.height, 0), MAX_CHART_HEIGHT)
    // Without the `Math.max`, a negative height could give lines back to the budget.
    this.linesLeft -= 10 + Math.max(height, 0) / LINE_HEIGHT
    return {
      kind: 'chart',
      chart_type: textOr(value.chart_type, 'line'),
      labels: listOrEmpty(value.labels).map(label => textOr(label, '')),
      series: this.records(value.series, 2).map(series => ({
        label: textOr(series.label, ''),
        values: numbersOrNaN(series.values),
        ...readColor(series),
      })),
      height,
    }
  }

  private rows(value: unknown): string[][] {
    const rows: string[][] = []
    for (const row of listOrEmpty(value)) {
      // The extra row has a single cell, whatever the number of columns. It doesn't set
      // `hasEllipsis`, so a container may still add its own ellipsis.
      if (this.linesLeft <= 0) return [...rows, [ELLIPSIS]]
      rows.push(this.texts(row))
    }
    return rows
  }

  private texts(value: unknown): string[] {
    return this.takeFitting(listOrEmpty(value), 1).map(text => textOr(text, ''))
  }

  private records(value: unknown, cost: number): UnknownRecord[] {
    // Filters after charging, so invalid entries use up space as well.
    return this.takeFitting(listOrEmpty(value), cost).filter(isRecord)
  }

  /** Returns as many items as fit into the remaining space. */
  private takeFitting<T>(items: readonly T[], cost: number): readonly T[] {
    // Rounds up, so 5 lines at a cost of 2 admit three items and leave -1. The `Math.max` matters
    // once the budget is negative, because `slice(0, -1)` would return all items but the last.
    const fitting = items.slice(0, Math.max(0, Math.ceil(this.linesLeft / cost)))
    this.linesLeft -= fitting.length * cost
    return fitting
  }
}

const MAX_NUMBER = 1e100

/** Limits a number to values that a chart can show. Extreme numbers would make the steps of a scale infinite or 0. */
function numberOr(value: unknown, fallback: number): number {
  const number = asNumber(value) ?? fallback
  // Values between -1e-100 and 1e-100 become 0, so 1e-310 is 0 while 1.7e308 is cut to 1e100
  // below.
  if (Math.abs(number) < 1 / MAX_NUMBER) return 0
  return Math.min(Math.max(number, -MAX_NUMBER), MAX_NUMBER)
}

/** Returns a text or number as text, and `fallback` for everything else, such as lists and records. */
function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : (asNumber(value)?.toString() ?? fallback)
}

function readGap(value: UnknownRecord): number {
  // Keeps the gap between 0 and 64, and uses 0 if it is missing.
  return Math.min(Math.max(numberOr(value.gap, 0), 0), MAX_GAP)
}

function readNumbers(value: unknown): number[] {
  return listOrEmpty(value).map(item => numberOr(item, 0))
}

/** Uses NaN for missing numbers. As 0, a day without data would look like the worst day. */
function numbersOrNaN(value: unknown): number[] {
  // `numberOr` alone can't show that a number is missing, so this is tested separately. Numbers
  // that exist are still limited.
  return listOrEmpty(value).map(item => (asNumber(item) === undefined ? Number.NaN : numberOr(item, 0)))
}

function readRange(value: UnknownRecord) {
  return {
    label: textOr(value.label, ''),
    value: numberOr(value.value, 0),
    min: numberOr(value.min, 0),
    max: numberOr(value.max, 100),
  }
}

function readColor(value: UnknownRecord): { color?: string } {
  // Checks only the type. Whether the text names a color that can be drawn is left to the code
  // that uses it.
  return typeof value.color === 'string' ? { color: value.color } : {}
}

function optionalText<Name extends string>(value: UnknownRecord, name: Name): { [key in Name]?: string } {
  // Leaves the key out for an empty text, so a reader has to handle only a missing field or a text
  // with content.
  const text = textOr(value[name], '')
  return (text === '' ? {} : { [name]: text }) as { [key in Name]?: string }
}

function readShape(shape: UnknownRecord): CanvasShape | null {
  // Missing coordinates and sizes become 0, so a shape with a known kind is kept even when it is
  // incomplete.
  const numberAt = (name: string) => numberOr(shape[name], 0)
  switch (shape.kind) {
    case 'rect':
      return {
        kind: 'rect',
        x: numberAt('x'),
        y: numberAt('y'),
        width: numberAt('width'),
        height: numberAt('height'),
        ...readColor(shape),
      }
    case 'circle':
      return {
        kind: 'circle',
        x: numberAt('x'),
        y: numberAt('y'),
        radius: numberAt('radius'),
        ...readColor(shape),
      }
    case 'line': {
      const ends = { x1: numberAt('x1'), y1: numberAt('y1'), x2: numberAt('x2'), y2: numberAt('y2') }
      return { kind: 'line', ...ends, width: numberAt('width'), ...readColor(shape) }
    }
    case 'polyline': {
      const points = listOrEmpty(shape.points).map((point): [number, number] => {
        // Takes the first two items and ignores the rest, so [1, 2, 3] becomes [1, 2].
        const [x, y] = listOrEmpty(point)
        return [numberOr(x, 0), numberOr(y, 0)]
      })
      return { kind: 'polyline', points, width: numberAt('width'), ...readColor(shape) }
    }
    case 'label':
      return {
        kind: 'label',
        x: numberAt('x'),
        y: numberAt('y'),
        text: textOr(shape.text, ''),
        ...readColor(shape),
      }
    default:
      // The canvas case turns null into an empty list for `flatMap`, which removes the shape.
      return null
  }
}
