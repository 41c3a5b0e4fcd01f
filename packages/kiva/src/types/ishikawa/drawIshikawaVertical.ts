// Draws an Ishikawa diagram as an indented list, for narrow screens.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { rewrapLabel } from '../../text/fitTextToWidth.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { GAP_BELOW_TITLE } from './drawFishbone.ts'
import type { IshikawaModel, IshikawaNode } from './ishikawaModel.ts'

const ROW_GAP = 12
const MIN_WIDTH = 140
const MIN_LABEL_WIDTH = 60
const BOX_ATTRS = ' fill="var(--_s)" stroke="var(--_b)"'

/**
 * Makes one pass over the flattened tree, placing each row below the previous one and joining it
 * to its parent's row with an angled line.
 */
export function drawIshikawaVertical({ title, root }: IshikawaModel, options: RenderOptions): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  // Space inside the padding. Without a maximum width, 320 is assumed, so padding 8 leaves 304.
  const availableWidth = Math.max(MIN_WIDTH, (options.maxWidth ?? 320) - 2 * padding)
  const heading = layoutBoldLabel(title, measurer, fontSize, contentWidthBudget(options))
  const rows = flattenTree(root)
  const maxDepth = rows.reduce((max, { depth }) => Math.max(max, depth), 0)
  // Deep trees get smaller steps, between 2 and 20. With 304 available, 4 levels give 20, while 40
  // levels give 184 / 40 = 4.6. The inner maximum avoids a division by zero for a lone root.
  const indent = Math.min(20, Math.max(2, (availableWidth - 120) / Math.max(1, maxDepth)))

  let y = padding + (heading.height > 0 ? heading.height + GAP_BELOW_TITLE : 0)
  let contentWidth = heading.width
  let edges = ''
  let nodes = ''
  // Gets one entry per row in the same order, so that a row's `parent` is also an index into this
  // list.
  const lineStarts: { x: number; bottom: number }[] = []
  for (const { node, depth, parent } of rows) {
    const isProblemOrCategory = depth < 2
    const x = padding + depth * indent
    // The 20 is the horizontal space around the label in its box. The minimum keeps deep labels
    // readable, at the price of a drawing that can exceed the available width.
    const labelWidth = Math.max(MIN_LABEL_WIDTH, availableWidth - depth * indent - 20)
    const size = isProblemOrCategory ? fontSize : smallSize
    const unbroken = layoutLabel(
      node.text,
      false,
      measurer,
      size,
      labelWidth,
      isProblemOrCategory ? BOLD_BIT : 0,
    )
    const label = rewrapLabel(unbroken, measurer, labelWidth)
    const [w, h] = [label.width + 20, label.height + 12]
    // Undefined for the root, whose parent is -1, so no line leads to it.
    const lineStart = lineStarts[parent]
    if (lineStart) {
      edges += `<path class="kiva-edge" d="${formatSvgNumbers`M${lineStart.x},${lineStart.bottom}V${y + h / 2}H${x}`}" fill="none" stroke="var(--_b)"/>`
      // Start the line to the next child here. Lines are translucent, so they would look darker where they overlap.
      lineStart.bottom = y + h / 2
    }
    // Depths from 2 on are outside the array and count as causes.
    const part = ['head', 'category'][depth] ?? 'cause'
    const box = isProblemOrCategory
      ? rectElement(x, y, w, h, ` rx="${depth === 0 ? 12 : 4}"${BOX_ATTRS}`)
      : ''
    const font = isProblemOrCategory ? ' font-weight="var(--_hw)"' : ` font-size="${smallSize}"`
    const text = writeLabelText(label, x + w / 2, y + h / 2, ` class="kiva-label"${font}`)
    nodes += `<g class="kiva-node kiva-ishikawa-${part}" data-id="${decodeAndEscape(node.text)}">${box}${text}</g>`
    // Half a step in from the left edge, so the line runs down between this row's edge and that of
    // its children.
    lineStarts.push({ x: x + indent / 2, bottom: y + h })
    // Measured without the left padding, which is added back with the right one below.
    contentWidth = Math.max(contentWidth, x - padding + w)
    y += h + ROW_GAP
  }
  const width = Math.ceil(contentWidth + 2 * padding)
  // Takes off the gap after the last row. The maximum matters if there is neither a title nor a
  // root, where y - ROW_GAP would be less than the padding.
  const height = Math.ceil(Math.max(padding + heading.height, y - ROW_GAP) + padding)
  // Lines come before the nodes so that the boxes are painted over them.
  const content = renderDiagramTitle(heading, width / 2, padding + heading.height / 2) + edges + nodes
  return {
    svg: writeSvgRoot('ishikawa', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

interface Row {
  node: IshikawaNode
  depth: number
  /** Index of the parent's row, or -1 for the root. */
  parent: number
}

/**
 * Lists the tree in the order of the text, parents before their children. The explicit stack keeps
 * deep nesting from exhausting the call stack.
 */
function flattenTree(root: IshikawaNode | undefined): Row[] {
  const rows: Row[] = []
  const stack: Row[] = root ? [{ node: root, depth: 0, parent: -1 }] : []
  while (stack.length > 0) {
    const row = stack.pop()!
    const { children } = row.node
    // Pushed in reverse so that the first child is popped first. `rows.length` is the index that
    // this row is about to get, so the row must be added after the loop.
    for (let at = children.length - 1; at >= 0; at--)
      stack.push({ node: children[at]!, depth: row.depth + 1, parent: rows.length })
    rows.push(row)
  }
  return rows
}
