// Lays out a tree of files as rows. Descriptions have their own column. In a narrow drawing, names are wrapped, and
// descriptions are below them.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { BOLD_BIT, ITALIC_BIT, MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import { readConfigNumberInRange, readConfigSection } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { wrapTextByChars } from '../../text/fitTextToWidth.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { treeViewIcon, treeViewIconSettings } from './treeViewIcon.ts'
import type { TreeViewModel, TreeViewNode } from './treeViewModel.ts'

const ICON_GAP = 6
const DESCRIPTION_GAP = 16
const MIN_TEXT_WIDTH = 40

/**
 * Starts with zeros for its position and size, which are only valid once `layoutTreeView` has gone
 * through all rows. Rows are shared between `children` and the flat list of the layout, so they
 * must be changed in place, not copied.
 */
export interface TreeViewRow {
  node: TreeViewNode
  children: TreeViewRow[]
  depth: number
  icon?: string
  /**
   * Width that is reserved for the icon. It is the same for all entries of a folder, so that their names are aligned.
   */
  iconSpace: number
  /**
   * True if `highlight` is one of the classes, which are separated by whitespace. A class such as
   * `highlighted` doesn't count.
   */
  isHighlighted: boolean
  name: string
  description: string
  /** Only set in a narrow drawing, in which names are wrapped. */
  wrapped?: { label: LabelBlock; description: LabelBlock }
  /** `x`, `labelX`, `top` and `middle` are relative to the top left corner of the tree. */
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

export interface TreeViewLayout {
  rows: TreeViewRow[]
  spacing: TreeSpacing
  /** Indentation of each level relative to the level above it. */
  levelIndent: number
  /** Left edge of the column with descriptions. */
  descriptionX: number
  width: number
  height: number
}

export function treeViewSpacing(config: DiagramConfig): TreeSpacing {
  const section = readConfigSection(config, 'treeView')
  return {
    paddingX: readConfigNumberInRange(section, 'paddingX', 5, 0, 100),
    paddingY: readConfigNumberInRange(section, 'paddingY', 2, 0, 100),
    rowIndent: readConfigNumberInRange(section, 'rowIndent', 15, 0, 400),
    lineThickness: readConfigNumberInRange(section, 'lineThickness', 1, 0.25, 12),
  }
}

/**
 * `compact` is the caller's choice and isn't derived from `maxWidth` here. Without it, `maxWidth`
 * has no effect: names and descriptions stay on one line, and the tree becomes as wide as they
 * need.
 */
export function layoutTreeView(
  model: TreeViewModel,
  config: DiagramConfig,
  { maxWidth = 320, monospace }: RenderOptions,
  { measurer, fontSize, padding }: DrawingSettings,
  compact: boolean,
): TreeViewLayout {
  const spacing = treeViewSpacing(config)
  const { paddingX, paddingY, rowIndent } = spacing
  const rows = listRows(model, config, fontSize)
  // Has to be known before any row is placed, because the indentation of all levels depends on the
  // deepest one. The initial 0 covers a tree without entries.
  const maxDepth = rows.reduce((max, { depth }) => Math.max(max, depth), 0)
  const normalIndent = rowIndent + paddingX
  // Narrow drawings shrink the indentation but never enlarge it. For a `maxWidth` of 240 and a
  // depth of 12, 120 / 12 gives 10 instead of a normal 20. The inner `Math.max` avoids a division
  // by zero if all entries are at the top level.
  const levelIndent = compact
    ? Math.min(normalIndent, Math.max(2, (maxWidth - 120) / Math.max(1, maxDepth)))
    : normalIndent
  // A font size of 14 and a `paddingY` of 2 give 21 + 4 = 25.
  const rowHeight = Math.round(1.5 * fontSize) + 2 * paddingY
  const fileStyle = monospace?.includes('files') ? MONOSPACE_BIT : 0

  let y = 0
  let labelsEnd = 0
  let descriptionWidth = 0
  for (const row of rows) {
    const { name, description } = row
    // The style is used for measuring, so it must match the style in which the name is drawn, or
    // the column of descriptions would be misplaced.
    const style = (row.node.nodeType === 'directory' ? BOLD_BIT : 0) | fileStyle
    row.x = row.depth * levelIndent
    row.labelX = row.x + row.iconSpace
    row.top = y
    row.height = rowHeight
    row.middle = y + rowHeight / 2
    if (compact) {
      // Depends on `labelX`, which must be set first: deeper entries have less room and wrap
      // earlier. The lower limit keeps the width positive when the indentation uses up the space.
      const textWidth = Math.max(MIN_TEXT_WIDTH, maxWidth - 2 * padding - 8 - row.labelX)
      const wrap = (text: string, bits: number) => wrapTextByChars(text, measurer, fontSize, textWidth, bits)
      const wrapped = { label: wrap(name, style), description: wrap(description, ITALIC_BIT) }
      const textHeight = wrapped.label.height + wrapped.description.height
      row.wrapped = wrapped
      // Wrapped text can only make a row higher. At 25 for a normal row and a `paddingY` of 2,
      // text 42 high gives 46, while text 18 high keeps 25.
      row.height = Math.max(rowHeight, textHeight + 2 * paddingY)
      // Overrides the value from above, which assumes a normal row. Here the name starts at the
      // top padding, and its own height decides where its middle is.
      row.middle = y + paddingY + Math.max(fontSize, wrapped.label.height) / 2
      labelsEnd = Math.max(
        labelsEnd,
        row.labelX + wrapped.label.width,
        row.labelX + wrapped.description.width,
      )
    } else {
      labelsEnd = Math.max(labelsEnd, row.labelX + measurer.width(name, fontSize, style))
      if (description)
        descriptionWidth = Math.max(descriptionWidth, measurer.width(description, fontSize, ITALIC_BIT))
    }
    y += row.height
  }
  // One column for the whole tree, to the right of the longest name, so it can only be computed
  // after the loop.
  const descriptionX = labelsEnd + DESCRIPTION_GAP
  const width = descriptionWidth > 0 ? descriptionX + descriptionWidth : labelsEnd
  return { rows, spacing, levelIndent, descriptionX, width, height: y }
}

/** Returns the rows of all entries, from top to bottom. */
function listRows({ root }: TreeViewModel, config: DiagramConfig, fontSize: number): TreeViewRow[] {
  const settings = treeViewIconSettings(config)
  const rows: TreeViewRow[] = []
  const pending: TreeViewRow[] = []
  const createSiblings = (nodes: readonly TreeViewNode[], depth: number): TreeViewRow[] => {
    const icons = nodes.map(node => treeViewIcon(node, settings))
    // Decided for each folder separately: a folder whose entries have no icons reserves nothing,
    // so its names start at `x`.
    const iconSpace = icons.some(Boolean) ? fontSize + ICON_GAP : 0
    const siblings = nodes.map((node, index): TreeViewRow => {
      const icon = icons[index]
      return {
        node,
        children: [],
        depth,
        ...(icon && { icon }),
        iconSpace,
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
    // `pending` is a stack, so the last sibling goes in first. The callers rely on this side
    // effect, and the returned array keeps the normal order.
    for (let at = siblings.length - 1; at >= 0; at--) pending.push(siblings[at]!)
    return siblings
  }
  createSiblings(root.children, 0)
  // Visits each entry before its children, and those before its next sibling. An explicit stack
  // instead of recursion keeps deep nesting from exhausting the call stack.
  while (pending.length > 0) {
    const row = pending.pop()!
    row.children = createSiblings(row.node.children, row.depth + 1)
    rows.push(row)
  }
  return rows
}
