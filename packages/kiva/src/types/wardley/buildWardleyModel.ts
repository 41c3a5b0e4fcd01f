// Converts the statements of a Wardley map to its model, one kind of statement after the other. The text can therefore
// contain a pipeline before its component.
import {
  type LinkFlowDirection,
  type MapPoint,
  type NamedMapPoint,
  type WardleyEvolutionTrend,
  type WardleyLink,
  type WardleyModel,
  WardleyNodeRegistry,
  type WardleyPipeline,
  wardleySemanticError,
} from './wardleyModel.ts'
import type {
  EvolutionStage,
  ParsedWardleyMap,
  WardleyElementStatement,
  WardleyLinkStatement,
  WardleyMapCoordinates,
  WardleyPipelineStatement,
} from './wardleyStatements.ts'

/**
 * Anchors and components have to be registered first: pipelines look up their parent, links
 * resolve their ends, and trends take the height of their node. Links also come after pipelines,
 * which register further nodes. A coordinate out of range ends the conversion with a semantic
 * error that names the statement.
 */
export function buildWardleyModel(map: ParsedWardleyMap): WardleyModel {
  const { texts, size, stages } = map
  const nodes = new WardleyNodeRegistry()
  for (const { name, at } of map.anchors)
    nodes.add({ id: name, label: name, ...wardleyPosition(at, `Anchor "${name}"`), className: 'anchor' })
  for (const { name, at, label, inertia, strategy } of map.components) {
    const position = wardleyPosition(at, `Component "${name}"`)
    const [labelOffsetX, labelOffsetY] = label ?? []
    const attributes = { inertia, sourceStrategy: strategy, labelOffsetX, labelOffsetY }
    nodes.add({ id: name, label: name, ...position, className: 'component', ...attributes })
  }
  const notes = map.notes.map(({ name, at }) => ({ text: name, ...wardleyPosition(at, `Note "${name}"`) }))
  // Keyed by parent, so of several pipelines with the same parent, the model lists the last.
  const pipelines = new Map<string, WardleyPipeline>()
  for (const pipeline of map.pipelines) pipelines.set(pipeline.parent, addPipeline(pipeline, nodes))
  const links = map.links.map(link => buildLink(link, nodes))
  const trends = new Map<string, WardleyEvolutionTrend>()
  for (const { name, target } of map.evolves) {
    const node = nodes.get(name)
    // Unlike a pipeline without its parent, an evolve statement for an unknown name is no error.
    // It is dropped before its target is checked.
    if (!node) continue
    const targetX = wardleyPercent(target, `Evolve target for "${name}"`)
    // The trend keeps the height of its node, so it runs horizontally. A later statement for the
    // same name replaces the earlier one.
    trends.set(name, { nodeId: name, targetX, targetY: node.y })
  }
  // Only the first box counts. Without one, the model gets no `annotationsBox` property at all.
  const [box] = map.annotationBoxes
  const annotationsBox = box && wardleyPosition(box, 'Annotations box')
  const annotations = map.annotations.map(({ number, at, text }) => ({
    number,
    coordinates: [wardleyPosition(at, `Annotation ${number}`)],
    text,
  }))
  return {
    type: 'wardley',
    ...texts,
    nodes: nodes.allNodes(),
    links,
    trends: [...trends.values()],
    pipelines: [...pipelines.values()],
    annotations,
    ...(annotationsBox && { annotationsBox }),
    notes,
    accelerators: map.accelerators.map(accelerator => toNamedPoint(accelerator, 'Accelerator')),
    deaccelerators: map.deaccelerators.map(deaccelerator => toNamedPoint(deaccelerator, 'Deaccelerator')),
    axes: stages ? toAxes(stages) : {},
    ...(size && { size }),
  }
}

/** Values up to 1 are fractions, and larger values are percentages. */
function wardleyPercent(value: number, subject: string): number {
  // 0.35 and 35 both give 35, and 1 means 100 percent, whereas 1.5 stays 1.5 percent. A negative
  // value is multiplied too and then rejected, such as -0.2 as -20.
  const percent = value <= 1 ? value * 100 : value
  if (percent >= 0 && percent <= 100) return percent
  const range = 'must be between 0-1 (decimal) or 0-100 (percentage)'
  throw wardleySemanticError(`${subject} ${range}. Received: ${value}`)
}

/**
 * The statement has visibility first and evolution second, but evolution is the horizontal axis.
 * The pair [0.9, 0.2] therefore becomes x 20 and y 90.
 */
function wardleyPosition([visibility, evolution]: WardleyMapCoordinates, subject: string): MapPoint {
  const x = wardleyPercent(evolution, `${subject} evolution`)
  return { x, y: wardleyPercent(visibility, `${subject} visibility`) }
}

function toNamedPoint({ name, at }: WardleyElementStatement, kind: string): NamedMapPoint {
  return { name, ...wardleyPosition(at, `${kind} "${name}"`) }
}

/**
 * A stage without a boundary adds nothing to `stageBoundaries`, so that list can be shorter than
 * `stages`, and an index in one need not fit the other.
 */
function toAxes(stages: readonly EvolutionStage[]): WardleyModel['axes'] {
  return {
    stages: stages.map(({ name, secondName }) =>
      secondName ? `${name.trim()} / ${secondName.trim()}` : name.trim(),
    ),
    stageBoundaries: stages.flatMap(({ boundary }) => boundary ?? []),
  }
}

/**
 * Registers the components of a pipeline as nodes of their own and returns their ids. The parent
 * must already be registered, since its height is used for all of them.
 */
function addPipeline(
  { parent, components }: WardleyPipelineStatement,
  nodes: WardleyNodeRegistry,
): WardleyPipeline {
  const node = nodes.get(parent)
  if (!node)
    throw wardleySemanticError(`Pipeline "${parent}" must reference an existing component with coordinates.`)
  // Adds the parent again under the same id, with its position and label kept and the mark set.
  nodes.add({ ...node, isPipelineParent: true })
  const componentIds = components.map(({ name, evolution, label }) => {
    // The prefix keeps components with the same name in different pipelines apart: "Gas" in
    // "Kettle" gets the id "Kettle_Gas", while its label stays "Gas".
    const id = `${parent}_${name}`
    const x = wardleyPercent(evolution, `Pipeline component "${name}" evolution`)
    const [labelOffsetX, labelOffsetY] = label ?? []
    const position = { x, y: node.y, labelOffsetX, labelOffsetY }
    nodes.add({ id, label: name, ...position, className: 'pipeline-component', inPipeline: true })
    return id
  })
  return { nodeId: parent, componentIds }
}

/**
 * The key type includes undefined, so that a link without a port can be looked up directly and
 * finds no flow.
 */
const PORT_FLOWS = new Map<string | undefined, LinkFlowDirection>([
  ['+<>', 'bidirectional'],
  ['+<', 'backward'],
  ['+>', 'forward'],
])

function buildLink(link: WardleyLinkStatement, nodes: WardleyNodeRegistry): WardleyLink {
  const arrow = wardleyLinkFlow(link.arrow)
  // The port at the start decides first, then the port at the end, and the arrow itself only if
  // neither gives a direction.
  const flow = PORT_FLOWS.get(link.fromPort) ?? PORT_FLOWS.get(link.toPort) ?? arrow.flow
  const label = arrow.label ?? link.label
  return {
    source: nodes.resolveNodeId(link.from),
    target: nodes.resolveNodeId(link.to),
    dashed: link.arrow === '-.->',
    ...(label && { label }),
    ...(flow && { flow }),
  }
}

/** Returns the direction and label of an arrow that contains its label, such as +'tea'>. */
function wardleyLinkFlow(arrow = ''): { flow?: LinkFlowDirection; label?: string } {
  if (!arrow.startsWith('+')) return {}
  // Skips the plus sign and the opening quote: in +'tea'>, the closing quote is at index 5, so the
  // characters 2 to 4 are taken.
  const label = arrow.slice(2, arrow.indexOf("'", 2))
  // This must be tested before a single "<", which a bidirectional arrow contains too.
  if (arrow.includes('<>')) return { flow: 'bidirectional', label }
  return { flow: arrow.includes('<') ? 'backward' : 'forward', label }
}
