// Draws a state diagram: computes the layout, then writes each layer as SVG.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndSanitizeUrl, wrapLink } from '../../drawing/allowedUrls.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escapeXml.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { createHidingBoxFinder } from '../../scene/createHidingBoxFinder.ts'
import {
  addBackground,
  backgroundAt,
  createGroupBackgroundRegions,
  type GroupBackgroundRegions,
  groupStyleOnBackground,
  rectAroundCenter,
  styleOnBackground,
} from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, writeEdges } from '../../scene/graphEdges.ts'
import { type DrawingLayers, layersToSvg, wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import type { EdgePath } from '../../svg/edgePath.ts'
import { addTitleBlock, writeSvgRoot } from '../../svg/root.ts'
import { contrastInk, faintStrokeAttrs, isFillTransparent } from '../../svg/shapeAndTextStyles.ts'
import { createTransitionPathBuilder, transitionMarkerType } from './createTransitionPathBuilder.ts'
import {
  layoutStateDiagram,
  type PositionedTransition,
  type StateDiagramLayout,
} from './layoutStateDiagram.ts'
import type { StateBox, StateBoxKind } from './measureStates.ts'
import type { StateDiagramModel } from './stateDiagramModel.ts'
import { drawRegionDividers, transitionXsByY, writeComposite } from './writeComposites.ts'
import { writeStateSvg } from './writeStates.ts'

/** Shapes that are filled with the color of lines. This color has to be visible on the background. */
const KINDS_FILLED_WITH_INK = new Set<StateBoxKind>(['start', 'fork', 'join'])

/**
 * A kind without an entry draws nothing itself, but its content is still drawn.
 */
const STATE_KIND_CLASSES: Partial<Record<StateBoxKind, string>> = {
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

/**
 * Classes that `stateToGraph` adds to nodes. They are removed here, because the drawing only contains the user's
 * classes.
 */
const STATE_MARKER_CLASS_PATTERN = /(?:^| )statediagram-(?:state|cluster-alt|cluster|note)(?![^ ])/g

/**
 * Passes a function that can draw the diagram in either orientation. Each call collects its own
 * links and backgrounds, so one drawing leaves nothing behind in the next.
 */
export function renderStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawStateDiagram(model, config, options, topDown)
  return narrowestDrawing(options, isHorizontal, draw, { mayCompact: false })
}

/**
 * Whether a transition starts or ends on the side of a state that the state's loops use. This can happen if it leaves a
 * composite state with a perpendicular direction.
 */
function hasCrossedLoop(
  { transitions, hasVerticalFlow }: StateDiagramLayout,
  pathOf: (transition: PositionedTransition) => EdgePath | undefined,
): boolean {
  // Holds one loop for each state. If a state has several, the last one wins, and only its start
  // point is used.
  const loops = new Map<number, EdgePath>()
  for (const each of transitions) if (each.loopIndex >= 0) loops.set(each.link.src, pathOf(each)!)
  // Where transitions use the top and bottom, loops are at the left or right, so x decides,
  // otherwise y. With a loop that starts at x = 120, a transition ending at x = 120.3 meets it, as
  // 0.3 is below the tolerance of 0.5.
  const meetsLoop = (item: number, x: number, y: number) => {
    const loop = loops.get(item)
    return loop !== undefined && Math.abs(hasVerticalFlow[item] ? loop.sx - x : loop.sy - y) < 0.5
  }
  if (loops.size === 0) return false
  return transitions.some(each => {
    // Loops are left out, since each would meet itself.
    const path = each.loopIndex < 0 ? pathOf(each) : undefined
    const { src, dst } = each.link
    return path && (meetsLoop(src, path.sx, path.sy) || meetsLoop(dst, path.ex, path.ey))
  })
}

/**
 * Whether a transition runs behind a state. This can happen if it leaves a composite state with a perpendicular
 * direction.
 */
function hasHiddenTransition(
  { items, transitions }: StateDiagramLayout,
  pathOf: (transition: PositionedTransition) => EdgePath | undefined,
): boolean {
  // Items of the kind "hidden" draw nothing, so they can't cover a transition.
  const findHiding = createHidingBoxFinder(items, ({ kind }) => kind !== 'hidden')
  return transitions.some(transition => {
    const path = pathOf(transition)
    const { src, dst } = transition.link
    return path !== undefined && findHiding(path.d, src, dst).length > 0
  })
}

/**
 * The first layout keeps the directions of composite states. It is replaced only if transitions
 * actually collide with something. The second layout is used without another check.
 */
function drawStateDiagram(
  model: StateDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  let layout = layoutStateDiagram(model, config, options, topDown)
  let pathOf = createTransitionPathBuilder(layout)
  // The flag is tested first, because the other two checks build the paths of transitions, which
  // most diagrams don't need.
  if (
    layout.hasPerpendicularCrossing &&
    (hasHiddenTransition(layout, pathOf) || hasCrossedLoop(layout, pathOf))
  ) {
    layout = layoutStateDiagram(model, config, options, topDown, true)
    // The old path builder belongs to the discarded layout, so both have to be replaced together.
    pathOf = createTransitionPathBuilder(layout)
  }
  const links: DiagramHyperlink[] = []
  const backgrounds = createGroupBackgroundRegions()
  // The order matters: writing the states records the fills of composite states in `backgrounds`,
  // and the transitions then read them. With the two lines swapped, transitions would be styled
  // without knowing these fills.
  const layers = {
    ...writeStatesAndNotes(layout, model, links, backgrounds, options),
    ...writeEdges(layout.transitions, each => edgeStyleOf(each, pathOf(each)), backgrounds, options.icons),
  }
  const layersSvg = layersToSvg(layers, smallSize)
  const page = addTitleBlock(model.title, measurer, fontSize, padding, layout.width, layout.height, layersSvg)
  // The title block can change the size of the page, so the SVG and the result use this size
  // instead of that of the layout.
  const { width, height, content } = page
  return {
    svg: writeSvgRoot('state', width, height, fontSize, options, model, ...content),
    width,
    height,
    links,
  }
}

/** Writes everything except transitions. Notes are on top of the states. */
function writeStatesAndNotes(
  layout: StateDiagramLayout,
  model: StateDiagramModel,
  links: DiagramHyperlink[],
  backgrounds: GroupBackgroundRegions,
  options: RenderOptions,
): DrawingLayers {
  const { smallSize, padding } = resolveDrawingSettings(options)
  const { icons } = options
  const { items, width, height } = layout
  const boxes = items.map(({ box }) => box)
  const crossings = transitionXsByY(layout)
  const { outermost, within: childrenOf } = groupByParent(items)
  // Dividers between top-level regions stop halfway into the padding: with a padding of 20 and a
  // width of 300, they lie between 10 and 290.
  const inset = padding / 2
  let dividers = drawRegionDividers(outermost, [inset, inset, width - inset, height - inset])
  // Collected separately, since the items arrive level by level, but each layer has to be
  // contiguous in the SVG.
  let [clusters, titles, states, notes] = ['', '', '', '']
  // Groups come before their content, because their fill is the background of the content.
  const queue = [...outermost]
  // The queue grows during the loop. Iterating over an array also reaches elements that are pushed
  // meanwhile, so this visits one level after the other.
  for (const item of queue) {
    const { kind, node, box, titleH } = item
    const content = childrenOf(item)
    // This has to happen before the check below, or the content of an item without its own drawing
    // would be lost.
    for (const each of content) queue.push(each)
    const kindClasses = STATE_KIND_CLASSES[kind]
    if (!kindClasses || !node) continue
    // For example, "hot statediagram-state" leaves "hot".
    const userClasses = classListSuffix(node.cssClasses.replace(STATE_MARKER_CLASS_PATTERN, ''))
    const attrs = `class="${kindClasses}${userClasses}" data-id="${decodeAndEscape(node.id)}"`
    if (kind === 'composite') {
      const [left, top, right, bottom] = rectAroundCenter(box)
      // The style is computed before the composite state registers its own fill. In the reverse
      // order, it would be compared with itself instead of with what is around it.
      const style = groupStyleOnBackground(box, item.style, backgrounds)
      addBackground(backgrounds, [left, top, right, bottom], style.shape)
      // A transparent composite state shows what is behind it, so the fill at the middle of its
      // top border is looked up, with the page background as a fallback.
      const halo = isFillTransparent(style.shape)
        ? (backgroundAt(box.x, top, backgrounds)?.fill ?? 'var(--_bg)')
        : undefined
      const { cluster, title } = writeComposite({ ...item, style }, boxes, crossings, halo, icons)
      // Only the cluster goes into the link. The title is in another layer and stays outside.
      clusters += `<g ${attrs}>${wrapInLink(cluster, node.id, model, links, options)}</g>`
      titles += title
      // The area starts below the title: with a top of 40 and a title height of 24, at 64. Without
      // dividers the result is empty, and no group is written.
      const regionDividers = drawRegionDividers(content, [left, top + titleH, right, bottom])
      // Dividers have to be visible even if the user removed the border of the composite state.
      dividers +=
        regionDividers && `<g${faintStrokeAttrs(contrastInk(style.shape) ?? style.ink)}>${regionDividers}</g>`
      continue
    }
    const showsBackground = isFillTransparent(item.style.shape) || KINDS_FILLED_WITH_INK.has(kind)
    const style = styleOnBackground(box, item.style, backgrounds, showsBackground)
    const body = wrapInLink(
      writeStateSvg({ ...item, style }, smallSize, icons),
      node.id,
      model,
      links,
      options,
    )
    // States are drawn around the origin and moved to their center here, whereas composite states
    // are written in the coordinates of the diagram.
    const element = `<g ${attrs}${formatSvgNumbers` transform="translate(${box.x},${box.y})"`}>${body}</g>`
    if (kind === 'note') notes += element
    else states += element
  }
  // The lines inherit these attributes from the group of the layer. A composite state's own group
  // can override the stroke.
  const dashed = ' stroke-dasharray="4 4" fill="none" stroke="var(--_b)"'
  return {
    clusters,
    titles,
    dividers: wrapLayerInSvgGroup('dividers', dividers, dashed),
    nodes: states + notes,
  }
}

function groupByParent(items: readonly StateBox[]) {
  const members = new Map<StateBox | undefined, StateBox[]>()
  for (const item of items) {
    // `parent` is an index into the same list. At the top level it is -1, which yields undefined,
    // and this serves as the key of the outermost items.
    const group = items[item.box.parent]
    const siblings = members.get(group)
    if (siblings) siblings.push(item)
    else members.set(group, [item])
  }
  const childrenOf = (group: StateBox | undefined) => members.get(group) ?? []
  return { outermost: childrenOf(undefined), within: childrenOf }
}

/**
 * Returns the body unchanged if the state has no link. Otherwise `links` is handed on to
 * `wrapLink`, together with the id of the state.
 */
function wrapInLink(
  body: string,
  id: string,
  { links: targets }: StateDiagramModel,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const target = targets.get(id)
  if (!target) return body
  // Quotes are stripped before decoding, so quotes written as entities survive. An empty tooltip
  // gets no title element.
  const tooltip = decodeAndEscape(stripQuotes(target.tooltip))
  const bodyWithTooltip = tooltip ? `<title>${tooltip}</title>${body}` : body
  const url = decodeAndSanitizeUrl(stripQuotes(target.url))
  return wrapLink(bodyWithTooltip, url, id, links, options, ' target="_blank"')
}

/**
 * Removes all quotes at both ends, but none in between: a text of two quotes becomes empty.
 */
const stripQuotes = (text: string) => text.replace(/^"+/, '').replace(/"+$/, '')

function edgeStyleOf(
  transition: PositionedTransition,
  edgePath: EdgeDrawingOptions['path'],
): EdgeDrawingOptions {
  const { edge } = transition
  // Edges between notes and states are recognized by their pattern alone. They get a fixed color
  // and dashes, while transitions leave both unset.
  const isNote = edge.pattern === 'dashed'
  return {
    id: edge.id,
    path: edgePath,
    classNames: isNote ? 'kiva-note-edge' : 'kiva-transition',
    ...(isNote && { ink: 'var(--_b)', lineAttrs: ' stroke-dasharray="3 4"' }),
    writeMarkers: ({ ex, ey, edx, edy }, ink, stroke) =>
      writeMarker(transitionMarkerType(transition), ex, ey, edx, edy, ink, stroke),
  }
}
