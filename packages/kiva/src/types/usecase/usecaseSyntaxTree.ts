// Types for the parsed statements of a use case diagram. Nothing in them has been checked for contradictions yet.
import type { TextSpan } from './usecaseErrorPositions.ts'

export interface UsecaseLabel {
  text: string
  type: 'text' | 'markdown'
  span: TextSpan
}

export interface MetadataProperty {
  key: string
  value: string | boolean
  span: TextSpan
  keySpan: TextSpan
  valueSpan: TextSpan
}

export interface NodeRef {
  id: string
  label: UsecaseLabel
  /** Span of the id, or of the quoted label without its quotes. */
  span: TextSpan
  /** Whether the id was derived from a quoted label. */
  generated: boolean
  classes: string[]
  classSpans: TextSpan[]
  /**
   * Whether this is a declaration of the node, not only a reference. A declaration has a shape, metadata or a
   * stereotype, or is a statement of its own.
   */
  explicit: boolean
  /** Span of the complete node, including its metadata, stereotype and classes. */
  nodeSpan: TextSpan
  shape?: UseCaseShape
  metadata?: MetadataProperty[]
  stereotype?: string
  stereotypeSpan?: TextSpan
}

export type UseCaseShape = 'ellipse' | 'rect'
export type RelationshipType = 'association' | 'include' | 'extend' | 'generalization'

export interface RelationshipRef {
  type: RelationshipType
  /**
   * Arrow: 0 at the target, 1 at the source. No markers: 2. Circle or cross: 3 or 4 at the target, 5 or 6 at the
   * source.
   */
  arrowType: number
  /** Minimum number of ranks between both ends. */
  minlen: number
  target: NodeRef
  span: TextSpan
  explicitId?: string
  explicitIdSpan?: TextSpan
  label?: UsecaseLabel
}

// ---- Outline of the text, with one record for each statement

type MetadataSummary = Omit<MetadataProperty, 'value'>

export interface NodeMention {
  id: string
  /** Span of the complete node. `NodeRef` calls this `nodeSpan`, and its own `span` is the `idSpan` here. */
  span: TextSpan
  idSpan: TextSpan
  labelSpan?: TextSpan
  defines?: true
  stereotypeSpan?: TextSpan
  metadata?: MetadataSummary[]
  classSpans?: TextSpan[]
}

export interface EdgeMention {
  id: string
  span: TextSpan
  idSpan?: TextSpan
  labelSpan?: TextSpan
  metadata?: MetadataSummary[]
}

export interface UsecaseStatement {
  kind: string
  span: TextSpan
  nodes?: NodeMention[]
  edges?: EdgeMention[]
  metadata?: MetadataSummary[]
  classSpans?: TextSpan[]
  ref?: string
  refSpan?: TextSpan
  group?: string
  idSpan?: TextSpan
  titleSpan?: TextSpan
  endSpan?: TextSpan
  children?: UsecaseStatement[]
}

// ---- Declarations and references

export interface UsecaseBoundaryDecl {
  id: string
  label: UsecaseLabel
  span: TextSpan
  generated: boolean
  classes: string[]
}

export interface UsecaseElementDecl extends UsecaseBoundaryDecl {
  kind: 'actor' | 'usecase'
  parent?: UsecaseBoundaryDecl
  shape?: UseCaseShape
  metadata?: MetadataProperty[]
  stereotype?: string
}

export interface UsecaseJsonDecl {
  id: string
  value: unknown
  /** Maps the JSON pointer of each object to the object's keys in their original order. */
  propertyOrder: ReadonlyMap<string, readonly string[]>
  span: TextSpan
  classes: string[]
}

export interface UsecaseEndpoint extends Pick<NodeRef, 'id' | 'label' | 'span' | 'generated'> {
  /** Whether this statement also declares the node. */
  declares: boolean
  /** Whether the statement assigns classes to the node. */
  classed: boolean
}

export interface UsecaseRelationshipDecl
  extends Omit<RelationshipRef, 'target' | 'explicitId' | 'explicitIdSpan'> {
  source: UsecaseEndpoint
  target: UsecaseEndpoint
  id?: string
  idSpan?: TextSpan
}

interface TargetReference {
  target: string
  span: TextSpan
}

export interface MetadataDeclaration extends TargetReference {
  properties: MetadataProperty[]
  /** The outline record of the statement that contains the metadata. */
  statement: UsecaseStatement
}

export interface ParsedUsecase {
  elements: UsecaseElementDecl[]
  boundaries: UsecaseBoundaryDecl[]
  jsons: UsecaseJsonDecl[]
  relationships: UsecaseRelationshipDecl[]
  notes: (TargetReference & { label: UsecaseLabel })[]
  metadata: MetadataDeclaration[]
  classes: { targets: { id: string; span: TextSpan }[]; classes: string[] }[]
  styles: (TargetReference & { styles: string[] })[]
  classDefs: { ids: string[]; styles: string[] }[]
  direction?: string
  accTitle: string
  accDescription: string
}

export const newParsedUsecase = (): ParsedUsecase => ({
  elements: [],
  boundaries: [],
  jsons: [],
  relationships: [],
  notes: [],
  metadata: [],
  classes: [],
  styles: [],
  classDefs: [],
  accTitle: '',
  accDescription: '',
})
