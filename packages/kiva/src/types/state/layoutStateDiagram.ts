// Measures the states of a state diagram, and computes their positions and the routes of the transitions.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { newLayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { normalizeDirection, translateLayout } from '../../layout/cluster/layoutGeometry.ts'
import { readConfigSection, readConfigSize, readConfigValue } from '../../reading/config.ts'
import { type MeasuredGraphEdge, SELF_LOOP_REACH } from '../../scene/graphLayout.ts'
import { crossedGroups, extraWidthForGroupTitle } from '../../scene/groups.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { createElementStyleResolver } from '../../svg/shapeAndTextStyles.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import {
  createStateBox,
  measureState,
  newGroupLayoutNode,
  ROUNDED_CORNERS_LENGTH_PX,
  type StateBox,
  type StateDiagramTextSettings,
} from './measureStates.ts'
import {
  containsState,
  planStateDiagramLayout,
  type StateDiagramLayoutPlan,
  type StateNoteSideFlags,
} from './planStateDiagramLayout.ts'
import { separateTransitionEnds } from './separateTransitionEnds.ts'
import type { StateDiagramModel } from './stateDiagramModel.ts'
import type { StateGraphEdge } from './stateGraph.ts'

export interface PositionedTransition extends MeasuredGraphEdge {
  edge: StateGraphEdge
  /**
   * Set if the transition connects a composite state with a state inside it. `isStart` tells whether it starts at the
   * composite state.
   */
  containingEnd?: { composite: number; isStart: boolean }
}

export interface StateDiagramLayout {
  items: StateBox[]
  transitions: PositionedTransition[]
  /** For each item: true if transitions start and end at its top and bottom, false if they use its left and right. */
  hasVerticalFlow: boolean[]
  noteSides: StateNoteSideFlags[]
  hasPerpendicularCrossing: boolean
  curve: string | undefined
  /** Size of the drawing, including its padding. */
  width: number
  height: number
}

const LOOP_DISTANCE = 8

export function layoutStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  alignCrossedComposites = false,
): StateDiagramLayout {
  const section = readConfigSection(config, 'state')
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const wrappingWidth = readConfigSize(section, 'wrappingWidth', 200)
  const textSettings = { measurer, fontSize, smallSize, wrappingWidth }
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)

  const plan = planStateDiagramLayout(model.graph, direction, alignCrossedComposites)
  const { hasVerticalFlow, noteSides, hasPerpendicularCrossing } = plan
  const resolveStyle = createElementStyleResolver()
  const items = plan.nodes.map((node, index) => {
    const style = resolveStyle(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    const item = measureState(node, style, hasVerticalFlow[index]!, plan.maxEndsPerSide[index]!, textSettings)
    if (item.box.isGroup) item.box.dir = plan.directions[index]
    return { ...item, order: plan.order[index]! }
  })
  const endPairs = plan.edges.map(({ start, end }) => [start, end] as const)
  for (const group of crossedGroups(plan.parents, endPairs)) {
    const { box, label } = items[group]!
    if (label.width > 0) box.minW += extraWidthForGroupTitle(label.width)
  }
  const transitions = createTransitions(plan, items, textSettings)
  reserveSpaceForLoopsAndNotes(plan, items, transitions)
  assignLayoutOrder(items)

  const configuredCurve = readConfigValue(readConfigSection(config, 'flowchart'), 'curve')
  const curve = typeof configuredCurve === 'string' ? configuredCurve : undefined
  const boxes = items.map(({ box }) => box)
  const links = transitions.map(({ link }) => link)
  const size = layoutClusters(boxes, links, direction, {
    nodeSep: readConfigSize(section, 'nodeSpacing', 40),
    edgeSep: 16,
    rankSep: readConfigSize(section, 'rankSpacing', 44),
    portSep: 20,
    tracks: curve === 'step' || curve === 'stepBefore' || curve === 'stepAfter',
    straight: curve === 'linear',
    headRoom: markerLength('arrow_point'),
  })
  translateLayout(boxes, links, padding, padding)
  separateTransitionEnds(items, transitions)
  const width = Math.ceil(size.width + 2 * padding)
  const height = Math.ceil(size.height + 2 * padding)
  return { items, transitions, hasVerticalFlow, noteSides, hasPerpendicularCrossing, curve, width, height }
}

function createTransitions(
  plan: StateDiagramLayoutPlan,
  items: StateBox[],
  textSettings: StateDiagramTextSettings,
): PositionedTransition[] {
  const { measurer, smallSize, wrappingWidth } = textSettings
  return plan.edges.map(({ edge, start, end }) => {
    const label = layoutLabel(edge.label, true, measurer, smallSize, wrappingWidth)
    const link = newLayoutLink(start, end)
    if (label.width > 0) Object.assign(link, { labelW: label.width + 12, labelH: label.height + 4 })
    const transition: PositionedTransition = { edge, label, link, loopIndex: -1, loopLabelOffset: 0 }
    if (start === end) {
      const item = items[start]!
      transition.loopIndex = item.loops++
      transition.loopLabelOffset = item.loopLabelsLength
      item.loopLabelsLength += label.height
    } else if (containsState(plan, start, end)) transition.containingEnd = { composite: start, isStart: true }
    else if (containsState(plan, end, start)) transition.containingEnd = { composite: end, isStart: false }
    return transition
  })
}

/**
 * Reserves space for loops, which are transitions from a state to itself. Composite states with loops are wrapped in a
 * hidden group, because their size isn't known yet. States with notes are wrapped together with their notes.
 */
function reserveSpaceForLoopsAndNotes(
  plan: StateDiagramLayoutPlan,
  items: StateBox[],
  transitions: readonly PositionedTransition[],
): void {
  const { parents, noteTargets, noteSides, hasVerticalFlow } = plan
  const maxLabelWidths = new Map<number, number>()
  for (const { link, loopIndex } of transitions)
    if (loopIndex >= 0) maxLabelWidths.set(link.src, Math.max(maxLabelWidths.get(link.src) ?? 0, link.labelW))

  const noteParents = parents.slice()
  parents.forEach((parent, index) => {
    if (noteTargets[index]! >= 0) return
    const item = items[index]!
    const { box, loops, loopLabelsLength } = item
    box.parent = parent
    let loopSpace = 0
    if (loops > 0) {
      const reach = selfLoopReach(loops - 1)
      const maxLabelWidth = maxLabelWidths.get(index)!
      loopSpace = hasVerticalFlow[index] ? reach + maxLabelWidth : 0.75 * reach + 4 + loopLabelsLength
      if (!box.isGroup) {
        const extraWidth = hasVerticalFlow[index] ? 2 * loopSpace : 0
        box.w = Math.max(box.w + extraWidth, hasVerticalFlow[index] ? 0 : maxLabelWidth)
        box.h = Math.max(box.h + 2 * loopSpace - extraWidth, hasVerticalFlow[index] ? loopLabelsLength : 0)
        loopSpace = 0
      }
    }
    const wrapInHiddenGroup = (padding: number) => {
      const group = hasVerticalFlow[index]
        ? newGroupLayoutNode(padding, 0, 0)
        : newGroupLayoutNode(0, padding, padding)
      group.dir = hasVerticalFlow[index] ? 'LR' : 'TB'
      group.parent = box.parent
      box.parent = items.push({ ...createStateBox('hidden', group), order: item.order }) - 1
    }
    // The loops have to fit between the composite state and the notes on both sides. The inner hidden group reserves
    // space for the loops, and the outer one also contains the notes.
    const isBetweenNotes = noteSides[index] === 3 && loopSpace > 0
    if (isBetweenNotes) wrapInHiddenGroup(0)
    const outerGroup = box.parent
    if (noteSides[index] || loopSpace > 0) wrapInHiddenGroup(loopSpace)
    // In the hidden group, transitions end at the other two sides of the state. `span` has to match the length of these
    // sides, because the layout spreads the ends over it.
    if (noteSides[index] && box.span > 0 && !box.isGroup)
      box.span = Math.max(1, (hasVerticalFlow[index] ? item.h : item.w) - ROUNDED_CORNERS_LENGTH_PX)
    noteParents[index] = isBetweenNotes ? outerGroup : box.parent
  })
  noteTargets.forEach((target, index) => {
    if (target >= 0) items[index]!.box.parent = noteParents[target]!
  })
}

export const selfLoopReach = (loopIndex: number) => SELF_LOOP_REACH + LOOP_DISTANCE * loopIndex

/**
 * Sets the order in which the layout places the items of a group: first the start states, then the others as
 * transitions mention them.
 */
function assignLayoutOrder(items: readonly StateBox[]): void {
  const children = new Map<number, number[]>()
  items.forEach(({ box }, index) => {
    const siblings = children.get(box.parent)
    if (siblings) siblings.push(index)
    else children.set(box.parent, [index])
  })
  const sortKeyOf = (index: number) => (items[index]!.kind === 'start' ? -2 : items[index]!.order)
  const stack: number[] = []
  const pushChildren = (group: number) => {
    const siblings = children.get(group) ?? []
    siblings.sort((a, b) => compareSortKeys(sortKeyOf(b), sortKeyOf(a)) || b - a)
    for (const index of siblings) stack.push(index)
  }
  pushChildren(-1)
  let seq = 0
  for (let next = stack.pop(); next !== undefined; next = stack.pop()) {
    items[next]!.box.seq = seq++
    pushChildren(next)
  }
}

/** Sort keys can be infinite, and Infinity - Infinity is NaN. */
const compareSortKeys = (a: number, b: number) => (a === b ? 0 : a - b)
