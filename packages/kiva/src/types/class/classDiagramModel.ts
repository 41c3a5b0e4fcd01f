// The model of a class diagram. All maps keep the order of the text, which is also the order in the drawing.
import { KivaError } from '../../contract/diagramError.ts'
import { sanitizeUrl } from '../../drawing/allowedUrls.ts'
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { compactLongDeclarationList } from '../../svg/shapeAndTextStyles.ts'
import { ClassMember } from './member.ts'

export const CLASS_RELATION_LINE_TYPES = { LINE: 0, DOTTED_LINE: 1 } as const
export const CLASS_RELATION_TYPES = {
  AGGREGATION: 0,
  EXTENSION: 1,
  COMPOSITION: 2,
  DEPENDENCY: 3,
  LOLLIPOP: 4,
} as const

/** The symbol at one end of a relation. */
export type RelationEndSymbol = (typeof CLASS_RELATION_TYPES)[keyof typeof CLASS_RELATION_TYPES] | 'none'

export interface UmlClass {
  /** Name without the generic type. */
  id: string
  /** The generic type, such as "int" for "List~int~". Empty if the class has none. */
  type: string
  label: string
  /** Names separated by single spaces. The first is always "default". */
  cssClasses: string
  methods: ClassMember[]
  /** Only the attributes. */
  members: ClassMember[]
  annotations: string[]
  /** CSS declarations. Classes that were styled together share one list, so it must not be modified. */
  styles: readonly string[]
  /** Id of the namespace that contains the class. */
  parent?: string
  tooltip?: string
  link?: string
  linkTarget?: string
}

interface RelationRecord {
  /** Id of a class, or of an interface if this end is a lollipop. */
  id1: string
  id2: string
  relation: { type1: RelationEndSymbol; type2: RelationEndSymbol; lineType: 0 | 1 }
  /** Cardinalities, or "none". */
  relationTitle1: string
  relationTitle2: string
  title?: string
}

interface NoteRecord {
  id: string
  /** Name of the class that the note belongs to, including its generic type. */
  class?: string
  text: string
  index: number
  parent?: string
}

export interface UmlNamespace {
  /** The full path, such as "Outer.Inner". */
  id: string
  label: string
  classes: Map<string, UmlClass>
  notes: Map<string, NoteRecord>
  children: Map<string, UmlNamespace>
  parent?: string
  /** Whether the namespace has a statement of its own. False if it is only part of a longer path. */
  explicit: boolean
}

/** An interface at the lollipop end of a relation. It is drawn as a label without a box. */
interface InterfaceRecord {
  id: string
  label: string
  /** Name of the class at the other end, including its generic type. */
  classId: string
}

/** Splits "List~int~" into the name "List" and the type "int". */
export function splitClassName(nameWithGenericType: string): { name: string; type: string } {
  const start = nameWithGenericType.indexOf('~')
  if (start <= 0) return { name: nameWithGenericType, type: '' }
  const end = nameWithGenericType.indexOf('~', start + 1)
  return {
    name: nameWithGenericType.slice(0, start),
    type: nameWithGenericType.slice(start + 1, end < 0 ? undefined : end),
  }
}

/**
 * Maximum total length of all namespace ids. A path such as "A.B.C" also creates the ids "A" and "A.B", so a long path
 * could use up the memory.
 */
const MAX_TOTAL_ID_LENGTH = 4_000_000

export class ClassDiagramModel extends BaseDiagramModel {
  readonly type = 'class'
  direction = 'TB'
  readonly classes = new Map<string, UmlClass>()
  readonly relations: RelationRecord[] = []
  readonly notes = new Map<string, NoteRecord>()
  readonly namespaces = new Map<string, UmlNamespace>()
  readonly interfaces: InterfaceRecord[] = []
  readonly styleClasses = new Map<string, { id: string; styles: string[] }>()
  /** `lineType` and `relationType` explain the numbers in `relations` to callers that read the parsed model. */
  readonly lineType = CLASS_RELATION_LINE_TYPES
  readonly relationType = CLASS_RELATION_TYPES

  /**
   * The following fields are only used while the text is parsed. `withCssClass` contains the classes that have a
   * certain CSS class, `namespaceStack` the namespaces that are open.
   */
  private readonly internString = createStringPool()
  private readonly withCssClass = new Map<string, Set<UmlClass>>()
  private readonly namespaceStack: string[] = []
  private totalIdLength = 0

  // ---- Classes. Names are passed with their generic type, as in "List~int~".

  addClass(fullClassName: string): void {
    const { name, type } = splitClassName(fullClassName)
    const existing = this.classes.get(name)
    if (existing) {
      // A relation may have mentioned the class before, without its generic type.
      existing.type ||= type
      return
    }
    const umlClass: UmlClass = {
      id: name,
      type,
      label: name,
      cssClasses: 'default',
      methods: [],
      members: [],
      annotations: [],
      styles: [],
    }
    this.classes.set(name, umlClass)
    this.tag(umlClass, 'default')
  }

  private findClass(fullClassName: string): UmlClass | undefined {
    return this.classes.get(splitClassName(fullClassName).name)
  }

  private ensure(classNameToFindOrCreate: string): UmlClass {
    this.addClass(classNameToFindOrCreate)
    return this.findClass(classNameToFindOrCreate)!
  }

  setClassLabel(fullClassName: string, label: string): void {
    this.ensure(fullClassName).label = label
  }

  addAnnotation(fullClassName: string, text: string): void {
    this.ensure(fullClassName).annotations.push(text)
  }

  addMember(fullClassName: string, memberText: string): void {
    const umlClass = this.ensure(fullClassName)
    const member = memberText.trim()
    if (member.startsWith('<<') && member.endsWith('>>')) umlClass.annotations.push(member.slice(2, -2))
    else if (member.indexOf(')') > 0) {
      const method = new ClassMember(member, 'method')
      umlClass[method.memberType === 'method' ? 'methods' : 'members'].push(method)
    } else if (member) umlClass.members.push(new ClassMember(member, 'attribute'))
  }

  // ---- Relations and notes

  /** In the argument, `id1` and `id2` are still the names as written, not ids. */
  addRelation(relation: RelationRecord): void {
    const { type1, type2 } = relation.relation
    let { id1, id2 } = relation
    if (type1 === CLASS_RELATION_TYPES.LOLLIPOP && type2 === 'none') {
      this.addClass(id2)
      id1 = this.addInterface(id1, id2)
    } else if (type2 === CLASS_RELATION_TYPES.LOLLIPOP && type1 === 'none') {
      this.addClass(id1)
      id2 = this.addInterface(id2, id1)
    } else {
      this.addClass(id1)
      this.addClass(id2)
    }
    this.relations.push({
      ...relation,
      id1: splitClassName(id1).name,
      id2: splitClassName(id2).name,
      relationTitle1: relation.relationTitle1.trim(),
      relationTitle2: relation.relationTitle2.trim(),
    })
  }

  private addInterface(label: string, classId: string): string {
    const id = `interface${this.interfaces.length}`
    this.interfaces.push({ id, label, classId })
    return id
  }

  addNote(text: string, fullClassName?: string): string {
    const index = this.notes.size
    const id = `note${index}`
    this.notes.set(id, { id, ...(fullClassName !== undefined && { class: fullClassName }), text, index })
    return id
  }

  // ---- Styles and links. Names of unknown classes are ignored.

  private findClasses(commaSeparatedClassNames: string): UmlClass[] {
    return commaSeparatedClassNames.split(',').flatMap(name => this.findClass(name) ?? [])
  }

  /** Stores that a class has a CSS class, so that `defineClass` finds it. */
  private tag(umlClass: UmlClass, addedCssClass: string): void {
    const taggedClasses = this.withCssClass.get(addedCssClass)
    if (taggedClasses) taggedClasses.add(umlClass)
    else this.withCssClass.set(addedCssClass, new Set([umlClass]))
  }

  setCssClass(commaSeparatedClassNames: string, cssClass: string): void {
    const cssClassNames = cssClass.split(' ')
    for (const umlClass of this.findClasses(commaSeparatedClassNames)) {
      umlClass.cssClasses = this.internString(`${umlClass.cssClasses} ${cssClass}`)
      for (const name of cssClassNames) this.tag(umlClass, name)
    }
  }

  /**
   * Adds declarations to CSS classes, and to the diagram's classes that already use them. Classes that get the CSS
   * class later are styled when they are drawn.
   */
  defineClass(cssClassNames: readonly string[], cssDeclarations: readonly string[]): void {
    const declarations = compactLongDeclarationList(cssDeclarations.flatMap(style => style.split(',')))
    for (const name of cssClassNames) {
      const styleClass = this.styleClasses.get(name) ?? { id: name, styles: [] }
      this.styleClasses.set(name, styleClass)
      for (const style of cssDeclarations) styleClass.styles.push(style)
      // Classes that shared a list of styles also share the extended list. Otherwise, thousands of copies could be
      // created.
      const extendedByOriginal = new Map<readonly string[], readonly string[]>()
      for (const umlClass of this.withCssClass.get(name) ?? []) {
        let extendedStyles = extendedByOriginal.get(umlClass.styles)
        if (!extendedStyles) {
          extendedStyles = compactLongDeclarationList([...umlClass.styles, ...declarations])
          extendedByOriginal.set(umlClass.styles, extendedStyles)
        }
        umlClass.styles = extendedStyles
      }
    }
  }

  setCssStyle(className: string, cssDeclarations: readonly string[]): void {
    const umlClass = this.classes.get(className)
    if (umlClass)
      umlClass.styles = compactLongDeclarationList([
        ...umlClass.styles,
        ...cssDeclarations.flatMap(style => style.split(',')),
      ])
  }

  setTooltip(commaSeparatedClassNames: string, tooltip: string | undefined): void {
    if (tooltip === undefined) return
    for (const umlClass of this.findClasses(commaSeparatedClassNames)) umlClass.tooltip = tooltip
  }

  setLink(commaSeparatedClassNames: string, url: string, target = '_blank'): void {
    const address = decodeEntities(url).trim()
    for (const umlClass of this.findClasses(commaSeparatedClassNames)) {
      if (address) umlClass.link = sanitizeUrl(address)
      else delete umlClass.link
      umlClass.linkTarget = target
    }
    this.setClickEvent(commaSeparatedClassNames)
  }

  /** Makes classes look clickable. Their callbacks are never called. */
  setClickEvent(namesToMarkClickable: string): void {
    this.setCssClass(namesToMarkClickable, 'clickable')
  }

  // ---- Namespaces

  /**
   * Opens a namespace inside the current one, until `popNamespace` is called. For a path such as "A.B", a namespace is
   * created for each part. Returns the id.
   */
  addNamespace(name: string, label?: string): string {
    const outerId = this.namespaceStack.at(-1)
    const id = outerId === undefined ? name : `${outerId}.${name}`
    this.namespaceStack.push(id)
    const existing = this.namespaces.get(id)
    if (existing) {
      existing.explicit = true
      if (label !== undefined) existing.label = label
      return id
    }
    let parent = outerId
    const segments = name.split('.')
    segments.forEach((segment, index) => {
      const isLast = index === segments.length - 1
      const partId = parent === undefined ? segment : `${parent}.${segment}`
      let part = this.namespaces.get(partId)
      if (!part) {
        part = this.createNamespace(partId, (isLast ? label : undefined) ?? segment, parent)
        part.explicit = isLast
      }
      const enclosing = parent === undefined ? undefined : this.namespaces.get(parent)
      if (enclosing && !enclosing.children.has(partId)) enclosing.children.set(partId, part)
      if (enclosing) part.parent ??= parent
      parent = partId
    })
    return id
  }

  private createNamespace(id: string, label: string, parent: string | undefined): UmlNamespace {
    this.totalIdLength += id.length
    if (this.totalIdLength > MAX_TOTAL_ID_LENGTH)
      throw new KivaError('Diagram is nested too deeply.', 'limit')
    const namespace: UmlNamespace = {
      id,
      label,
      classes: new Map(),
      notes: new Map(),
      children: new Map(),
      ...(parent !== undefined && { parent }),
      explicit: false,
    }
    this.namespaces.set(id, namespace)
    return namespace
  }

  popNamespace(): void {
    this.namespaceStack.pop()
  }

  addClassesToNamespace(id: string, classNames: readonly string[], noteIds: readonly string[]): void {
    const namespace = this.namespaces.get(id)
    if (!namespace) return
    for (const umlClass of classNames.flatMap(name => this.findClass(name) ?? [])) {
      umlClass.parent = id
      namespace.classes.set(umlClass.id, umlClass)
    }
    for (const note of noteIds.flatMap(noteId => this.notes.get(noteId) ?? [])) {
      note.parent = id
      namespace.notes.set(note.id, note)
    }
  }
}

/** Removes the colon that separates a label from the name before it. */
export function cleanupLabel(labelWithLeadingColon: string): string {
  return labelWithLeadingColon.replace(/^:/, '').trim()
}
