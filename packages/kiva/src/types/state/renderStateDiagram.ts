// Draws a state diagram: laid out, and written layer by layer.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escape.ts'
import { decodeAndSanitizeUrl, wrapLink } from '../../drawing/links.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { type EdgeLook, writeEdges } from '../../scene/edges.ts'
import {
  addGround,
  boxEdges,
  type Grounds,
  groundAt,
  groupStyleOnGround,
  noGrounds,
  styleOnGround,
} from '../../scene/grounds.ts'
import { hidingBoxes } from '../../scene/hidden.ts'
import { type Layers, writeLayer, writeLayers } from '../../scene/layers.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import type { EdgeEnds } from '../../svg/edgePath.ts'
import { writeMarker } from '../../svg/edges.ts'
import { addTitleBlock, writeSvgRoot } from '../../svg/root.ts'
import { contrastInk, isClear, strokeOn } from '../../svg/style.ts'
import { layoutStateDiagram, type StateScene, type Transition } from './layoutStateDiagram.ts'
import type { StateItem, StateKind } from './measureStates.ts'
import type { StateDiagramModel } from './model.ts'
import { markerOf, transitionPaths } from './transitionPaths.ts'
import { crossingsByRow, drawRegionDividers, writeComposite } from './writeComposites.ts'
import { writeState } from './writeStates.ts'

/** They have no fill of their own. */
const DRAWN_IN_INK = new Set<StateKind>(['start', 'fork', 'join'])

const STATE_KIND_CLASSES: Partial<Record<StateKind, string>> = {
  state: 'kiva-node kiva-state',
  described: 'kiva-node kiva-state',
  start: 'kiva-node kiva-state-start',
  end: 'kiva-node kiva-state-end',
  choice: 'kiva-node kiva-state-choice',
  fork: 'kiva-node kiva-state-fork',
  join: 'kiva-node kiva-state-join',
  note: 'kiva-note',
  composite: 'kiva-cluster kiva-state-composite',
}

/** What the graph calls its own nodes isn't a class of the user's. */
const STATE_MARKER_CLASS_PATTERN = /(?:^| )statediagram-(?:state|cluster-alt|cluster|note)(?![^ ])/g

export function renderStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const isLevel = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawStateDiagram(model, config, options, topDown)
  return narrowestDrawing(options, isLevel, draw, { mayCompact: false })
}

/** Where transitions leave a composite state beside its flow, a state's loop may have no side to itself. */
function hasCrossedLoop(
  { transitions, isUpright }: StateScene,
  pathOf: (transition: Transition) => EdgeEnds | undefined,
): boolean {
  const loops = new Map<number, EdgeEnds>()
  for (const each of transitions) if (each.loop >= 0) loops.set(each.link.src, pathOf(each)!)
  const meetsLoop = (item: number, x: number, y: number) => {
    const loop = loops.get(item)
    return loop !== undefined && Math.abs(isUpright[item] ? loop.sx - x : loop.sy - y) < 0.5
  }
  if (loops.size === 0) return false
  return transitions.some(each => {
    const path = each.loop < 0 ? pathOf(each) : undefined
    const { src, dst } = each.link
    return path && (meetsLoop(src, path.sx, path.sy) || meetsLoop(dst, path.ex, path.ey))
  })
}

/** A transition that leaves a composite state beside its flow may have other states in its way. */
function hasHiddenTransition(
  { items, transitions }: StateScene,
  pathOf: (transition: Transition) => EdgeEnds | undefined,
): boolean {
  const findHiding = hidingBoxes(items, ({ kind }) => kind !== 'hidden')
  return transitions.some(transition => {
    const path = pathOf(transition)
    const { src, dst } = transition.link
    return path !== undefined && findHiding(path.d, src, dst).length > 0
  })
}

function drawStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  let scene = layoutStateDiagram(model, config, options, topDown)
  let pathOf = transitionPaths(scene)
  if (scene.isCrossedSideways && (hasHiddenTransition(scene, pathOf) || hasCrossedLoop(scene, pathOf))) {
    scene = layoutStateDiagram(model, config, options, topDown, true)
    pathOf = transitionPaths(scene)
  }
  const links: DiagramLink[] = []
  const grounds = noGrounds()
  const layers = {
    ...writeItems(scene, model, links, grounds, options),
    ...writeEdges(scene.transitions, each => lookOf(each, pathOf(each)), grounds, options.icons),
  }
  const drawn = writeLayers(layers, smallSize)
  const page = addTitleBlock(model.title, measurer, fontSize, padding, scene.width, scene.height, drawn)
  const { width, height, content } = page
  return {
    svg: writeSvgRoot('state', width, height, fontSize, options, model, ...content),
    width,
    height,
    links,
  }
}

/** All but the transitions. Notes lie over the states. */
function writeItems(
  scene: StateScene,
  model: StateDiagramModel,
  links: DiagramLink[],
  grounds: Grounds,
  options: RenderOptions,
): Layers {
  const { smallSize, padding } = drawingBasics(options)
  const { icons } = options
  const { items, width, height } = scene
  const boxes = items.map(({ box }) => box)
  const crossings = crossingsByRow(scene)
  const { outermost, within } = byGroup(items)
  const edge = padding / 2
  let dividers = drawRegionDividers(outermost, [edge, edge, width - edge, height - edge])
  let [clusters, titles, states, notes] = ['', '', '', '']
  // Each comes after the group around it.
  const waiting = [...outermost]
  for (const item of waiting) {
    const { kind, node, box, titleH } = item
    const content = within(item)
    for (const each of content) waiting.push(each)
    const kindClasses = STATE_KIND_CLASSES[kind]
    if (!kindClasses || !node) continue
    const userClasses = classListSuffix(node.cssClasses.replace(STATE_MARKER_CLASS_PATTERN, ''))
    const attrs = `class="${kindClasses}${userClasses}" data-id="${decodeAndEscape(node.id)}"`
    if (kind === 'composite') {
      const [left, top, right, bottom] = boxEdges(box)
      const style = groupStyleOnGround(box, item.style, grounds)
      addGround(grounds, [left, top, right, bottom], style.shape)
      const halo = isClear(style.shape) ? (groundAt(box.x, top, grounds)?.fill ?? 'var(--_bg)') : undefined
      const { cluster, title } = writeComposite({ ...item, style }, boxes, crossings, halo, icons)
      clusters += `<g ${attrs}>${linked(cluster, node.id, model, links, options)}</g>`
      titles += title
      const between = drawRegionDividers(content, [left, top + titleH, right, bottom])
      // Seen whatever border the user chose, as none.
      dividers += between && `<g${strokeOn(contrastInk(style.shape) ?? style.ink)}>${between}</g>`
      continue
    }
    const isOpen = isClear(item.style.shape) || DRAWN_IN_INK.has(kind)
    const style = styleOnGround(box, item.style, grounds, isOpen)
    const body = linked(writeState({ ...item, style }, smallSize, icons), node.id, model, links, options)
    const written = `<g ${attrs}${path` transform="translate(${box.x},${box.y})"`}>${body}</g>`
    if (kind === 'note') notes += written
    else states += written
  }
  const dashed = ' stroke-dasharray="4 4" fill="none" stroke="var(--_b)"'
  return { clusters, titles, dividers: writeLayer('dividers', dividers, dashed), nodes: states + notes }
}

function byGroup(items: readonly StateItem[]) {
  const members = new Map<StateItem | undefined, StateItem[]>()
  for (const item of items) {
    const group = items[item.box.parent]
    const siblings = members.get(group)
    if (siblings) siblings.push(item)
    else members.set(group, [item])
  }
  const within = (group: StateItem | undefined) => members.get(group) ?? []
  return { outermost: within(undefined), within }
}

function linked(
  body: string,
  id: string,
  { links: targets }: StateDiagramModel,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const target = targets.get(id)
  if (!target) return body
  const tooltip = decodeAndEscape(stripQuotes(target.tooltip))
  const explained = tooltip ? `<title>${tooltip}</title>${body}` : body
  const url = decodeAndSanitizeUrl(stripQuotes(target.url))
  return wrapLink(explained, url, id, links, options, ' target="_blank"')
}

const stripQuotes = (text: string) => text.replace(/^"+/, '').replace(/"+$/, '')

function lookOf(transition: Transition, drawn: EdgeLook['path']): EdgeLook {
  const { edge } = transition
  const isNote = edge.pattern === 'dashed'
  return {
    id: edge.id,
    path: drawn,
    kind: isNote ? 'kiva-note-edge' : 'kiva-transition',
    ...(isNote && { ink: 'var(--_b)', line: ' stroke-dasharray="3 4"' }),
    writeMarks: ({ ex, ey, edx, edy }, ink, stroke) =>
      writeMarker(markerOf(transition), ex, ey, edx, edy, ink, stroke),
  }
}
