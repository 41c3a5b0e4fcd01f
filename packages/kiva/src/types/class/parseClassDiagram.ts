// From the text of a class diagram to its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type ClassToken, lexClassDiagram } from './lexClass.ts'
import { ClassDiagramModel, cleanupLabel, LINE_TYPE, RELATION_TYPE, type RelationEnd } from './model.ts'

const EXPECTED_STATEMENT =
  "'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'NAMESPACE', 'ANNOTATION_START', 'CLASS', 'MEMBER', 'NOTE_FOR', 'NOTE', 'CLASSDEF', 'direction_tb', 'CALLBACK', 'LINK', 'CLICK', 'STYLE', 'CSSCLASS', 'ALPHA', 'MINUS', 'BQUOTE_STR'"
const EXPECTED_WORD = "'UNICODE_TEXT', 'NUM', 'ALPHA', 'MINUS'"
const EXPECTED_NAME = `${EXPECTED_WORD}, 'BQUOTE_STR'`
const EXPECTED_LINE =
  "'AGGREGATION', 'EXTENSION', 'COMPOSITION', 'DEPENDENCY', 'LOLLIPOP', 'LINE', 'DOTTED_LINE'"
const EXPECTED_STYLE = "'ALPHA', 'NUM', 'COLON', 'UNIT', 'SPACE', 'BRKT', 'STYLE', 'PCT', 'LABEL'"

const kinds = (...list: ClassToken[]): ReadonlySet<ClassToken> => new Set(list)
const WORD = kinds('ALPHA', 'UNICODE_TEXT', 'MINUS')
const STYLE_TEXT = kinds('ALPHA', 'COLON', 'BRKT', 'STYLE', 'PCT', 'LABEL')
const NAMESPACE_ITEM = kinds('NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE')
const DIRECTION = kinds('direction_tb', 'direction_bt', 'direction_rl', 'direction_lr')

export function parseClassDiagram(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): ClassDiagramModel {
  const model = new ClassDiagramModel()
  if (title) model.title = title
  new ClassParser(new TokenCursor('class', text, lexClassDiagram(text)), model).document()
  return model
}

interface OpenNamespace {
  id: string
  classes: string[]
  notes: string[]
}

class ClassParser {
  private readonly cursor: TokenCursor<ClassToken>
  private readonly model: ClassDiagramModel

  constructor(cursor: TokenCursor<ClassToken>, model: ClassDiagramModel) {
    this.cursor = cursor
    this.model = model
  }

  document(): void {
    const { cursor } = this
    const hasHeader = cursor.accept('CLASS_DIAGRAM')
    if (hasHeader) cursor.expect('NEWLINE')
    this.statement()
    while (cursor.accept('NEWLINE')) {
      if (cursor.kind === 'EOF' || cursor.kind === '$end') break
      this.statement()
    }
    if (hasHeader) cursor.expect('EOF')
    cursor.expect('$end')
  }

  private statement(): void {
    const { cursor, model } = this
    const { kind } = cursor
    if (WORD.has(kind) || kind === 'BQUOTE_STR') this.relationOrMember()
    else if (DIRECTION.has(kind)) {
      cursor.take()
      model.direction = kind.slice(-2).toUpperCase()
    } else {
      const read = this.statements[kind as keyof typeof this.statements]
      if (!read) cursor.fail(EXPECTED_STATEMENT)
      read()
    }
  }

  private readonly statements = {
    acc_title: () => {
      this.cursor.take()
      this.model.setAccTitle(this.cursor.expect('acc_title_value').trim())
    },
    acc_descr: () => {
      this.cursor.take()
      this.model.setAccDescription(this.cursor.expect('acc_descr_value').trim())
    },
    acc_descr_multiline_value: () => this.model.setAccDescription(this.cursor.take().trim()),
    CLASS: () => void this.classStatement(),
    NAMESPACE: () => this.namespaces(),
    ANNOTATION_START: () => {
      const text = this.annotation()
      this.model.addAnnotation(this.name(), text)
    },
    NOTE_FOR: () => void this.note(),
    NOTE: () => void this.note(),
    CLASSDEF: () => {
      const names: string[] = []
      do {
        this.cursor.take()
        names.push(this.cursor.expect('ALPHA'))
      } while (this.cursor.kind === 'COMMA')
      this.model.defineClass(names, this.styles())
    },
    STYLE: () => {
      this.cursor.take()
      const name = this.cursor.expect('ALPHA')
      this.model.setCssStyle(name, this.styles())
    },
    CSSCLASS: () => {
      this.cursor.take()
      const names = this.cursor.expect('STR')
      this.model.setCssClass(names, this.cursor.expect('ALPHA'))
    },
    LINK: () => {
      this.cursor.take()
      this.linkTail(this.name())
    },
    CLICK: () => this.click(),
    CALLBACK: () => {
      this.cursor.take()
      const name = this.name()
      this.cursor.expect('STR')
      this.model.setClickEvent(name)
      this.model.setTooltip(name, this.optional('STR'))
    },
    MEMBER: () => void this.cursor.take(),
  }

  // ---- Pieces of statements

  private name(hasGeneric = true): string {
    const { cursor } = this
    let name = ''
    let isComplete = false
    while (!isComplete) {
      // What stands between backquotes ends a name.
      const quoted = this.optional('BQUOTE_STR')
      if (quoted === undefined && !WORD.has(cursor.kind)) cursor.fail(EXPECTED_NAME)
      name += quoted ?? cursor.take()
      if (quoted === undefined && cursor.accept('DOT')) name += '.'
      else isComplete = quoted !== undefined || !(WORD.has(cursor.kind) || cursor.kind === 'BQUOTE_STR')
    }
    return hasGeneric && cursor.kind === 'GENERICTYPE' ? `${name}~${cursor.take()}~` : name
  }

  private word(): string {
    if (!WORD.has(this.cursor.kind)) this.cursor.fail(EXPECTED_WORD)
    return this.cursor.take()
  }

  private optional(kind: ClassToken): string | undefined {
    return this.cursor.kind === kind ? this.cursor.take() : undefined
  }

  /** `["A label"]` */
  private bracketedLabel(): string | undefined {
    if (!this.cursor.accept('SQS')) return undefined
    const label = this.cursor.expect('STR')
    this.cursor.expect('SQE')
    return label
  }

  private annotation(): string {
    this.cursor.take()
    const text = this.word()
    this.cursor.expect('ANNOTATION_END')
    return text
  }

  private styles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      if (!STYLE_TEXT.has(cursor.kind)) cursor.fail(EXPECTED_STYLE)
      let style = ''
      while (STYLE_TEXT.has(cursor.kind)) style += cursor.take()
      styles.push(style)
    } while (cursor.accept('COMMA'))
    return styles
  }

  // ---- Classes, notes and namespaces

  private classStatement(): string {
    const { cursor, model } = this
    cursor.take()
    const name = this.name()
    model.addClass(name)
    const label = this.bracketedLabel()
    if (label !== undefined) model.setClassLabel(name, label)
    if (cursor.accept('STYLE_SEPARATOR')) model.setCssClass(name, this.word())
    else if (cursor.kind === 'ANNOTATION_START') model.addAnnotation(name, this.annotation())
    if (!cursor.accept('STRUCT_START') || cursor.accept('STRUCT_STOP')) return name
    do model.addMember(name, cursor.expect('MEMBER', "'STRUCT_STOP', 'MEMBER'"))
    while (cursor.kind === 'MEMBER')
    cursor.expect('STRUCT_STOP')
    return name
  }

  private note(): string {
    const { cursor, model } = this
    const name = cursor.accept('NOTE_FOR') ? this.name() : undefined
    if (name === undefined) cursor.expect('NOTE')
    return model.addNote(cursor.expect('STR'), name)
  }

  /** Namespaces within namespaces, however deep, without a call for each. */
  private namespaces(): void {
    const { cursor, model } = this
    const open: OpenNamespace[] = []
    const isItem = (kind: ClassToken) => NAMESPACE_ITEM.has(kind)
    do {
      const innermost = open.at(-1)
      if (cursor.accept('NAMESPACE')) {
        const name = this.name(false)
        open.push({ id: model.addNamespace(name, this.bracketedLabel()), classes: [], notes: [] })
        cursor.expect('STRUCT_START')
        cursor.accept('NEWLINE')
        if (!isItem(cursor.kind)) cursor.fail("'NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE'")
        continue
      }
      if (cursor.kind === 'CLASS') innermost!.classes.push(this.classStatement())
      else innermost!.notes.push(this.note())
      this.closeNamespaces(open)
    } while (open.length > 0)
  }

  /** Up to the namespace that goes on with another item. */
  private closeNamespaces(open: OpenNamespace[]): void {
    const { cursor, model } = this
    while (open.length > 0) {
      const hasLineBreak = cursor.kind === 'NEWLINE'
      if (hasLineBreak) {
        const goesOn = NAMESPACE_ITEM.has(cursor.peek())
        cursor.take()
        if (goesOn) return
      }
      cursor.expect('STRUCT_STOP')
      const { id, classes, notes } = open.pop()!
      model.addClassesToNamespace(id, classes, notes)
      model.popNamespace()
    }
  }

  // ---- Relations

  private relationOrMember(): void {
    const { cursor, model } = this
    const first = this.name()
    const member = this.optional('LABEL')
    if (member !== undefined) {
      model.addMember(first, cleanupLabel(member))
      return
    }
    const cardinality = this.optional('STR')
    const type1 = this.relationEnd()
    const isLine = cursor.kind === 'LINE' || cursor.kind === 'DOTTED_LINE'
    // A name alone says nothing.
    if (!isLine && cardinality === undefined && type1 === 'none') return
    if (!isLine) cursor.fail(EXPECTED_LINE)
    const lineType = cursor.kind === 'LINE' ? LINE_TYPE.LINE : LINE_TYPE.DOTTED_LINE
    cursor.take()
    const type2 = this.relationEnd()
    const relationTitle2 = this.optional('STR') ?? 'none'
    const second = this.name()
    const label = this.optional('LABEL')
    model.addRelation({
      id1: first,
      id2: second,
      relation: { type1, type2, lineType },
      relationTitle1: cardinality ?? 'none',
      relationTitle2,
      ...(label !== undefined && { title: cleanupLabel(label) }),
    })
  }

  private relationEnd(): RelationEnd {
    const end = RELATION_TYPE[this.cursor.kind as keyof typeof RELATION_TYPE]
    if (end === undefined) return 'none'
    this.cursor.take()
    return end
  }

  // ---- Links

  private click(): void {
    const { cursor, model } = this
    cursor.take()
    const name = this.name()
    if (cursor.accept('HREF')) this.linkTail(name)
    else {
      cursor.expect('CALLBACK_NAME')
      cursor.accept('CALLBACK_ARGS')
      model.setClickEvent(name)
      model.setTooltip(name, this.optional('STR'))
    }
  }

  private linkTail(name: string): void {
    const { cursor, model } = this
    const url = cursor.expect('STR')
    const tooltip = this.optional('STR')
    model.setLink(name, url, this.optional('LINK_TARGET'))
    model.setTooltip(name, tooltip)
  }
}
