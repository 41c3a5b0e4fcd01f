// Builds the model of a use case diagram from its parsed statements. Resolves ids, and rejects contradictions.

import {
  applyMetadata,
  assertValidActorOrUseCase,
  createElementFromDeclaration,
  type MergedActorOrUseCase,
  mergeClassNames,
  mergeElementDeclaration,
  toActor,
  toUseCase,
} from './mergeElementDeclarations.ts'
import type { TextSpan } from './usecaseErrorPositions.ts'
import { UsecaseModel, type UsecaseRelationship } from './usecaseModel.ts'
import {
  conflictError,
  formatLabelForError,
  metadataTargets,
  type UsecaseDeclaration,
  type UsecaseElementKind,
  usecaseSemanticError,
} from './usecaseSemanticErrors.ts'
import type {
  MetadataDeclaration,
  MetadataProperty,
  ParsedUsecase,
  UsecaseBoundaryDecl,
  UsecaseElementDecl,
  UsecaseEndpoint,
  UsecaseRelationshipDecl,
  UsecaseStatement,
} from './usecaseSyntaxTree.ts'

/**
 * Delegates everything about ids to the builder and adds the diagram-wide fields afterwards.
 * Object.assign returns its first argument, so the result is the builder's own UsecaseModel
 * instance and not a copy.
 */
export function buildUsecaseModel(
  source: string,
  parsed: ParsedUsecase,
  headerSpan: TextSpan,
  statements: UsecaseStatement[],
  title: string | undefined,
): UsecaseModel {
  const model = new UsecaseModelBuilder(source, parsed).build()
  const { direction, accTitle, accDescription } = parsed
  // An absent direction or an empty title must not overwrite the defaults of the model, hence the
  // conditions.
  if (direction) model.direction = direction
  if (title) model.title = title
  // Removes the indentation of continuation lines: "first\n    second" becomes "first\nsecond".
  // Blank lines disappear as well, because the pattern consumes consecutive line breaks. A line
  // break directly followed by text stays as it is.
  const accDescr = accDescription.replace(/\n\s+/g, '\n')
  return Object.assign(model, { accTitle, accDescription, accDescr, source, headerSpan, statements })
}

/**
 * What is known about a boundary during the build. Repeated declarations add classes, metadata can
 * change the type, and addBoundaryMembers fills the members and copies all three to the model.
 */
interface BoundaryEntry extends UsecaseBoundaryDecl {
  type: 'rect' | 'package'
  members: Set<string>
}

class UsecaseModelBuilder {
  private readonly model = new UsecaseModel()
  private readonly text: string
  private readonly parsed: ParsedUsecase
  /**
   * Maps an id of any kind to its first declaration. Later steps ask it for the kind of a target
   * and for the span that a conflict error should refer to. Use cases implied by relationships are
   * entered too.
   */
  private readonly declarations = new Map<string, UsecaseDeclaration>()
  /**
   * Accumulates everything said about an actor or use case. The model gets converted versions from
   * updateElementInModel, so this map must be complete before the last conversion.
   */
  private readonly elements = new Map<string, MergedActorOrUseCase>()
  private readonly boundaries = new Map<string, BoundaryEntry>()
  /**
   * Finds relationships by id for metadata and styles. The model keeps them in a list, and both
   * refer to the same objects.
   */
  private readonly relationships = new Map<string, UsecaseRelationship>()
  /**
   * Start offset of the earliest appearance of each id, as a relationship endpoint or as a
   * declaration, whichever comes first in the text.
   */
  private readonly firstMentionOffsets = new Map<string, number>()

  constructor(text: string, parsed: ParsedUsecase) {
    this.text = text
    this.parsed = parsed
  }

  /**
   * Each step relies on the ones before it. All mentions must be known before anything is sorted,
   * all declarations before an endpoint can count as undeclared, and all metadata before elements
   * are validated. Members, notes and styles come after that because they look up finished
   * entries.
   */
  build(): UsecaseModel {
    const { parsed } = this
    for (const { source, target } of parsed.relationships) {
      this.recordMention(source)
      this.recordMention(target)
    }
    this.declareAll()
    this.addBoundariesAndTables()
    for (const relationship of parsed.relationships) this.addRelationship(relationship)
    // Taken after the relationships, because resolving their endpoints can add elements. The list
    // holds the entries themselves, so metadata applied later is visible through it.
    const entries = [...this.elements.values()]
    // This pass only determines the order of the elements in the model. The second one below adds their metadata.
    for (const entry of this.sortByFirstMention(entries)) this.updateElementInModel(entry)
    for (const metadata of parsed.metadata) this.applyMetadataStatement(metadata)
    // Setting an existing key of a Map doesn't move it, so this loop can run in the order of
    // declaration without disturbing the sorted order.
    for (const entry of entries) {
      assertValidActorOrUseCase(this.text, entry)
      this.updateElementInModel(entry)
    }
    this.addBoundaryMembers()
    this.addNotes()
    this.assignStyles()
    return this.model
  }

  private recordMention({ id, span }: { id: string; span: TextSpan }): void {
    const first = this.firstMentionOffsets.get(id)
    // The comparison is needed because endpoints are recorded before declarations. If an arrow
    // mentions A at 50 and A is declared at 10, the second call lowers the offset to 10.
    if (first === undefined || span[0] < first) this.firstMentionOffsets.set(id, span[0])
  }

  /**
   * Copies the items before sorting, so the parsed lists keep their order. Every item must have
   * been passed to recordMention, otherwise its offset would be undefined and the comparison NaN.
   */
  private sortByFirstMention<T extends { id: string }>(items: Iterable<T>): T[] {
    const offsetOf = ({ id }: T) => this.firstMentionOffsets.get(id)!
    return [...items].sort((a, b) => offsetOf(a) - offsetOf(b))
  }

  // ---- Declarations, in the order of the text

  private declareAll(): void {
    const { elements, boundaries, jsons, relationships } = this.parsed
    const tasks: [place: number, declare: () => void][] = []
    const addTask = (declared: { id: string; span: TextSpan }, declare: () => void) => {
      this.recordMention(declared)
      tasks.push([declared.span[0], declare])
    }
    for (const element of elements) addTask(element, () => this.declareElement(element))
    for (const boundary of boundaries) addTask(boundary, () => this.declareBoundary(boundary))
    for (const json of jsons)
      addTask(json, () => this.declareOnce(json.id, { kind: 'json', span: json.span }))
    // Only relationships with a written id take part. They bypass addTask because the model keeps
    // relationships in parsed order and never sorts them by first mention.
    for (const { id, idSpan } of relationships)
      if (id !== undefined && idSpan)
        tasks.push([idSpan[0], () => this.declareOnce(id, { kind: 'edge', span: idSpan })])
    tasks.sort(([a], [b]) => a - b)
    for (const [, declare] of tasks) declare()
  }

  /**
   * Used for JSON tables and edges, whose ids allow a single declaration. Any earlier entry is a
   * conflict, including one of the same kind.
   */
  private declareOnce(id: string, declared: UsecaseDeclaration): void {
    const existing = this.declarations.get(id)
    if (existing) {
      const message = `ID '${id}' is declared more than once (${existing.kind} and ${declared.kind})`
      throw conflictError(this.text, message, declared.span, existing.span, '', formatLabelForError(existing))
    }
    this.declarations.set(id, declared)
  }

  /**
   * Records a declaration of an element that can be declared several times, and returns true for the first one. Throws
   * an error if the declarations have different kinds, or if one of the ids is generated.
   */
  private register(kind: UsecaseElementKind, { id, span, generated, label }: UsecaseBoundaryDecl): boolean {
    const declared = { kind, span, generated, label }
    const existing = this.declarations.get(id)
    if (!existing) this.declarations.set(id, declared)
    else if (existing.kind !== kind || existing.generated || generated) {
      const message =
        existing.kind === kind
          ? `Generated ID '${id}' collides with another declaration`
          : `ID '${id}' is declared as both ${existing.kind} and ${kind}`
      throw conflictError(
        this.text,
        message,
        span,
        existing.span,
        formatLabelForError(declared),
        formatLabelForError(existing),
      )
    }
    return !existing
  }

  private declareElement(declared: UsecaseElementDecl): void {
    this.register(declared.kind, declared)
    let entry = this.elements.get(declared.id)
    if (entry) mergeElementDeclaration(this.text, entry, declared)
    else {
      entry = createElementFromDeclaration(declared)
      this.elements.set(declared.id, entry)
    }
    // Runs for the first declaration and for every repeated one, so each can contribute metadata
    // to the same entry.
    applyMetadata(this.text, entry, declared.metadata)
  }

  private declareBoundary(declared: UsecaseBoundaryDecl): void {
    const { id, label, span, classes } = declared
    this.register('boundary', declared)
    const entry = this.boundaries.get(id)
    if (!entry) {
      this.boundaries.set(id, { ...declared, classes: [...classes], type: 'rect', members: new Set() })
      return
    }
    // A repeated boundary must have the same title, in both text and label type. Its classes may
    // differ and are merged into the first entry.
    if (label.text !== entry.label.text || label.type !== entry.label.type)
      throw conflictError(this.text, `Boundary '${id}' has conflicting titles`, span, entry.span)
    entry.classes = mergeClassNames(entry.classes, classes)
  }

  /**
   * Only reserves the places of the boundaries in the model. The type is still the initial `rect`
   * here, since metadata statements run later, and addBoundaryMembers writes the final one.
   */
  private addBoundariesAndTables(): void {
    const { systemBoundaries, jsonNodes } = this.model
    for (const { id, label, type } of this.sortByFirstMention(this.boundaries.values())) {
      const { text, type: labelType } = label
      systemBoundaries.set(id, { id, label: text, labelType, type, members: [], classes: [], styles: [] })
    }
    for (const { id, value, propertyOrder, classes } of this.sortByFirstMention(this.parsed.jsons))
      jsonNodes.set(id, { id, value, propertyOrder, classes: [...classes], styles: [] })
  }

  private updateElementInModel(entry: MergedActorOrUseCase): void {
    const { actors, useCases } = this.model
    if (entry.kind === 'actor') actors.set(entry.id, toActor(entry))
    else useCases.set(entry.id, toUseCase(entry))
  }

  // ---- Relationships

  /** An endpoint that isn't declared anywhere becomes a use case. */
  private resolveEndpointKind({
    id,
    label,
    span,
    generated,
    declares,
    classed,
  }: UsecaseEndpoint): UsecaseElementKind {
    // Checked before the lookup, so `:::` on an endpoint that doesn't declare its node fails even
    // if the id is declared elsewhere.
    if (classed && !declares)
      throw usecaseSemanticError(
        this.text,
        `Relationship endpoint '${id}' uses ::: without declaring the node`,
        span,
      )
    const existing = this.declarations.get(id)
    if (existing) return existing.kind
    const kind = 'usecase'
    // The new use case gets both an element and a declaration. Without the declaration, notes and
    // metadata couldn't find it, and a second arrow to the same id would create it again.
    this.elements.set(id, { id, kind, label, span, generated, classes: [], shape: 'ellipse' })
    this.declarations.set(id, { kind, span, generated, label })
    return kind
  }

  /**
   * Advances only when a relationship has no id, so written ids leave no gaps in the numbering of
   * the others.
   */
  private generatedEdgeCount = 0

  /**
   * Resolves both endpoints, checks that their kinds suit the relationship type, and only then
   * adds it. The kinds are final at this point because all declarations have run.
   */
  private addRelationship(declared: UsecaseRelationshipDecl): void {
    const { source, target, type, arrowType, minlen, label, span } = declared
    const kinds = [this.resolveEndpointKind(source), this.resolveEndpointKind(target)] as const
    ;[source, target].forEach((end, index) => {
      const kind = kinds[index]!
      if (kind !== 'boundary' && kind !== 'edge') return
      const message = `Relationship ${index === 0 ? 'source' : 'target'} '${end.id}' cannot be ${kind}`
      throw conflictError(this.text, message, end.span, this.declarations.get(end.id)!.span)
    })
    const fail = (message: string) => {
      throw usecaseSemanticError(this.text, message, span)
    }
    const isDependency = type === 'include' || type === 'extend'
    // Undeclared endpoints have already become use cases, so an include between two undeclared ids
    // passes, while one that touches an actor or a table fails.
    if (isDependency && kinds.some(kind => kind !== 'usecase'))
      fail(`${type} relationship requires use-case endpoints`)
    if (type === 'generalization' && (kinds[0] === 'json' || kinds[0] !== kinds[1]))
      fail('Generalization requires actor-to-actor or use-case-to-use-case endpoints')
    // The limit concerns only associations with a table at one end at least: arrowType 2 passes
    // and 3 fails. Between actors and use cases, this check accepts every arrowType.
    if (type === 'association' && kinds.includes('json') && arrowType > 2)
      fail(
        `JSON relationship '${source.id}' to '${target.id}' permits only point, reversed-point, or markerless solid association`,
      )
    const { relationships } = this.model
    // The spread at the end adds label and labelType only if there is a label. Without one, the
    // keys are absent instead of undefined.
    const relationship: UsecaseRelationship = {
      id: declared.id ?? `edge-${this.generatedEdgeCount++}`,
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

  // ---- Metadata of system boundaries, and metadata in separate statements

  private applyMetadataStatement({ target, span, properties, statement }: MetadataDeclaration): void {
    const kind = this.declarations.get(target)?.kind
    if (!kind) {
      const implied = metadataTargets(properties)
      const hint = implied ? ` (metadata implies ${implied})` : ''
      throw usecaseSemanticError(this.text, `Metadata target '${target}' is unresolved${hint}`, span)
    }
    const element = this.elements.get(target)
    if (element) {
      applyMetadata(this.text, element, properties, true)
      return
    }
    // The statement itself is changed, not a copy, so whoever holds this object afterwards sees it
    // as edge metadata. The target's own span becomes the idSpan of the edge mention.
    if (kind === 'edge') {
      const { metadata } = statement
      const mention = { id: target, span: statement.span, idSpan: span, ...(metadata && { metadata }) }
      Object.assign(statement, { kind: 'edgeMetadata', edges: [mention] })
      delete statement.nodes
    }
    for (const property of properties)
      if (!this.applyMetadataProperty(target, kind, property)) {
        const message = `Metadata property '${property.key}' is invalid for ${kind} '${target}'`
        throw usecaseSemanticError(this.text, message, property.keySpan)
      }
  }

  private applyMetadataProperty(
    target: string,
    kind: UsecaseElementKind,
    { key, value }: MetadataProperty,
  ): boolean {
    // At most one of the two is set, because a target has one kind. For a JSON table neither is,
    // so every property ends in `return false`.
    const boundary = kind === 'boundary' && this.boundaries.get(target)
    const edge = kind === 'edge' && this.relationships.get(target)
    if (boundary && key === 'type' && (value === 'rect' || value === 'package')) boundary.type = value
    else if (edge && key === 'animate' && typeof value === 'boolean') edge.animate = value
    else if (edge && key === 'animation' && (value === 'fast' || value === 'slow')) edge.animation = value
    else return false
    // An edge with an animation speed is always animated, even if its metadata contains `animate: false`.
    if (edge && edge.animation !== undefined) edge.animate = true
    return true
  }

  // ---- Members, notes and styles, which refer to declared elements

  private addBoundaryMembers(): void {
    const declared = [...this.parsed.elements].sort((a, b) => a.span[0] - b.span[0])
    // The assertion requires that each parent id belongs to a declared boundary. Adding to a Set
    // keeps the first position, so an element repeated in the same boundary stays where it first
    // appeared.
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
      const declaration = this.declarations.get(target)
      if (!declaration) throw usecaseSemanticError(this.text, `Note target '${target}' is unresolved`, span)
      // An id that exists but has the wrong kind gives a conflict error, which can also show where
      // the target was declared. An unknown id has no such place.
      if (declaration.kind !== 'actor' && declaration.kind !== 'usecase') {
        const message = `Note target '${target}' must be an actor or use case, not ${declaration.kind}`
        throw conflictError(this.text, message, span, declaration.span)
      }
      const id = `note-${notes.size}`
      notes.set(id, { id, target, label: label.text, labelType: label.type })
    }
  }

  private assignStyles(): void {
    const { classDefs, classes, styles } = this.parsed
    for (const { ids, styles: declared } of classDefs)
      for (const id of ids) this.model.classDefs.set(id, { id, styles: declared })
    for (const { targets, classes: names } of classes) {
      // Removes repeated names within one statement once for all its targets. Names a target
      // already has are handled by mergeClassNames.
      const added = [...new Set(names)]
      for (const { id, span } of targets) {
        const styleTarget = this.findStyleTarget(id, span)
        // Elements without other classes share the list `added`. One statement can name thousands of elements, and a
        // copy for each would take too much memory.
        styleTarget.classes =
          styleTarget.classes.length === 0 ? added : mergeClassNames(styleTarget.classes, added)
      }
    }
    for (const { target, span, styles: declared } of styles) {
      const styleTarget = this.findStyleTarget(target, span)
      // Styles of several statements for one target add up in parsed order, and repeated ones are
      // kept, unlike class names.
      for (const style of declared) styleTarget.styles.push(style)
    }
  }

  private findStyleTarget(id: string, span: TextSpan): { classes: readonly string[]; styles: string[] } {
    const { actors, useCases, systemBoundaries, jsonNodes } = this.model
    const kind = this.declarations.get(id)?.kind
    // The declared kind selects the one collection to search. Edges have no collection by id in
    // the model, so they come from the builder's own map.
    const target =
      kind && kind !== 'edge'
        ? { actor: actors, usecase: useCases, boundary: systemBoundaries, json: jsonNodes }[kind].get(id)
        : this.relationships.get(id)
    if (!target)
      throw usecaseSemanticError(this.text, `Class/style target '${id}' is unresolved or anonymous`, span)
    return target
  }
}
