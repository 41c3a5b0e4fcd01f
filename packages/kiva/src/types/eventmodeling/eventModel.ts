// Builds an event model: the frames in their order, the lanes that contain them, and the relations between frames.
import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'
import { locateSourcePosition } from '../../reading/positions.ts'
import { dedentText } from '../../text/layoutLabel.ts'

export type EventModelEntityKind = 'ui' | 'processor' | 'command' | 'readmodel' | 'event'
type LaneGroup = 'trigger' | 'state' | 'stream'

export interface EmLane {
  index: number
  label: string
  group: LaneGroup
  namespace?: string
}

/** A frame of the model, which is drawn as a box. */
export interface EmBox {
  id: string
  kind: EventModelEntityKind
  /** The name as written, including the namespace. */
  entity: string
  name: string
  namespace?: string
  /** Whether a new sequence of frames starts here, so that no arrow from an earlier frame is added automatically. */
  reset: boolean
  lane: EmLane
  data?: string
  dataType?: string
}

export interface EmRelation {
  source: EmBox
  target: EmBox
}

export interface EmNote {
  frame: string
  text: string
  dataType?: string
}

export interface EmSpecification {
  frame: string
  given: string[]
  when: string[]
  then: string[]
}

export interface EventModelingModel extends DiagramTexts {
  type: 'eventmodeling'
  boxes: EmBox[]
  lanes: EmLane[]
  relations: EmRelation[]
  notes: EmNote[]
  specifications: EmSpecification[]
  entities: string[]
}

/** A frame as written in the text, before it is assigned to a lane. */
export interface ParsedEventModelFrame {
  id: string
  kind: EventModelEntityKind
  entity: string
  reset: boolean
  /** Ids of the frames from which arrows lead to this one. Empty if the text names none. */
  sources: string[]
  dataName?: string
  dataType?: string
  /** The data as written, including braces or quotes. */
  inlineData?: string
  /** Position of the frame in the text. */
  start: number
}

export interface EventModelStatements {
  texts: DiagramTexts
  entities: string[]
  frames: ParsedEventModelFrame[]
  /** Data blocks by name. They still include their braces. */
  data: Map<string, string>
  notes: EmNote[]
  specifications: EmSpecification[]
}

export function buildEventModel(statements: EventModelStatements, diagramText: string): EventModelingModel {
  const { texts, entities, frames, data, notes, specifications } = statements
  assertUniqueIds(frames, diagramText)
  const lanes = new LaneList()
  const boxes: EmBox[] = []
  const relations: EmRelation[] = []
  const indexById = new Map<string, number>()
  for (const frame of frames) {
    const box = createBox(frame, lanes, data)
    indexById.set(box.id, boxes.length)
    boxes.push(box)
    for (const source of sourcesOf(frame, boxes, indexById)) relations.push({ source, target: box })
  }
  return {
    type: 'eventmodeling',
    ...texts,
    boxes,
    lanes: lanes.list(),
    relations,
    notes,
    specifications,
    entities,
  }
}

function assertUniqueIds(frames: readonly ParsedEventModelFrame[], diagramText: string): void {
  const seen = new Set<string>()
  for (const { id, start } of frames) {
    if (seen.has(id)) {
      const { line } = locateSourcePosition(diagramText, start)
      const message = `Duplicate event modeling frame ID "${id}" on line ${line}`
      throw new KivaError(message, 'semantic', { type: 'eventmodeling', line })
    }
    seen.add(id)
  }
}

function createBox(
  frame: ParsedEventModelFrame,
  lanes: LaneList,
  blocks: ReadonlyMap<string, string>,
): EmBox {
  const { id, kind, entity, reset, dataType } = frame
  const dot = entity.indexOf('.')
  const namespace = dot > 0 && dot === entity.lastIndexOf('.') ? entity.slice(0, dot) : undefined
  const name = namespace === undefined ? entity : entity.slice(dot + 1)
  const box: EmBox = { id, kind, entity, name, reset, lane: lanes.laneFor(kind, namespace) }
  const raw = (frame.dataName && blocks.get(frame.dataName)) || frame.inlineData
  if (namespace !== undefined) box.namespace = namespace
  if (raw !== undefined) box.data = dataBlockText(raw)
  if (dataType) box.dataType = dataType
  return box
}

/**
 * Returns the frames from which arrows lead to the last frame: those that the text names, or otherwise the nearest
 * earlier frame in another lane. The search ends at a frame with `reset`.
 */
function sourcesOf(
  { sources }: ParsedEventModelFrame,
  boxes: readonly EmBox[],
  indexById: ReadonlyMap<string, number>,
): EmBox[] {
  if (sources.length > 0) {
    const sourceIndexes = new Set(sources.flatMap(id => indexById.get(id) ?? []))
    return [...sourceIndexes].sort((a, b) => a - b).map(index => boxes[index]!)
  }
  const { lane } = boxes.at(-1)!
  const nearest = boxes.findLast(box => box.lane !== lane || box.reset)
  return nearest && nearest.lane !== lane ? [nearest] : []
}

/** `base` is the index of a group's lane without a namespace. Lanes with a namespace get the indexes after it. */
const LANE_GROUPS: Record<LaneGroup, { base: number; label: string; prefix: string }> = {
  trigger: { base: 0, label: 'UI/Automation', prefix: 'UI/A: ' },
  state: { base: 100, label: 'Command/Read Model', prefix: 'C/RM: ' },
  stream: { base: 200, label: 'Events', prefix: 'Stream: ' },
}

function groupOf(kind: EventModelEntityKind): LaneGroup {
  if (kind === 'event') return 'stream'
  return kind === 'ui' || kind === 'processor' ? 'trigger' : 'state'
}

/** The lanes of a model. A lane is created when the first frame needs it. */
class LaneList {
  private readonly lanes = new Map<string, EmLane>()
  private readonly namespaceCounts = new Map<LaneGroup, number>()

  laneFor(kind: EventModelEntityKind, namespace: string | undefined): EmLane {
    const group = groupOf(kind)
    const key = namespace === undefined ? group : `${group} ${namespace}`
    let lane = this.lanes.get(key)
    if (!lane) {
      const { base, label, prefix } = LANE_GROUPS[group]
      if (namespace === undefined) lane = { index: base, label, group }
      else {
        const count = (this.namespaceCounts.get(group) ?? 0) + 1
        this.namespaceCounts.set(group, count)
        lane = { index: base + count, label: prefix + namespace, group, namespace }
      }
      this.lanes.set(key, lane)
    }
    return lane
  }

  list(): EmLane[] {
    return [...this.lanes.values()].sort((a, b) => a.index - b.index)
  }
}

/** Returns the content of the braces or quotes. Removes the indentation that all lines have in common. */
export function dataBlockText(bracedOrQuotedText: string): string {
  const open = bracedOrQuotedText.indexOf('{')
  const close = bracedOrQuotedText.lastIndexOf('}')
  const inner =
    open < 0 ? bracedOrQuotedText.slice(1, -1) : bracedOrQuotedText.slice(open + 1, Math.max(open + 1, close))
  if (!inner.includes('\n')) return inner.replaceAll('\r', '').trim()
  const lines = inner.replaceAll('\r', '').split('\n')
  const hasText = (line: string) => line.trim() !== ''
  const textLines = lines.slice(lines.findIndex(hasText), lines.findLastIndex(hasText) + 1)
  return dedentText(textLines.join('\n'))
    .split('\n')
    .map(line => line.trimEnd())
    .join('\n')
}
