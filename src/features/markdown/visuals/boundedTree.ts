// Makes any tree safe to draw: every field has its type, and the whole takes no more room than a person
// would scroll through. Thirty lines that each name the one before twice are a billion nodes.
import { isRecord, listOf, numberOf, type PayloadRecord } from '@/tarn/tools/payload'
import { TEXT_SIZES, type VisualNode, type VisualShape } from './tree'

/**
 * Depth of the deepest nodes that are read, with the root at 0. A container at depth 24 is still
 * returned, but an ellipsis can take the place of its children.
 */
const DEEPEST = 24
/** About the height of one line of text; a visual has room for so many. */
const LINE = 20
/**
 * Counted in lines, so 1000 of them at a height of 20 come to about 20,000. This is an estimate,
 * and the last node read may overdraw it.
 */
const ROOM = 1000
const HIGHEST_CHART = 1000
const WIDEST_GAP = 64

/**
 * Each call needs its own reader, because reading uses up `room` and `cut`. The result is null if
 * the root is no record or its `kind` is no string.
 */
export function boundedTree(root: unknown): VisualNode | null {
  return new TreeReader().node(root, 0)
}

const MORE = '…'
const CUT: VisualNode = { kind: 'text', text: MORE, size: 'body', color: 'muted' }

class TreeReader {
  /**
   * Counts down while the tree is read depth first, so earlier children get their room before
   * later ones. It can fall below 0, because `children` checks it before a node's cost is known.
   */
  private room = ROOM
  /**
   * Shared by the whole tree, so that the ellipsis node appears once and not in each container
   * that is cut short.
   */
  private cut = false

  /**
   * Builds a new node out of the known fields, so unknown fields are lost. Each node costs one
   * line here, and tall kinds take more below. An object that is used twice is read and paid for
   * twice, which is what ends the doubling of shared nodes.
   */
  node(value: unknown, depth: number): VisualNode | null {
    if (!isRecord(value) || typeof value.kind !== 'string') return null
    this.room--
    switch (value.kind) {
      case 'column':
      case 'row':
      case 'card':
        return { kind: value.kind, gap: gap(value), children: this.children(value, depth) }
      case 'grid': {
        const columns = Math.max(1, numberOr(value.columns, 1))
        return { kind: 'grid', columns, gap: gap(value), children: this.children(value, depth) }
      }
      case 'text': {
        const size = TEXT_SIZES.find(known => known === value.size) ?? 'body'
        return { kind: 'text', text: textOr(value.text, ''), size, ...color(value) }
      }
      case 'stat':
        return this.stat(value)
      case 'table':
        // The order of the properties matters: the column titles take their room first, and the
        // rows get what is left.
        return { kind: 'table', columns: this.texts(value.columns), rows: this.rows(value.rows) }
      case 'chart':
        return this.chart(value)
      case 'gauge':
        this.room -= 10
        return { kind: 'gauge', ...range(value), ...color(value), ...optionalText(value, 'unit') }
      case 'progress': {
        const { label, value: filled, max } = range(value)
        return {
          kind: 'progress',
          label,
          value: filled,
          max,
          ...color(value),
          ...optionalText(value, 'detail'),
        }
      }
      case 'donut':
        return {
          kind: 'donut',
          slices: this.some(value.slices, 1).map(slice => ({
            label: textOr(slice.label, ''),
            value: numberOr(slice.value, 0),
            ...color(slice),
          })),
          ...optionalText(value, 'label'),
          ...optionalText(value, 'value'),
        }
      case 'heatmap':
        // A row of values costs one line however many numbers it has, and each row label costs
        // another. Five labelled rows cost 1 + 5 + 5 = 11.
        return {
          kind: 'heatmap',
          values: this.within(listOf(value.values), 1).map(numbers),
          rows: this.texts(value.rows),
          columns: listOf(value.columns).map(label => textOr(label, '')),
          ...color(value),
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
        const options = listOf(value.options).map(option => textOr(option, ''))
        return {
          kind: 'select',
          label: textOr(value.label, ''),
          options,
          selected: numberOr(value.selected, -1),
        }
      }
      case 'slider':
        return { kind: 'slider', ...range(value) }
      case 'tabs':
        return { kind: 'tabs', labels: this.texts(value.labels), selected: numberOr(value.selected, -1) }
      case 'canvas':
        this.room -= 10
        return {
          kind: 'canvas',
          width: numberOr(value.width, 0),
          height: numberOr(value.height, 0),
          shapes: this.some(value.shapes, 1).flatMap(shape => readShape(shape) ?? []),
        }
      case 'scene':
        this.room -= 10
        return { kind: 'scene', width: numberOr(value.width, 0), height: numberOr(value.height, 0) }
      default:
        // A node with an unfamiliar kind keeps its place, unlike a value without a kind, which
        // becomes null and is dropped by `children`.
        return { kind: 'unknown' }
    }
  }

  private children({ children }: PayloadRecord, depth: number): VisualNode[] {
    const nodes: VisualNode[] = []
    for (const child of listOf(children)) {
      // Checked before each child, so once the room is gone every container still open stops at
      // its next child and the recursion unwinds quickly. An empty list never gets here and
      // therefore shows no ellipsis.
      if (this.room <= 0 || depth >= DEEPEST) {
        if (!this.cut) nodes.push(CUT)
        this.cut = true
        break
      }
      const node = this.node(child, depth + 1)
      if (node) nodes.push(node)
    }
    return nodes
  }

  private stat(value: PayloadRecord): VisualNode {
    this.room -= 4
    // Gaps are removed instead of kept as NaN, so the points after a gap move up. A trend without
    // a single number is left out of the node.
    const trend = knownNumbers(value.trend).filter(one => !Number.isNaN(one))
    return {
      kind: 'stat',
      label: textOr(value.label, ''),
      value: textOr(value.value, ''),
      detail: textOr(value.detail, '') || null,
      ...color(value),
      ...optionalText(value, 'delta'),
      ...(value.lower_is_better === true && { lower_is_better: true }),
      ...(trend.length > 0 && { trend }),
    }
  }

  private chart(value: PayloadRecord): VisualNode {
    // The height must be limited before it is charged. A chart of height 1e9 becomes 1000 and
    // costs 1 + 10 + 1000 / 20 = 61 lines, so a column of such charts is cut after 17.
    const height = Math.min(numberOr(value.height, 0), HIGHEST_CHART)
    // A negative height counts as 0 here, as it would otherwise add room.
    this.room -= 10 + Math.max(height, 0) / LINE
    return {
      kind: 'chart',
      chart_type: textOr(value.chart_type, 'line'),
      labels: listOf(value.labels).map(label => textOr(label, '')),
      series: this.some(value.series, 2).map(one => ({
        label: textOr(one.label, ''),
        values: knownNumbers(one.values),
        ...color(one),
      })),
      height,
    }
  }

  private rows(value: unknown): string[][] {
    const rows: string[][] = []
    for (const row of listOf(value)) {
      // Tables mark their cut with a row of their own and don't touch `cut`. With one column and
      // one cell in each row, 1 + 1 lines are gone at the start, so 998 rows fit before the
      // ellipsis.
      if (this.room <= 0) return [...rows, [MORE]]
      rows.push(this.texts(row))
    }
    return rows
  }

  private texts(value: unknown): string[] {
    return this.within(listOf(value), 1).map(text => textOr(text, ''))
  }

  private some(value: unknown, cost: number): PayloadRecord[] {
    // The room is taken before the filter, so entries that are no records are paid for, too.
    return this.within(listOf(value), cost).filter(isRecord)
  }

  /** As many of them as there is room for. */
  private within<T>(items: readonly T[], cost: number): readonly T[] {
    // Rounding up lets the last item overdraw the room: with 3 lines left and a cost of 2, two
    // items are taken and -1 remains. Without the lower limit of 0, a negative end would make
    // `slice` count from the back and return items although no room is left.
    const taken = items.slice(0, Math.max(0, Math.ceil(this.room / cost)))
    this.room -= taken.length * cost
    return taken
  }
}

const LARGEST = 1e100

/** Larger and smaller numbers than anybody charts would make the steps of a scale endless or 0. */
function numberOr(value: unknown, fallback: number): number {
  const number = numberOf(value) ?? fallback
  // Anything closer to 0 than 1e-100 becomes exactly 0, including a fallback.
  if (Math.abs(number) < 1 / LARGEST) return 0
  return Math.min(Math.max(number, -LARGEST), LARGEST)
}

/** Numbers count as texts, lists and records don't. */
function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : (numberOf(value)?.toString() ?? fallback)
}

function gap(value: PayloadRecord): number {
  return Math.min(Math.max(numberOr(value.gap, 0), 0), WIDEST_GAP)
}

function numbers(value: unknown): number[] {
  return listOf(value).map(one => numberOr(one, 0))
}

/** NaN for what is no number: drawn as 0, a day without a figure would look like the worst one. */
function knownNumbers(value: unknown): number[] {
  // The test for a missing number has to come first, since `numberOr` would hide it behind its
  // fallback.
  return listOf(value).map(one => (numberOf(one) === undefined ? Number.NaN : numberOr(one, 0)))
}

function range(value: PayloadRecord) {
  return {
    label: textOr(value.label, ''),
    value: numberOr(value.value, 0),
    min: numberOr(value.min, 0),
    max: numberOr(value.max, 100),
  }
}

function color(value: PayloadRecord): { color?: string } {
  return typeof value.color === 'string' ? { color: value.color } : {}
}

function optionalText<Name extends string>(value: PayloadRecord, name: Name): { [key in Name]?: string } {
  // An empty text counts as missing, so the key is absent from the result rather than set to ''.
  const text = textOr(value[name], '')
  return (text === '' ? {} : { [name]: text }) as { [key in Name]?: string }
}

function readShape(shape: PayloadRecord): VisualShape | null {
  const at = (name: string) => numberOr(shape[name], 0)
  switch (shape.kind) {
    case 'rect':
      return {
        kind: 'rect',
        x: at('x'),
        y: at('y'),
        width: at('width'),
        height: at('height'),
        ...color(shape),
      }
    case 'circle':
      return { kind: 'circle', x: at('x'), y: at('y'), radius: at('radius'), ...color(shape) }
    case 'line': {
      const ends = { x1: at('x1'), y1: at('y1'), x2: at('x2'), y2: at('y2') }
      return { kind: 'line', ...ends, width: at('width'), ...color(shape) }
    }
    case 'polyline': {
      const points = listOf(shape.points).map((point): [number, number] => {
        // Every point becomes a pair: [5] gives [5, 0], and an entry that yields no list items
        // gives [0, 0].
        const [x, y] = listOf(point)
        return [numberOr(x, 0), numberOr(y, 0)]
      })
      return { kind: 'polyline', points, width: at('width'), ...color(shape) }
    }
    case 'label':
      return { kind: 'label', x: at('x'), y: at('y'), text: textOr(shape.text, ''), ...color(shape) }
    default:
      return null
  }
}
