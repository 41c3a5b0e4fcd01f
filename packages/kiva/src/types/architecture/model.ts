// The services, junctions, groups and edges of an architecture diagram. Rejects duplicate ids, unknown parents and
// invalid edges.
import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export type SideLetter = 'L' | 'R' | 'T' | 'B'

export interface ArchitectureService {
  id: string
  type: 'service'
  icon?: string
  /** Text that is shown instead of an icon. */
  iconText?: string
  title?: string
  /** Id of the group that contains the service. */
  in?: string
}

export interface ArchitectureJunction {
  id: string
  type: 'junction'
  in?: string
}

export type ArchitectureNode = ArchitectureService | ArchitectureJunction

export interface ArchitectureGroup {
  id: string
  icon?: string
  title?: string
  in?: string
}

export interface ArchitectureEdge {
  lhsId: string
  lhsDir: SideLetter
  /** Whether the edge has an arrowhead at this end. */
  lhsInto: boolean
  /** Whether this end is on the border of the node's group instead of the node itself. */
  lhsGroup: boolean
  rhsId: string
  rhsDir: SideLetter
  rhsInto: boolean
  rhsGroup: boolean
  title?: string
}

export interface RowOrColumnAlignment {
  direction: 'row' | 'column'
  members: string[]
}

type ElementKind = 'service' | 'junction' | 'group'

export class ArchitectureModel implements DiagramTexts {
  readonly type = 'architecture'
  title?: string
  accTitle?: string
  accDescr?: string
  readonly nodes = new Map<string, ArchitectureNode>()
  readonly groups = new Map<string, ArchitectureGroup>()
  readonly edges: ArchitectureEdge[] = []
  /** From "align" statements. */
  readonly layoutHints: RowOrColumnAlignment[] = []
  /** The ids that are in use. */
  readonly registered = new Map<string, 'node' | 'group'>()

  /** Registers an id. Its parent must already be registered, so groups can't contain themselves. */
  register(kind: ElementKind, id: string, parentId?: string): void {
    const existingKind = this.registered.get(id)
    if (existingKind)
      throw architectureError(`The ${kind} id [${id}] is already in use by another ${existingKind}`)
    if (parentId !== undefined) {
      const parentKind = this.registered.get(parentId)
      if (parentId === id) throw architectureError(`The ${kind} [${id}] cannot be placed within itself`)
      if (!parentKind)
        throw architectureError(
          `The ${kind} [${id}]'s parent does not exist. Please make sure the parent is created before this ${kind}`,
        )
      if (parentKind === 'node') throw architectureError(`The ${kind} [${id}]'s parent is not a group`)
    }
    this.registered.set(id, kind === 'group' ? 'group' : 'node')
  }

  addService(service: Omit<ArchitectureService, 'type'>): void {
    this.register('service', service.id, service.in)
    this.nodes.set(service.id, { ...service, type: 'service' })
  }

  addJunction(junction: Omit<ArchitectureJunction, 'type'>): void {
    this.register('junction', junction.id, junction.in)
    this.nodes.set(junction.id, { ...junction, type: 'junction' })
  }

  addGroup(group: ArchitectureGroup): void {
    this.register('group', group.id, group.in)
    this.groups.set(group.id, group)
  }

  addEdge(edge: ArchitectureEdge): void {
    const { lhsId, rhsId, lhsGroup, rhsGroup } = edge
    const ends = [
      ['left', lhsId, lhsGroup],
      ['right', rhsId, rhsGroup],
    ] as const
    for (const [side, id] of ends)
      if (!this.registered.has(id))
        throw architectureError(
          `The ${side}-hand id [${id}] does not yet exist. Please create the service/group before declaring an edge to it.`,
        )
    for (const [side, id] of ends)
      if (!this.nodes.has(id))
        throw architectureError(
          `The ${side}-hand id [${id}] is a group. Add {group} to a service inside it instead.`,
        )
    const parent = this.nodes.get(lhsId)?.in
    if (parent !== undefined && parent === this.nodes.get(rhsId)?.in)
      for (const [side, id, isGroup] of ends)
        if (isGroup)
          throw architectureError(
            `The ${side}-hand id [${id}] is modified to traverse the group boundary, but the edge does not pass through two groups.`,
          )
    this.edges.push(edge)
  }

  addLayoutHint({ direction, members }: RowOrColumnAlignment): void {
    if (members.length < 2)
      throw architectureError(`An align directive requires at least two members; got ${members.length}`)
    const seen = new Set<string>()
    for (const id of members) {
      if (!this.nodes.has(id))
        throw architectureError(`align ${direction} references [${id}], which is not a service or junction`)
      if (seen.has(id)) throw architectureError(`align ${direction} lists [${id}] more than once`)
      seen.add(id)
    }
    this.layoutHints.push({ direction, members })
  }
}

function architectureError(message: string): KivaError {
  return new KivaError(message, 'semantic', { type: 'architecture' })
}
