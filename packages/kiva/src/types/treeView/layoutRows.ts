// A row for each entry, as deep as its folder says. Where there is little room, names wrap and have their
// descriptions below them; else descriptions stand in a column of their own.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { BOLD, ITALIC, MONOSPACE } from '../../drawing/styleBits.ts'
import { configNumberWithin, configSection } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entities.ts'
import type { Basics } from '../../svg/basics.ts'
import { wrapTextByChars } from '../../text/fitLabel.ts'
import type { LabelBlock } from '../../text/label.ts'
import { treeViewIcon, treeViewIconSettings } from './icons.ts'
import type { TreeViewModel, TreeViewNode } from './model.ts'

const ICON_GAP = 6
const DESCRIPTION_GAP = 16
/**
 * Wrapped names keep this much room however deep they stand, so very deep rows can go beyond
 * `maxWidth`.
 */
const LEAST_TEXT = 40

/**
 * `listRows` creates rows with zero positions, and `layoutRows` fills them in afterwards.
 * `children` holds the same objects as the `rows` of the layout, so the positions can be read
 * through both.
 */
export interface TreeRow {
  node: TreeViewNode
  children: TreeRow[]
  /**
   * Counts the folders around the entry from 0, unlike the `level` of its node, which depends on
   * the indentation in the text.
   */
  depth: number
  icon?: string
  /** The same for all entries of a folder. */
  iconRoom: number
  isHighlighted: boolean
  name: string
  description: string
  /** Only where names wrap. */
  wrapped?: { label: LabelBlock; description: LabelBlock }
  /** From the left of the tree, and from its top. */
  x: number
  labelX: number
  top: number
  height: number
  middle: number
}

interface TreeSpacing {
  paddingX: number
  paddingY: number
  rowIndent: number
  lineThickness: number
}

export interface TreeLayout {
  rows: TreeRow[]
  spacing: TreeSpacing
  /** How much further right each level stands. */
  step: number
  /** Where descriptions begin that have a column of their own. */
  descriptionX: number
  width: number
  height: number
}

export function treeViewSpacing(config: DiagramConfig): TreeSpacing {
  const section = configSection(config, 'treeView')
  return {
    paddingX: configNumberWithin(section, 'paddingX', 5, 0, 100),
    paddingY: configNumberWithin(section, 'paddingY', 2, 0, 100),
    rowIndent: configNumberWithin(section, 'rowIndent', 15, 0, 400),
    lineThickness: configNumberWithin(section, 'lineThickness', 1, 0.25, 12),
  }
}

/**
 * Each row starts where the one above it ends, so the rows must be visited in drawing order. The
 * resulting size doesn't include `padding`, which only reduces the room for wrapped text. A tree
 * without entries has width and height 0.
 */
export function layoutRows(
  model: TreeViewModel,
  config: DiagramConfig,
  { maxWidth = 320, monospace }: RenderOptions,
  { measurer, fontSize, padding }: Basics,
  compact: boolean,
): TreeLayout {
  const spacing = treeViewSpacing(config)
  const { paddingX, paddingY, rowIndent } = spacing
  const rows = listRows(model, config, fontSize)
  const deepest = rows.reduce((most, { depth }) => Math.max(most, depth), 0)
  const roomy = rowIndent + paddingX
  // Deep trees get smaller steps in a compact drawing, so that about 120 is left for the text.
  // With a `maxWidth` of 320 and a `roomy` of 20, a depth of 4 allows 50 and keeps 20, a depth of
  // 20 gives 10, and a depth of 200 stops at 2.
  const step = compact ? Math.min(roomy, Math.max(2, (maxWidth - 120) / Math.max(1, deepest))) : roomy
  const rowHeight = Math.round(1.5 * fontSize) + 2 * paddingY
  const fileStyle = monospace?.includes('files') ? MONOSPACE : 0

  let y = 0
  let labelsEnd = 0
  let descriptionWidth = 0
  for (const row of rows) {
    const { name, description } = row
    const style = (row.node.nodeType === 'directory' ? BOLD : 0) | fileStyle
    row.x = row.depth * step
    row.labelX = row.x + row.iconRoom
    row.top = y
    row.height = rowHeight
    row.middle = y + rowHeight / 2
    if (compact) {
      // With a `maxWidth` of 320, a `padding` of 10 and a `labelX` of 60, 320 - 20 - 8 - 60 leaves
      // 232.
      const room = Math.max(LEAST_TEXT, maxWidth - 2 * padding - 8 - row.labelX)
      const wrap = (text: string, bits: number) => wrapTextByChars(text, measurer, fontSize, room, bits)
      const wrapped = { label: wrap(name, style), description: wrap(description, ITALIC) }
      const textHeight = wrapped.label.height + wrapped.description.height
      row.wrapped = wrapped
      row.height = Math.max(rowHeight, textHeight + 2 * paddingY)
      // The middle of the name alone, not of the row, since the description is below the name.
      // With a `paddingY` of 2 and a name 42 high it is 23 below the top, however long the
      // description is.
      row.middle = y + paddingY + Math.max(fontSize, wrapped.label.height) / 2
      labelsEnd = Math.max(
        labelsEnd,
        row.labelX + wrapped.label.width,
        row.labelX + wrapped.description.width,
      )
    } else {
      labelsEnd = Math.max(labelsEnd, row.labelX + measurer.width(name, fontSize, style))
      if (description)
        descriptionWidth = Math.max(descriptionWidth, measurer.width(description, fontSize, ITALIC))
    }
    y += row.height
  }
  const descriptionX = labelsEnd + DESCRIPTION_GAP
  // `descriptionWidth` stays 0 in a compact drawing, where `labelsEnd` already covers the
  // descriptions, and in a tree without descriptions. Neither gets the gap or the column.
  const width = descriptionWidth > 0 ? descriptionX + descriptionWidth : labelsEnd
  return { rows, spacing, step, descriptionX, width, height: y }
}

/** From top to bottom. */
function listRows({ root }: TreeViewModel, config: DiagramConfig, fontSize: number): TreeRow[] {
  const settings = treeViewIconSettings(config)
  const rows: TreeRow[] = []
  const waiting: TreeRow[] = []
  const addSiblings = (nodes: readonly TreeViewNode[], depth: number): TreeRow[] => {
    const icons = nodes.map(node => treeViewIcon(node, settings))
    // One icon is enough to move all names of the folder: with a font size of 14, each of them
    // starts 20 further right, even beside an entry without an icon.
    const iconRoom = icons.some(Boolean) ? fontSize + ICON_GAP : 0
    const siblings = nodes.map((node, index): TreeRow => {
      const icon = icons[index]
      return {
        node,
        children: [],
        depth,
        ...(icon && { icon }),
        iconRoom,
        isHighlighted: node.cssClass?.split(/\s+/).includes('highlight') ?? false,
        name: decodeEntities(node.name),
        description: decodeEntities(node.description ?? ''),
        x: 0,
        labelX: 0,
        top: 0,
        height: 0,
        middle: 0,
      }
    })
    // Pushed in reverse, so that `pop` returns the first sibling first. Children land on top of
    // the later siblings and come out before them: for `a` with the child `b`, followed by `c`,
    // the order is `a`, `b`, `c`.
    for (let at = siblings.length - 1; at >= 0; at--) waiting.push(siblings[at]!)
    return siblings
  }
  addSiblings(root.children, 0)
  while (waiting.length > 0) {
    const row = waiting.pop()!
    row.children = addSiblings(row.node.children, row.depth + 1)
    rows.push(row)
  }
  return rows
}
