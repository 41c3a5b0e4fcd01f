// From what the grammar read to the model: who is who, and whether everything fits together.
import {
  conflictError,
  type Declaration,
  type DeclaredKind,
  labelSuffix,
  metadataTargets,
  semanticError,
} from './checks.ts'
import {
  actorOf,
  applyMetadata,
  checkElement,
  type ElementEntry,
  mergeDeclaration,
  newEntry,
  unionOf,
  usecaseOf,
} from './elements.ts'
import { UsecaseModel, type UsecaseRelationship } from './model.ts'
import type { Span } from './positions.ts'
import type {
  MetadataDecl,
  MetadataProperty,
  ParsedUsecase,
  UsecaseBoundaryDecl,
  UsecaseElementDecl,
  UsecaseEndpoint,
  UsecaseRelationshipDecl,
  UsecaseStatement,
} from './records.ts'

/**
 * Runs the builder, then puts the values that concern the whole diagram on the same model object.
 * The builder throws at the first contradiction, so the caller gets either a finished model or an
 * exception.
 */
export function buildUsecaseModel(
  source: string,
  parsed: ParsedUsecase,
  headerSpan: Span,
  statements: UsecaseStatement[],
  title: string | undefined,
): UsecaseModel {
  const model = new ModelBuilder(source, parsed).build()
  const { direction, accTitle, accDescription } = parsed
  // Direction and title are written only when truthy, so otherwise the model keeps whatever
  // UsecaseModel starts with.
  if (direction) model.direction = direction
  if (title) model.title = title
  // The pattern's whitespace class matches line breaks too, so indentation and blank lines after a
  // break collapse together: "a\n\n  b" becomes "a\nb". The raw text stays available as
  // accDescription.
  const accDescr = accDescription.replace(/\n\s+/g, '\n')
  return Object.assign(model, { accTitle, accDescription, accDescr, source, headerSpan, statements })
}

/**
 * Working state of one boundary. Metadata statements can still change its type after the model has
 * its own object for it, so addMembers copies type, members and classes over at the end. The Set
 * counts an element once, however often it is declared inside.
 */
interface BoundaryEntry extends UsecaseBoundaryDecl {
  type: 'rect' | 'package'
  members: Set<string>
}

class ModelBuilder {
  private readonly model = new UsecaseModel()
  private readonly text: string
  private readonly parsed: ParsedUsecase
  /**
   * One namespace for all kinds, so an edge and an actor can't share an id. An entry is never
   * replaced: it stays the first declaration, and conflict errors point back to its span.
   */
  private readonly registry = new Map<string, Declaration>()
  /**
   * Merged state that declarations and metadata keep changing. The model holds what materialise
   * derives from it, so a change here needs another materialise to show up there.
   */
  private readonly elements = new Map<string, ElementEntry>()
  private readonly boundaries = new Map<string, BoundaryEntry>()
  /**
   * Holds the very objects that are in the model's relationship list, so an edge changed through
   * this map is changed in the model as well.
   */
  private readonly relationships = new Map<string, UsecaseRelationship>()
  private readonly firstMentions = new Map<string, number>()

  constructor(text: string, parsed: ParsedUsecase) {
    this.text = text
    this.parsed = parsed
  }

  /**
   * The phases depend on each other. Declarations come before relationships, so that an arrow
   * written above a declaration still sees the declared kind. Relationships come before metadata,
   * because they create the undeclared use cases that metadata may target. Styles come last,
   * because materialise sets the stored actors and use cases anew.
   */
  build(): UsecaseModel {
    const { parsed } = this
    for (const { source, target } of parsed.relationships) {
      this.mention(source)
      this.mention(target)
    }
    this.declareAll()
    this.addBoundariesAndTables()
    for (const relationship of parsed.relationships) this.addRelationship(relationship)
    const entries = [...this.elements.values()]
    // A Map keeps the position of a key when its value is set again. This pass therefore fixes the
    // order by first mention, and the pass after the metadata only replaces values.
    for (const entry of this.inOrder(entries)) this.materialise(entry)
    for (const metadata of parsed.metadata) this.applyStatement(metadata)
    // An element is checked only now, when inline metadata and separate statements have both been
    // merged into it.
    for (const entry of entries) {
      checkElement(this.text, entry)
      this.materialise(entry)
    }
    this.addMembers()
    this.addNotes()
    this.assignStyles()
    return this.model
  }

  /**
   * Keeps the smallest offset, because calls don't come in text order: relationships are visited
   * before declarations. An id seen at 40 and then at 12 ends up with 12.
   */
  private mention({ id, span }: { id: string; span: Span }): void {
    const first = this.firstMentions.get(id)
    if (first === undefined || span[0] < first) this.firstMentions.set(id, span[0])
  }

  private inOrder<T extends { id: string }>(items: Iterable<T>): T[] {
    // The assertion holds only for ids that went through mention, which covers endpoints,
    // elements, boundaries and tables. Ids of relationships don't, so they can't be sorted here.
    const placeOf = ({ id }: T) => this.firstMentions.get(id)!
    return [...items].sort((a, b) => placeOf(a) - placeOf(b))
  }

  // ---- Declarations, as the text has them

  private declareAll(): void {
    const { elements, boundaries, jsons, relationships } = this.parsed
    const tasks: [place: number, declare: () => void][] = []
    const add = (declared: { id: string; span: Span }, declare: () => void) => {
      // Mentions are recorded at once and not inside the task, since only the smallest offset
      // counts and the order of these calls makes no difference.
      this.mention(declared)
      tasks.push([declared.span[0], declare])
    }
    for (const element of elements) add(element, () => this.declareElement(element))
    for (const boundary of boundaries) add(boundary, () => this.declareBoundary(boundary))
    for (const json of jsons) add(json, () => this.declareOnce(json.id, { kind: 'json', span: json.span }))
    for (const { id, idSpan } of relationships)
      if (id !== undefined && idSpan)
        tasks.push([idSpan[0], () => this.declareOnce(id, { kind: 'edge', span: idSpan })])
    tasks.sort(([a], [b]) => a - b)
    for (const [, declare] of tasks) declare()
  }

  /**
   * For tables and edges, which can't be repeated: a second declaration fails even if the kind is
   * the same. Elements and boundaries go through register, which tolerates repetition.
   */
  private declareOnce(id: string, declared: Declaration): void {
    const known = this.registry.get(id)
    if (known) {
      const message = `ID '${id}' is declared more than once (${known.kind} and ${declared.kind})`
      throw conflictError(this.text, message, declared.span, known.span, '', labelSuffix(known))
    }
    this.registry.set(id, declared)
  }

  /** Says whether nobody declared it before. */
  private register(kind: DeclaredKind, { id, span, generated, label }: UsecaseBoundaryDecl): boolean {
    const declared = { kind, span, generated, label }
    const known = this.registry.get(id)
    if (!known) this.registry.set(id, declared)
    else if (known.kind !== kind || known.generated || generated) {
      const message =
        known.kind === kind
          ? `Generated ID '${id}' collides with another declaration`
          : `ID '${id}' is declared as both ${known.kind} and ${kind}`
      throw conflictError(this.text, message, span, known.span, labelSuffix(declared), labelSuffix(known))
    }
    return !known
  }

  private declareElement(declared: UsecaseElementDecl): void {
    // Must come before the merge: it throws on a different kind, so mergeDeclaration only gets
    // declarations of the entry's own kind.
    this.register(declared.kind, declared)
    let entry = this.elements.get(declared.id)
    if (entry) mergeDeclaration(this.text, entry, declared)
    else {
      entry = newEntry(declared)
      this.elements.set(declared.id, entry)
    }
    applyMetadata(this.text, entry, declared.metadata)
  }

  private declareBoundary(declared: UsecaseBoundaryDecl): void {
    const { id, label, span, classes } = declared
    this.register('boundary', declared)
    const entry = this.boundaries.get(id)
    if (!entry) {
      // The class list is copied, so the entry doesn't share its array with the parsed
      // declaration.
      this.boundaries.set(id, { ...declared, classes: [...classes], type: 'rect', members: new Set() })
      return
    }
    if (label.text !== entry.label.text || label.type !== entry.label.type)
      throw conflictError(this.text, `Boundary '${id}' has conflicting titles`, span, entry.span)
    entry.classes = unionOf(entry.classes, classes)
  }

  /**
   * Creates the model's boundaries in their final order, but without members and classes, which
   * addMembers fills in once metadata has settled the type.
   */
  private addBoundariesAndTables(): void {
    const { systemBoundaries, jsonNodes } = this.model
    for (const { id, label, type } of this.inOrder(this.boundaries.values())) {
      const { text, type: labelType } = label
      systemBoundaries.set(id, { id, label: text, labelType, type, members: [], classes: [], styles: [] })
    }
    for (const { id, value, propertyOrder, classes } of this.inOrder(this.parsed.jsons))
      jsonNodes.set(id, { id, value, propertyOrder, classes: [...classes], styles: [] })
  }

  private materialise(entry: ElementEntry): void {
    const { actors, useCases } = this.model
    if (entry.kind === 'actor') actors.set(entry.id, actorOf(entry))
    else useCases.set(entry.id, usecaseOf(entry))
  }

  // ---- Relationships

  /** What nobody declares is a use case. */
  private endpoint({ id, label, span, generated, declares, classed }: UsecaseEndpoint): DeclaredKind {
    if (classed && !declares)
      throw semanticError(
        this.text,
        `Relationship endpoint '${id}' uses ::: without declaring the node`,
        span,
      )
    // Also finds use cases that an earlier relationship implied, so of several arrows to the same
    // undeclared id, the first one supplies label and span.
    const known = this.registry.get(id)
    if (known) return known.kind
    const kind = 'usecase'
    this.elements.set(id, { id, kind, label, span, generated, classes: [], shape: 'ellipse' })
    this.registry.set(id, { kind, span, generated, label })
    return kind
  }

  /**
   * Counts only relationships without an id of their own: for e1, none, none the ids are e1,
   * edge-0 and edge-1.
   */
  private generatedEdges = 0

  private addRelationship(declared: UsecaseRelationshipDecl): void {
    const { source, target, type, arrowType, minlen, label, span } = declared
    // Both ends are resolved before any check, which also guarantees that each has a registry
    // entry for the error below to point to.
    const kinds = [this.endpoint(source), this.endpoint(target)] as const
    ;[source, target].forEach((end, index) => {
      const kind = kinds[index]!
      if (kind !== 'boundary' && kind !== 'edge') return
      const message = `Relationship ${index === 0 ? 'source' : 'target'} '${end.id}' cannot be ${kind}`
      throw conflictError(this.text, message, end.span, this.registry.get(end.id)!.span)
    })
    const refuse = (message: string) => {
      throw semanticError(this.text, message, span)
    }
    const isDependency = type === 'include' || type === 'extend'
    if (isDependency && kinds.some(kind => kind !== 'usecase'))
      refuse(`${type} relationship requires use-case endpoints`)
    // Boundaries and edges are already excluded here, so equal kinds leave two actors, two use
    // cases or two tables, and the first test refuses the tables.
    if (type === 'generalization' && (kinds[0] === 'json' || kinds[0] !== kinds[1]))
      refuse('Generalization requires actor-to-actor or use-case-to-use-case endpoints')
    if (type === 'association' && kinds.includes('json') && arrowType > 2)
      refuse(
        `JSON relationship '${source.id}' to '${target.id}' permits only point, reversed-point, or markerless solid association`,
      )
    const { relationships } = this.model
    const relationship: UsecaseRelationship = {
      id: declared.id ?? `edge-${this.generatedEdges++}`,
      explicitId: declared.id !== undefined,
      source: source.id,
      target: target.id,
      type,
      arrowType,
      minlen,
      classes: [],
      styles: [],
      animate: false,
      ...(label && { label: label.text, labelType: label.type }),
    }
    relationships.push(relationship)
    this.relationships.set(relationship.id, relationship)
  }

  // ---- Metadata in statements of their own

  private applyStatement({ target, span, properties, statement }: MetadataDecl): void {
    const kind = this.registry.get(target)?.kind
    if (!kind) {
      const implied = metadataTargets(properties)
      const hint = implied ? ` (metadata implies ${implied})` : ''
      throw semanticError(this.text, `Metadata target '${target}' is unresolved${hint}`, span)
    }
    const element = this.elements.get(target)
    if (element) {
      applyMetadata(this.text, element, properties, true)
      return
    }
    // Only the registry tells that the target is an edge, so the parsed statement is rewritten in
    // place here: it becomes edge metadata with one edge, and its nodes are removed.
    if (kind === 'edge') {
      const { metadata } = statement
      const mention = { id: target, span: statement.span, idSpan: span, ...(metadata && { metadata }) }
      Object.assign(statement, { kind: 'edgeMetadata', edges: [mention] })
      delete statement.nodes
    }
    for (const property of properties)
      if (!this.applyProperty(target, kind, property)) {
        const message = `Metadata property '${property.key}' is invalid for ${kind} '${target}'`
        throw semanticError(this.text, message, property.keySpan)
      }
  }

  /**
   * Returns false for an unknown key and also for a known key with an unsuitable value, such as
   * the string "true" for animate. Tables accept no property at all here.
   */
  private applyProperty(target: string, kind: DeclaredKind, { key, value }: MetadataProperty): boolean {
    const boundary = kind === 'boundary' && this.boundaries.get(target)
    const edge = kind === 'edge' && this.relationships.get(target)
    if (boundary && key === 'type' && (value === 'rect' || value === 'package')) boundary.type = value
    else if (edge && key === 'animate' && typeof value === 'boolean') edge.animate = value
    else if (edge && key === 'animation' && (value === 'fast' || value === 'slow')) edge.animation = value
    else return false
    // Whatever else is said of it.
    if (edge && edge.animation !== undefined) edge.animate = true
    return true
  }

  // ---- What refers to the others

  private addMembers(): void {
    // Sorted by offset so that members follow the text. Use cases that exist only as relationship
    // endpoints aren't in this list and so join no boundary.
    const declared = [...this.parsed.elements].sort((a, b) => a.span[0] - b.span[0])
    for (const { id, parent } of declared) if (parent?.id) this.boundaries.get(parent.id)!.members.add(id)
    for (const { id, type, members, classes } of this.boundaries.values())
      Object.assign(this.model.systemBoundaries.get(id)!, {
        type,
        members: [...members],
        classes: [...classes],
      })
  }

  private addNotes(): void {
    const { notes } = this.model
    for (const { target, span, label } of this.parsed.notes) {
      const known = this.registry.get(target)
      if (!known) throw semanticError(this.text, `Note target '${target}' is unresolved`, span)
      if (known.kind !== 'actor' && known.kind !== 'usecase') {
        const message = `Note target '${target}' must be an actor or use case, not ${known.kind}`
        throw conflictError(this.text, message, span, known.span)
      }
      // The size grows with each note, so the ids run note-0, note-1 and so on, and several notes
      // can have the same target.
      const id = `note-${notes.size}`
      notes.set(id, { id, target, label: label.text, labelType: label.type })
    }
  }

  private assignStyles(): void {
    const { classDefs, classes, styles } = this.parsed
    for (const { ids, styles: declared } of classDefs)
      for (const id of ids) this.model.classDefs.set(id, { id, styles: declared })
    for (const { targets, classes: names } of classes) {
      const added = [...new Set(names)]
      for (const { id, span } of targets) {
        const styled = this.styled(id, span)
        // Thousands may get the same, and then share it.
        styled.classes = styled.classes.length === 0 ? added : unionOf(styled.classes, added)
      }
    }
    for (const { target, span, styles: declared } of styles) {
      const styled = this.styled(target, span)
      for (const style of declared) styled.styles.push(style)
    }
  }

  /**
   * Returns the object that the model itself holds, so what assignStyles writes to it lands in the
   * model directly.
   */
  private styled(id: string, span: Span): { classes: readonly string[]; styles: string[] } {
    const { actors, useCases, systemBoundaries, jsonNodes } = this.model
    const kind = this.registry.get(id)?.kind
    const found =
      kind && kind !== 'edge'
        ? { actor: actors, usecase: useCases, boundary: systemBoundaries, json: jsonNodes }[kind].get(id)
        : this.relationships.get(id)
    if (!found) throw semanticError(this.text, `Class/style target '${id}' is unresolved or anonymous`, span)
    return found
  }
}
