// Converts the cells of the grid to pixels. Columns and rows are as large as their largest item, with space between
// them for edge labels and group borders.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { MIN_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import {
  BOX_TO_BEND_DISTANCE,
  canShareRoute,
  type LineEndBoxes,
  PARALLEL_LINE_SPACING,
} from '../../layout/routes.ts'
import { clampToRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { EMPTY_LABEL, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { ArchitectureGroup, ArchitectureModel } from './model.ts'
import { type GridPlacement, SIDE_DIRECTION_VECTORS, sideIndex } from './placeArchitectureGrid.ts'

export const ICON_TO_LABEL_GAP = 4
const MAX_EDGE_LABEL_WIDTH = 160
const MAX_NARROW_LABEL_WIDTH = 80
/** For every 40 edges in the diagram, about one line is expected in each gap between columns or rows. */
const EDGES_PER_GAP_LINE = 40
/** Number of lines that fit into a gap of the default size. */
const DEFAULT_GAP_LINES = 2
const MAX_EXTRA_GAP_LINES = 10
/** Space before and after the lanes in which edges turn. */
const GAP_AROUND_LANES = 2 * BOX_TO_BEND_DISTANCE + 2

/** A column or row that isn't empty. */
interface Track {
  start: number
  size: number
  /** Distance to the next track, without the space for group borders. */
  gap: number
  /** Space for group borders before the track and after it. */
  before: number
  after: number
}

export interface PlacedArchitectureNode {
  isJunction: boolean
  label: LabelBlock
  /** Horizontal center of the node, and top of its row. */
  x: number
  top: number
  w: number
  h: number
}

export interface ArchitectureBounds {
  left: number
  top: number
  right: number
  bottom: number
}

export interface PlacedArchitectureGroup {
  title: LabelBlock
  iconSize: number
  headerWidth: number
  headerHeight: number
  box: ArchitectureBounds
}

export interface ArchitectureLayout {
  iconSize: number
  fontSize: number
  /** Font size of edge labels. */
  smallSize: number
  /** `nodes`, `groups` and `edgeLabels` are in the order of the model. */
  nodes: PlacedArchitectureNode[]
  groups: PlacedArchitectureGroup[]
  edgeLabels: LabelBlock[]
  /** Breaks a label into shorter lines, for an edge without enough space for its normal label. */
  layoutNarrowLabel(title: string | undefined): LabelBlock
  width: number
  height: number
}

export function layoutArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  grid: GridPlacement,
): ArchitectureLayout {
  const { measurer, fontSize: defaultSize } = resolveDrawingSettings(options)
  const iconSize = architectureConfigNumber(config, 'iconSize', 48, 8, 512)
  const fontSize = architectureConfigNumber(config, 'fontSize', defaultSize, 4, 128)
  const configuredPadding = architectureConfigNumber(config, 'padding', 20, 0, 256)
  const padding = compact ? Math.min(configuredPadding, 12) : configuredPadding
  const smallSize = Math.round(0.875 * fontSize)
  const labelWidth = compact ? Math.max(iconSize, 64) : Math.max(iconSize * 2.25, 96)
  const extraLines = Math.floor(model.edges.length / EDGES_PER_GAP_LINE) - DEFAULT_GAP_LINES
  const defaultGap = compact ? 24 : Math.max(40, Math.round(iconSize * 0.75))
  const gap = defaultGap + PARALLEL_LINE_SPACING * Math.max(0, Math.min(MAX_EXTRA_GAP_LINES, extraLines))
  const layoutText = (text: string | undefined, size: number, width: number) =>
    layoutLabel(text, true, measurer, size, width)

  const isEmpty = (_: number, group: number) => grid.groupEmpty[group]
  const colRanks = rankMap([...grid.col, ...grid.groupCol.filter(isEmpty)])
  const rowRanks = rankMap([...grid.row, ...grid.groupRow.filter(isEmpty)])
  const createTrack = (): Track => ({ start: 0, size: 0, gap, before: 0, after: 0 })
  const cols = Array.from(colRanks, createTrack)
  const rows = Array.from(rowRanks, createTrack)

  const boxes = Array.from(model.nodes.values(), (node, index) => {
    const isJunction = node.type === 'junction'
    const title = isJunction ? EMPTY_LABEL : layoutText(node.title, fontSize, labelWidth)
    const w = Math.max(iconSize, 2 * Math.ceil(title.width / 2))
    const h = iconSize + (title.height > 0 ? ICON_TO_LABEL_GAP + title.height : 0)
    const [col, row] = [colRanks.get(grid.col[index]!)!, rowRanks.get(grid.row[index]!)!]
    raiseToMin(cols[col]!, 'size', w)
    raiseToMin(rows[row]!, 'size', h)
    return { isJunction, label: title, w, h, col, row }
  })
  grid.groupEmpty.forEach((empty, group) => {
    if (!empty) return
    raiseToMin(cols[colRanks.get(grid.groupCol[group]!)!]!, 'size', iconSize)
    raiseToMin(rows[rowRanks.get(grid.groupRow[group]!)!]!, 'size', iconSize / 2)
  })

  const boxOf = new Map([...model.nodes.keys()].map((id, index) => [id, boxes[index]!]))
  const edgeLabels = model.edges.map(({ title, lhsId, rhsId }) => {
    const text = layoutText(title, smallSize, MAX_EDGE_LABEL_WIDTH)
    const [from, to] = [boxOf.get(lhsId)!, boxOf.get(rhsId)!]
    if (text.width === 0) return text
    if (from.col !== to.col) raiseToMin(cols[Math.min(from.col, to.col)]!, 'gap', Math.ceil(text.width) + 28)
    else {
      raiseToMin(cols[from.col]!, 'size', 2 * Math.ceil(text.width / 2) + 8)
      if (from.row !== to.row)
        raiseToMin(rows[Math.min(from.row, to.row)]!, 'gap', Math.ceil(text.height) + 24)
    }
    return text
  })

  const maxTitleWidth = compact ? Math.max(80, contentWidthBudget(options) / 2) : 320
  const headers = Array.from(model.groups.values(), group =>
    measureHeader(group, layoutText(group.title, fontSize, maxTitleWidth), Math.round(1.25 * fontSize)),
  )
  const frames = headers.map((header, group) => {
    const [col, row] = [grid.groupCol[group]!, grid.groupRow[group]!]
    return {
      ...header,
      parent: grid.groupParent[group]!,
      firstCol: colRanks.get(col)!,
      lastCol: colRanks.get(col + grid.groupCols[group]! - 1)!,
      firstRow: rowRanks.get(row)!,
      lastRow: rowRanks.get(row + grid.groupRows[group]! - 1)!,
      left: 0,
      right: 0,
      top: 0,
      bottom: 0,
    }
  })
  addGroupPadding(frames, cols, rows, padding)
  widenGapsForTurningEdges(model, boxOf, cols, rows)

  const [width, height] = [placeTracks(cols), placeTracks(rows)]
  return {
    iconSize,
    fontSize,
    smallSize,
    nodes: boxes.map(({ col, row, ...box }) => ({
      ...box,
      x: cols[col]!.start + cols[col]!.size / 2,
      top: rows[row]!.start,
    })),
    groups: frames.map(({ title, iconSize, headerWidth, headerHeight, ...frame }) => ({
      title,
      iconSize,
      headerWidth,
      headerHeight,
      box: {
        left: cols[frame.firstCol]!.start - frame.left,
        right: cols[frame.lastCol]!.start + cols[frame.lastCol]!.size + frame.right,
        top: rows[frame.firstRow]!.start - frame.top,
        bottom: rows[frame.lastRow]!.start + rows[frame.lastRow]!.size + frame.bottom,
      },
    })),
    edgeLabels,
    layoutNarrowLabel: title => layoutText(title, smallSize, MAX_NARROW_LABEL_WIDTH),
    width,
    height,
  }
}

export function architectureConfigNumber(
  config: DiagramConfig,
  key: string,
  fallback: number,
  low: number,
  high: number,
): number {
  const value = readConfigValue(readConfigSection(config, 'architecture'), key)
  return typeof value === 'number' && Number.isFinite(value) ? clampToRange(value, low, high) : fallback
}

/**
 * Maps each number to its rank among the distinct numbers, starting at 0. For `[30, 10, 30]`, the ranks are 10 → 0 and
 * 30 → 1.
 */
export function rankMap(numbersToRank: readonly number[]): Map<number, number> {
  const distinct = [...new Set(numbersToRank)].sort((a, b) => a - b)
  return new Map(distinct.map((value, rank) => [value, rank]))
}

function raiseToMin<Key extends string>(record: Record<Key, number>, key: Key, min: number): void {
  record[key] = Math.max(record[key], min)
}

interface Header {
  title: LabelBlock
  iconSize: number
  headerWidth: number
  headerHeight: number
}

function measureHeader({ icon }: ArchitectureGroup, title: LabelBlock, size: number): Header {
  const iconSize = icon ? size : 0
  const gap = iconSize > 0 && title.width > 0 ? 6 : 0
  const headerWidth = title.width + iconSize + gap
  return { title, iconSize, headerWidth, headerHeight: Math.max(title.height, iconSize) }
}

interface Frame extends Header {
  parent: number
  firstCol: number
  lastCol: number
  firstRow: number
  lastRow: number
  /** Distances from the group's content to its border. */
  left: number
  right: number
  top: number
  bottom: number
}

/**
 * Adds space for the borders of groups, starting with the innermost groups. Where a group shares a side with the group
 * around it, both borders need space.
 */
function addGroupPadding(
  frames: readonly Frame[],
  cols: readonly Track[],
  rows: readonly Track[],
  padding: number,
): void {
  for (const frame of frames.toReversed()) {
    const { firstCol, lastCol, firstRow, lastRow, headerWidth, headerHeight } = frame
    frame.left += padding
    frame.right += padding
    frame.bottom += padding
    frame.top += headerHeight > 0 ? Math.max(padding, headerHeight + 12) : padding
    if (headerWidth > 0) {
      let span = frame.left + frame.right
      for (let col = firstCol; col <= lastCol; col++) {
        const { size, after, gap } = cols[col]!
        span += size + (col < lastCol ? after + gap + cols[col + 1]!.before : 0)
      }
      if (headerWidth + 20 > span) frame.right += Math.ceil(headerWidth + 20 - span)
    }
    raiseToMin(cols[firstCol]!, 'before', frame.left)
    raiseToMin(cols[lastCol]!, 'after', frame.right)
    raiseToMin(rows[firstRow]!, 'before', frame.top)
    raiseToMin(rows[lastRow]!, 'after', frame.bottom)
    const parent = frames[frame.parent]
    if (!parent) continue
    if (parent.firstCol === firstCol) raiseToMin(parent, 'left', frame.left)
    if (parent.lastCol === lastCol) raiseToMin(parent, 'right', frame.right)
    if (parent.firstRow === firstRow) raiseToMin(parent, 'top', frame.top)
    if (parent.lastRow === lastRow) raiseToMin(parent, 'bottom', frame.bottom)
  }
}

/** An edge that turns between two columns or rows, and runs along them from `start` to `end`. */
interface TurningEdge extends LineEndBoxes {
  start: number
  end: number
}

const canShareLane = (a: TurningEdge, b: TurningEdge) =>
  a.end <= b.start || b.end <= a.start || canShareRoute(a, b)

/**
 * Widens the gaps in which several edges turn. Without enough room, an edge would run around the services, and look like
 * the border of a group.
 */
function widenGapsForTurningEdges(
  { nodes, edges }: ArchitectureModel,
  boxOf: ReadonlyMap<string, { col: number; row: number }>,
  cols: readonly Track[],
  rows: readonly Track[],
): void {
  // In diagrams with many services, edges share the gaps and are spread over their width.
  if (nodes.size >= MIN_BOXES_FOR_SHARED_CORRIDORS) return
  const indexOf = new Map([...nodes.keys()].map((id, index) => [id, index]))
  const lanesByGap = new Map<Track, TurningEdge[][]>()
  for (const { lhsId, lhsDir, rhsId, rhsDir } of edges) {
    const [a, b] = [boxOf.get(lhsId)!, boxOf.get(rhsId)!]
    const [dx, dy] = SIDE_DIRECTION_VECTORS[sideIndex(lhsDir)]!
    const [otherDx, otherDy] = SIDE_DIRECTION_VECTORS[sideIndex(rhsDir)]!
    const [tracks, along, across] =
      dx === 0 ? ([rows, 'row', 'col'] as const) : ([cols, 'col', 'row'] as const)
    const isFacing = dx + otherDx === 0 && dy + otherDy === 0 && b[along] - a[along] === dx + dy
    if (!isFacing || a[across] === b[across]) continue

    const [gap, next] = tracks.slice(Math.min(a[along], b[along])) as [Track, Track]
    const [start, end] = [Math.min(a[across], b[across]), Math.max(a[across], b[across])]
    const edge = { from: indexOf.get(lhsId)!, to: indexOf.get(rhsId)!, start, end }
    const lanes = lanesByGap.get(gap) ?? []
    lanesByGap.set(gap, lanes)
    const lane = lanes.find(others => others.every(other => canShareLane(edge, other)))
    if (lane) lane.push(edge)
    else if (lanes.length < MAX_EXTRA_GAP_LINES) lanes.push([edge])
    if (lanes.length === 1) continue
    const distance = GAP_AROUND_LANES + lanes.length * PARALLEL_LINE_SPACING
    raiseToMin(gap, 'gap', distance - gap.after - next.before)
  }
}

/** Sets the start of each track, and returns the total length. */
function placeTracks(tracks: readonly Track[]): number {
  let position = 0
  tracks.forEach((track, index) => {
    track.start = position + track.before
    position = track.start + track.size + track.after + (index < tracks.length - 1 ? track.gap : 0)
  })
  return position
}
