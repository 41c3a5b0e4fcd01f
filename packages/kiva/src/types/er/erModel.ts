// The model of an entity relationship diagram. All maps keep the order of the text.
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { compactLongDeclarationList } from '../../svg/shapeAndTextStyles.ts'
import type { Cardinality, ErRelationshipType } from './lexEr.ts'

export interface ErAttribute {
  type: string
  name: string
  keys: string[]
  comment: string
}

interface ErEntity {
  id: string
  label: string
  /** Text that is shown instead of the label. Empty if the entity has no alias. */
  alias: string
  attributes: ErAttribute[]
  /** Names separated by single spaces. The first is always "default". */
  cssClasses: string
  /** CSS declarations. */
  cssStyles: readonly string[]
}

interface ErRelationship {
  /** Ids of entities or groups. */
  entityA: string
  entityB: string
  /** Label of the relationship. */
  roleA: string
  /** `cardB` is the cardinality at `entityA`, and `cardA` is the cardinality at `entityB`. */
  relSpec: { cardA: Cardinality; relType: ErRelationshipType; cardB: Cardinality }
}

interface ErStyleClass {
  id: string
  styles: string[]
  /** Copies of the declarations that set the color of text. */
  textStyles: string[]
}

interface ErSubgraph {
  id: string
  /** Labels of entities, and ids of inner groups. */
  nodes: string[]
  title: string
  classes: string[]
  cssStyles: readonly string[]
  dir?: string
  labelType: 'markdown'
}

/** The name of a member, or the direction of the group. */
export type ErSubgraphItem = string | { dir: string }

export class ErModel extends BaseDiagramModel {
  private readonly internString = createStringPool()
  readonly type = 'er'
  direction = 'TB'
  /** The keys are labels, not ids. */
  readonly entities = new Map<string, ErEntity>()
  readonly relationships: ErRelationship[] = []
  readonly classes = new Map<string, ErStyleClass>()
  /** Inner groups come before the groups that contain them. */
  readonly subgraphs: ErSubgraph[] = []
  readonly subgraphLookup = new Map<string, ErSubgraph>()
  /** Names that already belong to a group. */
  readonly claimed = new Set<string>()

  addEntity(label: string, alias = ''): ErEntity {
    const existing = this.entities.get(label)
    if (existing) {
      existing.alias ||= alias
      return existing
    }
    const id = `entity-${label}-${this.entities.size}`
    const entity = { id, label, alias, attributes: [], cssClasses: 'default', cssStyles: [] }
    this.entities.set(label, entity)
    return entity
  }

  addAttributes(
    label: string,
    attributes: readonly (Pick<ErAttribute, 'type' | 'name'> & Partial<ErAttribute>)[],
  ): void {
    const entity = this.addEntity(label)
    for (const { type, name, keys = [], comment = '' } of attributes)
      entity.attributes.push({ type, name, keys, comment })
  }

  addRelationship(labelA: string, roleA: string, labelB: string, relSpec: ErRelationship['relSpec']): void {
    const endOf = (label: string) => (this.subgraphLookup.has(label) ? label : this.addEntity(label).id)
    this.relationships.push({ entityA: endOf(labelA), roleA, entityB: endOf(labelB), relSpec })
  }

  setDirection(direction: string): void {
    this.direction = direction
  }

  addCssStyles(elementNames: readonly string[], styles: readonly string[] | undefined): void {
    if (!styles) return
    const declarations = compactLongDeclarationList(styles)
    for (const elementName of elementNames)
      for (const styled of [this.entities.get(elementName), this.subgraphLookup.get(elementName)])
        if (styled) styled.cssStyles = compactLongDeclarationList([...styled.cssStyles, ...declarations])
  }

  addClass(cssClassNames: readonly string[], cssDeclarations: readonly string[]): void {
    for (const name of cssClassNames) {
      const styleClass = this.classes.get(name) ?? { id: name, styles: [], textStyles: [] }
      this.classes.set(name, styleClass)
      for (const style of cssDeclarations) {
        styleClass.styles.push(style)
        if (style.includes('color')) styleClass.textStyles.push(style.replace('fill', 'bgFill'))
      }
    }
  }

  /** Removes duplicates first, because a statement may repeat the same name thousands of times. */
  setClass(elementNames: readonly string[], addedCssClasses: readonly string[]): void {
    const classes = [...new Set(addedCssClasses)]
    const suffix = classes.map(name => ` ${name}`).join('')
    for (const elementName of new Set(elementNames)) {
      const entity = this.entities.get(elementName)
      if (entity) entity.cssClasses = this.internString(entity.cssClasses + suffix)
      const group = this.subgraphLookup.get(elementName)
      if (group) group.classes = [...group.classes, ...classes]
    }
  }

  /** Adds a group. Names that already belong to another group stay in that group. */
  addSubGraph(untrimmedId: string, members: readonly ErSubgraphItem[], title: string): string {
    const id = untrimmedId.trim()
    const seen = new Set<string>()
    const nodes: string[] = []
    let dir: string | undefined
    for (const member of members) {
      if (typeof member !== 'string') {
        dir = member.dir
        continue
      }
      const name = member.trim()
      if (!name || seen.has(name)) continue
      seen.add(name)
      if (!this.claimed.has(member)) nodes.push(member)
    }
    for (const node of nodes) this.claimed.add(node)
    const group: ErSubgraph = {
      id,
      nodes,
      title: title.trim(),
      classes: [],
      cssStyles: [],
      ...(dir !== undefined && { dir }),
      labelType: 'markdown',
    }
    this.subgraphs.push(group)
    this.subgraphLookup.set(id, group)
    return id
  }
}
