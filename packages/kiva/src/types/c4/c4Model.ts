// The model of a C4 diagram. The parser calls one method for each statement, in the order of the text.
import {
  applyNamedAttribute,
  parseLeadingInteger,
  setC4Attribute,
  setC4Label,
  setIfPresent,
} from './attributes.ts'
import type { C4Attribute, C4Boundary, C4Rel, C4Shape } from './c4ModelTypes.ts'

type PositionalAttributes = readonly C4Attribute[]

export class C4Model {
  readonly type = 'c4'
  /** Maximum number of elements in a row, and maximum number of boundaries in a row. */
  shapeInRow = 4
  boundaryInRow = 2
  readonly shapes: C4Shape[] = []
  /** The first one is the root. Statements can't refer to it. */
  readonly boundaries: C4Boundary[] = [{ alias: 'global', label: 'global', type: 'global' }]
  readonly rels: C4Rel[] = []
  readonly shapeIndex = new Map<string, C4Shape>()
  readonly boundaryIndex = new Map<string, C4Boundary>()
  /** Relations by the aliases of both ends. */
  readonly relIndex = new Map<string, Map<string, C4Rel[]>>()
  /** The boundary to which the next element is added. */
  current = this.boundaries[0]!
  /** The boundaries around `current`, outer ones first. */
  readonly stack: C4Boundary[] = []
  /** Keyword at the start of the diagram, such as "C4Context". */
  c4Type?: string
  title?: string
  accDescr?: string

  setC4Type(diagramType: string): void {
    this.c4Type = diagramType
  }

  setTitle(title: string): void {
    this.title = title
  }

  setAccDescription(accessibilityDescription: string): void {
    this.accDescr = accessibilityDescription.replace(/\n\s+/g, '\n')
  }

  addPersonOrSystem(kind: string, attributes: PositionalAttributes): void {
    const [alias, label, descr, ...spriteTagsAndLink] = attributes
    const shape = this.findOrCreateShape(kind, alias, label)
    setC4Attribute(shape, 'descr', descr)
    this.finishShape(shape, spriteTagsAndLink)
  }

  addContainer(kind: string, attributes: PositionalAttributes): void {
    const [alias, label, techn, descr, ...spriteTagsAndLink] = attributes
    const shape = this.findOrCreateShape(kind, alias, label)
    setC4Attribute(shape, 'techn', techn)
    setC4Attribute(shape, 'descr', descr)
    this.finishShape(shape, spriteTagsAndLink)
  }

  addComponent(kind: string, attributes: PositionalAttributes): void {
    this.addContainer(kind, attributes)
  }

  addPersonOrSystemBoundary(attributes: PositionalAttributes, defaultType = 'system'): void {
    const boundary = this.boundary(attributes, defaultType)
    setIfPresent(boundary, 'tags', attributes[3])
    setIfPresent(boundary, 'link', attributes[4])
    this.open(boundary)
  }

  addContainerBoundary(attributes: PositionalAttributes): void {
    this.addPersonOrSystemBoundary(attributes, 'container')
  }

  addDeploymentNode(nodeType: string, attributes: PositionalAttributes): void {
    const node = this.boundary(attributes, 'node')
    const [, , , descr, ...spriteTagsAndLink] = attributes
    setC4Attribute(node, 'descr', descr)
    setSpriteTagsAndLink(node, spriteTagsAndLink)
    node.nodeType = nodeType
    this.open(node)
  }

  popBoundaryParseStack(): void {
    this.current = this.stack.pop() ?? this.boundaries[0]!
  }

  /**
   * Adds a relation, or updates an existing one with the same ends and label. Relations with different technologies, or
   * with arrows in opposite directions, stay separate. In a dynamic diagram, each relation is a step of its own.
   */
  addRel(relationType: string, attributes: PositionalAttributes): void {
    const [from, to, label, techn, descr, sprite, tags, link] = attributes
    if (from === undefined || to === undefined || label === undefined) return
    const rel = this.findOrCreateRelation(relationType, from, to, label, techn)
    rel.type = relationType
    setC4Label(rel, label)
    setC4Attribute(rel, 'techn', techn)
    setC4Attribute(rel, 'descr', descr)
    setIfPresent(rel, 'sprite', sprite)
    setIfPresent(rel, 'tags', tags)
    setIfPresent(rel, 'link', link)
  }

  updateElStyle([elementAlias, ...styleValues]: PositionalAttributes): void {
    const item = typeof elementAlias === 'string' ? this.getC4Shape(elementAlias) : undefined
    if (!item) return
    const fields = [
      ...(['bgColor', 'fontColor', 'borderColor', 'shadowing', 'shape'] as const),
      ...(['sprite', 'techn', 'legendText', 'legendSprite'] as const),
    ]
    fields.forEach((field, index) => {
      setIfPresent(item, field, styleValues[index])
    })
  }

  updateRelStyle([fromAlias, toAlias, textColor, lineColor, offsetX, offsetY]: PositionalAttributes): void {
    if (typeof fromAlias !== 'string' || typeof toAlias !== 'string') return
    for (const rel of this.relIndex.get(fromAlias)?.get(toAlias) ?? []) {
      setIfPresent(rel, 'textColor', textColor)
      setIfPresent(rel, 'lineColor', lineColor)
      setOffset(rel, 'offsetX', offsetX)
      setOffset(rel, 'offsetY', offsetY)
    }
  }

  /**
   * The first attribute is the number of elements in a row, the second the number of boundaries. Keys, as in
   * `$key="value"`, are ignored.
   */
  updateLayoutConfig([shapesPerRow, boundariesPerRow]: PositionalAttributes): void {
    const toInteger = (attribute: C4Attribute = '') =>
      parseLeadingInteger(typeof attribute === 'string' ? attribute : attribute.value)
    if (toInteger(shapesPerRow) >= 1) this.shapeInRow = toInteger(shapesPerRow)
    if (toInteger(boundariesPerRow) >= 1) this.boundaryInRow = toInteger(boundariesPerRow)
  }

  /** Returns the element or boundary with this alias. If both exist, returns the element. */
  getC4Shape(alias: string): C4Shape | C4Boundary | undefined {
    return this.shapeIndex.get(alias) ?? this.boundaryIndex.get(alias)
  }

  private findOrCreateShape(
    kind: string,
    alias: C4Attribute | undefined,
    label: C4Attribute | undefined,
  ): C4Shape {
    const make = (): C4Shape => ({ alias: '', label: '', kind, parent: this.current })
    const shape = element(this.shapes, this.shapeIndex, make, alias, label)
    shape.kind = kind
    return shape
  }

  private finishShape(shape: C4Shape, spriteTagsAndLink: PositionalAttributes): void {
    setSpriteTagsAndLink(shape, spriteTagsAndLink)
    shape.parent = this.current
  }

  /** Finds or creates a boundary, and sets its label and type. */
  private boundary([existingOrNewAlias, label, type]: PositionalAttributes, defaultType: string): C4Boundary {
    const make = (): C4Boundary => ({ alias: '', label: '' })
    const boundary = element(this.boundaries, this.boundaryIndex, make, existingOrNewAlias, label)
    setIfPresent(boundary, 'type', type ?? defaultType)
    return boundary
  }

  /**
   * Opens a boundary inside the current one. A boundary that was opened before moves there, unless it would then
   * contain itself and disappear.
   */
  private open(boundaryToMakeCurrent: C4Boundary): void {
    if (!boundaryToMakeCurrent.parent || !isInside(this.current, boundaryToMakeCurrent))
      boundaryToMakeCurrent.parent = this.current
    this.stack.push(this.current)
    this.current = boundaryToMakeCurrent
  }

  private findOrCreateRelation(
    type: string,
    from: C4Attribute,
    to: C4Attribute,
    label: C4Attribute,
    techn: C4Attribute | undefined,
  ): C4Rel {
    const hasAliases = typeof from === 'string' && typeof to === 'string'
    const existing = hasAliases ? this.relIndex.get(from)?.get(to) : undefined
    const isSame = (rel: C4Rel) =>
      rel.label === label &&
      !haveOppositeArrows(rel.type, type) &&
      !haveDifferentTechnologies(rel.techn, techn)
    const matching = this.c4Type === 'C4Dynamic' ? undefined : existing?.find(isSame)
    if (matching) return matching
    const rel: C4Rel = { type, from: '', to: '', label: '' }
    if (typeof from === 'string') rel.from = from
    else rel.fromAttr = from
    if (typeof to === 'string') rel.to = to
    else rel.toAttr = to
    this.rels.push(rel)
    if (existing) existing.push(rel)
    else if (hasAliases) {
      const ends = this.relIndex.get(from) ?? new Map<string, C4Rel[]>()
      this.relIndex.set(from, ends.set(to, [rel]))
    }
    return rel
  }
}

/** A relation with arrows at both ends replaces any other. */
const haveOppositeArrows = (a: string, b: string) =>
  a !== 'birel' && b !== 'birel' && (a === 'rel_b') !== (b === 'rel_b')

/** A statement without a technology updates a relation that has one, and the other way around. */
function haveDifferentTechnologies(existing: string | undefined, techn: C4Attribute | undefined): boolean {
  const text = typeof techn === 'object' && techn.key === 'techn' ? techn.value : techn
  return typeof text === 'string' && !!text && !!existing && text !== existing
}

function setOffset(rel: C4Rel, field: 'offsetX' | 'offsetY', offset: C4Attribute | undefined): void {
  if (typeof offset === 'string') rel[field] = parseLeadingInteger(offset)
  else if (offset) applyNamedAttribute(rel, offset)
}

/** Returns the record with this alias, and sets its label. Creates the record if necessary. */
function element<Item extends C4Shape | C4Boundary>(
  list: Item[],
  index: Map<string, Item>,
  create: () => Item,
  alias: C4Attribute | undefined,
  label: C4Attribute | undefined,
): Item {
  let item = typeof alias === 'string' ? index.get(alias) : undefined
  if (!item) {
    item = create()
    list.push(item)
    if (typeof alias === 'string') {
      item.alias = alias
      index.set(alias, item)
    } else if (alias) {
      item.aliasAttr = alias
      applyNamedAttribute(item, alias)
    }
  }
  setC4Label(item, label)
  return item
}

function setSpriteTagsAndLink(item: C4Shape | C4Boundary, [sprite, tags, link]: PositionalAttributes): void {
  setIfPresent(item, 'sprite', sprite)
  setIfPresent(item, 'tags', tags)
  setIfPresent(item, 'link', link)
}

function isInside(inner: C4Boundary, outer: C4Boundary): boolean {
  for (let ancestor: C4Boundary | undefined = inner; ancestor; ancestor = ancestor.parent)
    if (ancestor === outer) return true
  return false
}
