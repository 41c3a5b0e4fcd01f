// Draws a tree of files: one row for each entry, and lines from each folder to its contents.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { layoutTreeView, type TreeViewLayout, type TreeViewRow } from './layoutTreeView.ts'
import type { TreeViewModel } from './treeViewModel.ts'
import { TREE_ROW_HIGHLIGHT_MARGIN, writeTreeRow } from './writeTreeRow.ts'

/**
 * Turns a tree view model into an SVG drawing. The layout supplies rows with positions relative to
 * the tree, and this code shifts them by `left` and `top`, which leave space for the padding, the
 * title and highlighted rows. Guide lines are written before the rows, so the rows are painted
 * over them.
 */
const TITLE_GAP = 12
/** Horizontal position of the line down from a folder, relative to the start of the folder's row. */
const GUIDE_X = 7
const GUIDE_CORNER = 4

export function renderTreeView(
  model: TreeViewModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  return narrowestDrawing(options, false, ({ compact }) => drawTreeView(model, config, options, compact))
}

function drawTreeView(
  model: TreeViewModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const tree = layoutTreeView(model, config, options, settings, compact)
  const { rows, spacing } = tree
  const heading = layoutBoldLabel(
    model.title,
    measurer,
    fontSize,
    compact ? contentWidthBudget(options) : 4000,
  )
  // One highlighted row moves the whole tree by the margin, so that its background stays inside
  // the padding. `width` counts `left` twice and therefore grows by 8.
  const left = padding + (rows.some(row => row.isHighlighted) ? TREE_ROW_HIGHLIGHT_MARGIN : 0)
  const top = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  const width = Math.ceil(Math.max(tree.width, heading.width) + 2 * left)
  const height = Math.ceil(top + tree.height + padding)

  // Only folders with entries get guide lines, and `writeGuideLines` relies on this when it reads
  // the last child.
  const guides = rows.filter(row => row.children.length > 0).map(row => writeGuideLines(row, tree, left, top))
  const guideAttrs = `fill="none" stroke="var(--_b)" stroke-width="${formatNumber(spacing.lineThickness)}"`
  const content = [
    renderDiagramTitle(heading, width / 2, padding + heading.height / 2),
    guides.length > 0 && `<g class="kiva-tree-guides" ${guideAttrs}>${guides.join('')}</g>`,
    ...rows.map(row => writeTreeRow(row, tree, { left, top, width }, fontSize, options)),
  ]
  return {
    svg: writeSvgRoot('treeView', width, height, fontSize, options, model, content.filter(Boolean).join('')),
    width,
    height,
    links: [],
  }
}

/** Draws the line from a folder down to its last entry, with a branch to each entry. */
function writeGuideLines(
  { x, top, height, children }: TreeViewRow,
  tree: TreeViewLayout,
  left: number,
  treeTop: number,
): string {
  const guideX = left + x + GUIDE_X
  // The maximum keeps a branch from running backwards when the indentation is small. Its length is
  // then 0, and so is the corner radius.
  const branchEndX = Math.max(guideX, left + x + tree.levelIndent - tree.spacing.paddingX)
  const lastBranchY = treeTop + children.at(-1)!.middle
  const radius = Math.min(GUIDE_CORNER, branchEndX - guideX)
  // With a padding of 8 and rows 28 high, a folder at the top with two files gives M15,34 (8 + 28
  // - 2) and V74, which is 4 above the last middle at 78.
  let data = formatSvgNumbers`M${guideX},${treeTop + top + height - 2}V${lastBranchY - radius}`
  if (radius > 0)
    data += formatSvgNumbers`Q${guideX},${lastBranchY} ${guideX + radius},${lastBranchY}H${branchEndX}`
  // The last child already has its branch from the rounded corner, so only the others are added
  // here.
  if (branchEndX > guideX)
    for (const child of children.slice(0, -1))
      data += formatSvgNumbers`M${guideX},${treeTop + child.middle}H${branchEndX}`
  return `<path d="${data}"/>`
}
