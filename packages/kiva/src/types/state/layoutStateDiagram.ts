// From the graph of a state diagram to its places.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { normalizeDirection, translateLayout } from '../../layout/cluster/geometry.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { newLayoutLink } from '../../layout/cluster/records.ts'
import { configSection, configSize, configValue } from '../../reading/config.ts'
import { crossedGroups, roomBesideTitle } from '../../scene/groups.ts'
import { LOOP_REACH, type SceneLink } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { markerLength } from '../../svg/edges.ts'
import { styleReader } from '../../svg/style.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import {
  CORNERS,
  measureState,
  newGroupLayoutNode,
  newItem,
  type StateItem,
  type TextRoom,
} from './measureStates.ts'
import type { StateDiagramModel } from './model.ts'
import { partEnds } from './partEnds.ts'
import { encloses, type NoteSides, planStates, type StatePlan } from './planStates.ts'
import type { StateGraphEdge } from './stateGraph.ts'

export interface Transition extends SceneLink {
  edge: StateGraphEdge
  /** The composite state that it leaves or enters from within, and at which end of it that happens. */
  within?: { composite: number; atStart: boolean }
}

export interface StateScene {
  items: StateItem[]
  transitions: Transition[]
  /** By item: whether transitions run past it from top to bottom, or back. */
  isUpright: boolean[]
  notes: NoteSides[]
  isCrossedSideways: boolean
  curve: string | undefined
  /** Of the drawing, with its padding. */
  width: number
  height: number
}

const NEXT_LOOP = 8

export function layoutStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  alongFlow = false,
): StateScene {
  const section = configSection(config, 'state')
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const wrappingWidth = configSize(section, 'wrappingWidth', 200)
  const room = { measurer, fontSize, smallSize, wrappingWidth }
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)

  const plan = planStates(model.graph, direction, alongFlow)
  const { isUpright, notes, isCrossedSideways } = plan
  const styleOf = styleReader()
  const items = plan.nodes.map((node, index) => {
    const style = styleOf(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    const item = measureState(node, style, isUpright[index]!, plan.degree[index]!, room)
    if (item.box.isGroup) item.box.dir = plan.directions[index]
    return { ...item, order: plan.order[index]! }
  })
  const joined = plan.edges.map(({ start, end }) => [start, end] as const)
  for (const group of crossedGroups(plan.parents, joined)) {
    const { box, label } = items[group]!
    if (label.width > 0) box.minW += roomBesideTitle(label.width)
  }
  const transitions = joinStates(plan, items, room)
  placeInGroups(plan, items, transitions)
  numberSiblings(items)

  const written = configValue(configSection(config, 'flowchart'), 'curve')
  const curve = typeof written === 'string' ? written : undefined
  const boxes = items.map(({ box }) => box)
  const links = transitions.map(({ link }) => link)
  const size = layoutClusters(boxes, links, direction, {
    nodeSep: configSize(section, 'nodeSpacing', 40),
    edgeSep: 16,
    rankSep: configSize(section, 'rankSpacing', 44),
    portSep: 20,
    tracks: curve === 'step' || curve === 'stepBefore' || curve === 'stepAfter',
    straight: curve === 'linear',
    headRoom: markerLength('arrow_point'),
  })
  translateLayout(boxes, links, padding, padding)
  partEnds(items, transitions)
  const width = Math.ceil(size.width + 2 * padding)
  const height = Math.ceil(size.height + 2 * padding)
  return { items, transitions, isUpright, notes, isCrossedSideways, curve, width, height }
}

function joinStates(plan: StatePlan, items: StateItem[], room: TextRoom): Transition[] {
  const { measurer, smallSize, wrappingWidth } = room
  return plan.edges.map(({ edge, start, end }) => {
    const label = layoutLabel(edge.label, true, measurer, smallSize, wrappingWidth)
    const link = newLayoutLink(start, end)
    if (label.width > 0) Object.assign(link, { labelW: label.width + 12, labelH: label.height + 4 })
    const transition: Transition = { edge, label, link, loop: -1, labelsBefore: 0 }
    if (start === end) {
      const item = items[start]!
      transition.loop = item.loops++
      transition.labelsBefore = item.loopLabels
      item.loopLabels += label.height
    } else if (encloses(plan, start, end)) transition.within = { composite: start, atStart: true }
    else if (encloses(plan, end, start)) transition.within = { composite: end, atStart: false }
    return transition
  })
}

/**
 * Gives loops their room beside their state. Notes stand beside theirs in a group that isn't drawn, and so do loops of
 * composite states, whose own size isn't known yet.
 */
function placeInGroups(plan: StatePlan, items: StateItem[], transitions: readonly Transition[]): void {
  const { parents, noteTargets, notes, isUpright } = plan
  const widestLabels = new Map<number, number>()
  for (const { link, loop } of transitions)
    if (loop >= 0) widestLabels.set(link.src, Math.max(widestLabels.get(link.src) ?? 0, link.labelW))

  const noteGroups = parents.slice()
  parents.forEach((parent, index) => {
    if (noteTargets[index]! >= 0) return
    const item = items[index]!
    const { box, loops, loopLabels } = item
    box.parent = parent
    let room = 0
    if (loops > 0) {
      const reach = loopReach(loops - 1)
      const widest = widestLabels.get(index)!
      room = isUpright[index] ? reach + widest : 0.75 * reach + 4 + loopLabels
      if (!box.isGroup) {
        const across = isUpright[index] ? 2 * room : 0
        box.w = Math.max(box.w + across, isUpright[index] ? 0 : widest)
        box.h = Math.max(box.h + 2 * room - across, isUpright[index] ? loopLabels : 0)
        room = 0
      }
    }
    const enclose = (padding: number) => {
      const group = isUpright[index]
        ? newGroupLayoutNode(padding, 0, 0)
        : newGroupLayoutNode(0, padding, padding)
      group.dir = isUpright[index] ? 'LR' : 'TB'
      group.parent = box.parent
      box.parent = items.push({ ...newItem('hidden', group), order: item.order }) - 1
    }
    // Between notes on both sides the loops need their room within the notes' group.
    const isBetween = notes[index] === 3 && room > 0
    if (isBetween) enclose(0)
    const outer = box.parent
    if (notes[index] || room > 0) enclose(room)
    // Beside its notes, transitions meet its other sides.
    if (notes[index] && box.span > 0 && !box.isGroup)
      box.span = Math.max(1, (isUpright[index] ? item.h : item.w) - CORNERS)
    noteGroups[index] = isBetween ? outer : box.parent
  })
  noteTargets.forEach((target, index) => {
    if (target >= 0) items[index]!.box.parent = noteGroups[target]!
  })
}

export const loopReach = (loop: number) => LOOP_REACH + NEXT_LOOP * loop

/** Starts come first, then what transitions name first. */
function numberSiblings(items: readonly StateItem[]): void {
  const children = new Map<number, number[]>()
  items.forEach(({ box }, index) => {
    const siblings = children.get(box.parent)
    if (siblings) siblings.push(index)
    else children.set(box.parent, [index])
  })
  const rankOf = (index: number) => (items[index]!.kind === 'start' ? -2 : items[index]!.order)
  const waiting: number[] = []
  const enter = (group: number) => {
    const siblings = children.get(group) ?? []
    siblings.sort((a, b) => compareRanks(rankOf(b), rankOf(a)) || b - a)
    for (const index of siblings) waiting.push(index)
  }
  enter(-1)
  let seq = 0
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    items[next]!.box.seq = seq++
    enter(next)
  }
}

/** Infinity minus itself is no number. */
const compareRanks = (a: number, b: number) => (a === b ? 0 : a - b)
