// Parses a class diagram into its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import {
  CLASS_RELATION_LINE_TYPES,
  CLASS_RELATION_TYPES,
  ClassDiagramModel,
  cleanupLabel,
  type RelationEndSymbol,
} from './classDiagramModel.ts'
import { type ClassDiagramToken, lexClassDiagram } from './lexClass.ts'

// The following texts are parts of error messages. They don't list exactly the tokens that the parser accepts.
const EXPECTED_STATEMENT =
  "'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'NAMESPACE', 'ANNOTATION_START', 'CLASS', 'MEMBER', 'NOTE_FOR', 'NOTE', 'CLASSDEF', 'direction_tb', 'CALLBACK', 'LINK', 'CLICK', 'STYLE', 'CSSCLASS', 'ALPHA', 'MINUS', 'BQUOTE_STR'"
const EXPECTED_WORD = "'UNICODE_TEXT', 'NUM', 'ALPHA', 'MINUS'"
const EXPECTED_NAME = `${EXPECTED_WORD}, 'BQUOTE_STR'`
const EXPECTED_LINE =
  "'AGGREGATION', 'EXTENSION', 'COMPOSITION', 'DEPENDENCY', 'LOLLIPOP', 'LINE', 'DOTTED_LINE'"
const EXPECTED_STYLE = "'ALPHA', 'NUM', 'COLON', 'UNIT', 'SPACE', 'BRKT', 'STYLE', 'PCT', 'LABEL'"

const tokenSet = (...list: ClassDiagramToken[]): ReadonlySet<ClassDiagramToken> => new Set(list)
/**
 * Tokens that names are built from. Relations and members also start with one of them, or with a
 * name in backquotes.
 */
const WORD_TOKENS = tokenSet('ALPHA', 'UNICODE_TEXT', 'MINUS')
/**
 * Has no comma, because `parseStyles` uses it to separate declarations.
 */
const STYLE_TOKENS = tokenSet('ALPHA', 'COLON', 'BRKT', 'STYLE', 'PCT', 'LABEL')
const NAMESPACE_ITEM_TOKENS = tokenSet('NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE')
/**
 * The last two letters of each kind are the direction itself, which `parseStatement` relies on.
 */
const DIRECTION_TOKENS = tokenSet('direction_tb', 'direction_bt', 'direction_rl', 'direction_lr')

export function parseClassDiagram(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): ClassDiagramModel {
  const model = new ClassDiagramModel()
  if (title) model.title = title
  new ClassParser(new TokenCursor('class', text, lexClassDiagram(text)), model).parseDocument()
  return model
}

interface OpenNamespace {
  id: string
  classes: string[]
  notes: string[]
}

/**
 * A parser that decides by the current token and writes to the model as it reads. Each method
 * starts at the first token of its construct and leaves the cursor on the first token after it.
 * All methods share this cursor, so the order of the calls is the grammar. Line breaks between
 * statements belong to `parseDocument`, and those inside namespaces to the namespace methods.
 */
class ClassParser {
  private readonly cursor: TokenCursor<ClassDiagramToken>
  private readonly model: ClassDiagramModel

  constructor(cursor: TokenCursor<ClassDiagramToken>, model: ClassDiagramModel) {
    this.cursor = cursor
    this.model = model
  }

  parseDocument(): void {
    const { cursor } = this
    // The header is optional. If it is there, a line break must follow, and "EOF" must come before
    // the final "$end".
    const hasHeader = cursor.accept('CLASS_DIAGRAM')
    if (hasHeader) cursor.expect('NEWLINE')
    // At least one statement is required, because the end tokens have no entry in
    // `statementParsers`.
    this.parseStatement()
    while (cursor.accept('NEWLINE')) {
      // A line break at the very end isn't followed by another statement.
      if (cursor.kind === 'EOF' || cursor.kind === '$end') break
      this.parseStatement()
    }
    if (hasHeader) cursor.expect('EOF')
    cursor.expect('$end')
  }

  private parseStatement(): void {
    const { cursor, model } = this
    const { kind } = cursor
    if (WORD_TOKENS.has(kind) || kind === 'BQUOTE_STR') this.parseRelationOrMember()
    else if (DIRECTION_TOKENS.has(kind)) {
      cursor.take()
      // For example, "direction_lr" becomes "LR".
      model.direction = kind.slice(-2).toUpperCase()
    } else {
      const parse = this.statementParsers[kind as keyof typeof this.statementParsers]
      if (!parse) cursor.fail(EXPECTED_STATEMENT)
      parse()
    }
  }

  /**
   * Keyed by the first token of a statement, which the entry must consume itself. These are arrow
   * functions because `parseStatement` calls them without a receiver, and `this` would otherwise
   * be lost.
   */
  private readonly statementParsers = {
    acc_title: () => {
      this.cursor.take()
      this.model.setAccTitle(this.cursor.expect('acc_title_value').trim())
    },
    acc_descr: () => {
      this.cursor.take()
      this.model.setAccDescription(this.cursor.expect('acc_descr_value').trim())
    },
    // Here the token itself carries the description, so no separate value token follows.
    acc_descr_multiline_value: () => this.model.setAccDescription(this.cursor.take().trim()),
    CLASS: () => void this.parseClass(),
    NAMESPACE: () => this.parseNamespaces(),
    ANNOTATION_START: () => {
      // The annotation stands before the class name in this form, so it must be read first.
      const text = this.parseAnnotation()
      this.model.addAnnotation(this.parseName(), text)
    },
    NOTE_FOR: () => void this.parseNote(),
    NOTE: () => void this.parseNote(),
    CLASSDEF: () => {
      const names: string[] = []
      do {
        // Takes the keyword in the first round and a comma in each later one. "classDef a,b
        // fill:red" thus yields the names "a" and "b".
        this.cursor.take()
        names.push(this.cursor.expect('ALPHA'))
      } while (this.cursor.kind === 'COMMA')
      this.model.defineClass(names, this.parseStyles())
    },
    STYLE: () => {
      this.cursor.take()
      const name = this.cursor.expect('ALPHA')
      this.model.setCssStyle(name, this.parseStyles())
    },
    CSSCLASS: () => {
      this.cursor.take()
      const names = this.cursor.expect('STR')
      this.model.setCssClass(names, this.cursor.expect('ALPHA'))
    },
    LINK: () => {
      this.cursor.take()
      this.parseLinkTail(this.parseName())
    },
    CLICK: () => this.parseClick(),
    CALLBACK: () => {
      this.cursor.take()
      const name = this.parseName()
      // The string after the name is required but isn't stored. Only a second string is used, as
      // the tooltip.
      this.cursor.expect('STR')
      this.model.setClickEvent(name)
      this.model.setTooltip(name, this.takeIf('STR'))
    },
    // A member token outside a class body is skipped without any effect.
    MEMBER: () => void this.cursor.take(),
  }

  // ---- Parts of statements

  private parseName(allowsGeneric = true): string {
    const { cursor } = this
    let name = ''
    let isComplete = false
    while (!isComplete) {
      // A part in backquotes is always the last part of a name.
      const quoted = this.takeIf('BQUOTE_STR')
      if (quoted === undefined && !WORD_TOKENS.has(cursor.kind)) cursor.fail(EXPECTED_NAME)
      name += quoted ?? cursor.take()
      // After a dot, the loop needs another part, so "a.b" is read in full while "a." fails. Word
      // tokens that follow directly are joined without a separator.
      if (quoted === undefined && cursor.accept('DOT')) name += '.'
      else
        isComplete = quoted !== undefined || !(WORD_TOKENS.has(cursor.kind) || cursor.kind === 'BQUOTE_STR')
    }
    // Puts the tildes back around the type, so that "List" with type "int" is passed on as
    // "List~int~".
    return allowsGeneric && cursor.kind === 'GENERICTYPE' ? `${name}~${cursor.take()}~` : name
  }

  private parseWord(): string {
    if (!WORD_TOKENS.has(this.cursor.kind)) this.cursor.fail(EXPECTED_WORD)
    return this.cursor.take()
  }

  private takeIf(kind: ClassDiagramToken): string | undefined {
    // Returns undefined only if the token is absent. An empty token text is still a value, so
    // callers compare with undefined.
    return this.cursor.kind === kind ? this.cursor.take() : undefined
  }

  /** Reads a label such as `["A label"]`, if there is one. */
  private parseBracketedLabel(): string | undefined {
    if (!this.cursor.accept('SQS')) return undefined
    const label = this.cursor.expect('STR')
    this.cursor.expect('SQE')
    return label
  }

  private parseAnnotation(): string {
    this.cursor.take()
    const text = this.parseWord()
    this.cursor.expect('ANNOTATION_END')
    return text
  }

  private parseStyles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      if (!STYLE_TOKENS.has(cursor.kind)) cursor.fail(EXPECTED_STYLE)
      let style = ''
      // Joins tokens until a comma or a foreign token. "fill:red,stroke:blue" gives two entries,
      // and a comma at the end fails, as each entry needs at least one token.
      while (STYLE_TOKENS.has(cursor.kind)) style += cursor.take()
      styles.push(style)
    } while (cursor.accept('COMMA'))
    return styles
  }

  // ---- Classes, notes and namespaces

  private parseClass(): string {
    const { cursor, model } = this
    cursor.take()
    const name = this.parseName()
    // Registers the class before its label, CSS class, annotation and members are attached to it.
    model.addClass(name)
    const label = this.parseBracketedLabel()
    if (label !== undefined) model.setClassLabel(name, label)
    // Either a CSS class or an annotation may follow here, but not both.
    if (cursor.accept('STYLE_SEPARATOR')) model.setCssClass(name, this.parseWord())
    else if (cursor.kind === 'ANNOTATION_START') model.addAnnotation(name, this.parseAnnotation())
    // Ends here without a body or with an empty one. After this line, at least one member is
    // required.
    if (!cursor.accept('STRUCT_START') || cursor.accept('STRUCT_STOP')) return name
    do model.addMember(name, cursor.expect('MEMBER', "'STRUCT_STOP', 'MEMBER'"))
    while (cursor.kind === 'MEMBER')
    cursor.expect('STRUCT_STOP')
    return name
  }

  private parseNote(): string {
    const { cursor, model } = this
    const name = cursor.accept('NOTE_FOR') ? this.parseName() : undefined
    if (name === undefined) cursor.expect('NOTE')
    // The returned value identifies the note, so that `parseNamespaces` can assign it to its
    // namespace.
    return model.addNote(cursor.expect('STR'), name)
  }

  /** Reads nested namespaces. Doesn't use recursion, because they may be nested arbitrarily deep. */
  private parseNamespaces(): void {
    const { cursor, model } = this
    const openNamespaces: OpenNamespace[] = []
    const isItem = (kind: ClassDiagramToken) => NAMESPACE_ITEM_TOKENS.has(kind)
    do {
      // Undefined only in the first round. That round reads "NAMESPACE" and pushes an entry, so
      // classes and notes always find an open namespace.
      const innermost = openNamespaces.at(-1)
      if (cursor.accept('NAMESPACE')) {
        // The name of a namespace can't have a generic type.
        const name = this.parseName(false)
        openNamespaces.push({
          id: model.addNamespace(name, this.parseBracketedLabel()),
          classes: [],
          notes: [],
        })
        cursor.expect('STRUCT_START')
        cursor.accept('NEWLINE')
        // An opened namespace must contain something, so an empty pair of braces is an error.
        if (!isItem(cursor.kind)) cursor.fail("'NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE'")
        continue
      }
      if (cursor.kind === 'CLASS') innermost!.classes.push(this.parseClass())
      else innermost!.notes.push(this.parseNote())
      // Only a class or note can complete a namespace, since an opening one still expects its
      // first item.
      this.closeNamespaces(openNamespaces)
    } while (openNamespaces.length > 0)
  }

  /** Closes finished namespaces, from the innermost outwards. Stops at the first one that contains further items. */
  private closeNamespaces(openNamespaces: OpenNamespace[]): void {
    const { cursor, model } = this
    while (openNamespaces.length > 0) {
      const hasLineBreak = cursor.kind === 'NEWLINE'
      if (hasLineBreak) {
        // Looks past the line break before taking it. If an item follows, the innermost namespace
        // stays open and the caller reads on.
        const hasMoreItems = NAMESPACE_ITEM_TOKENS.has(cursor.peekKind())
        cursor.take()
        if (hasMoreItems) return
      }
      // Without a further item, the closing brace must come now. The loop then checks the next
      // outer namespace in the same way. It ends as soon as none is open, which leaves the line
      // break after the last brace to `parseDocument`.
      cursor.expect('STRUCT_STOP')
      const { id, classes, notes } = openNamespaces.pop()!
      // Contents are assigned on closing, so inner namespaces come before outer ones. Each
      // `addNamespace` needs its matching `popNamespace`, or the model's nesting would get out of
      // step.
      model.addClassesToNamespace(id, classes, notes)
      model.popNamespace()
    }
  }

  // ---- Relations

  private parseRelationOrMember(): void {
    const { cursor, model } = this
    const first = this.parseName()
    // A label directly after the name makes the statement a member, as in "Animal : int age".
    const member = this.takeIf('LABEL')
    if (member !== undefined) {
      model.addMember(first, cleanupLabel(member))
      return
    }
    const cardinality = this.takeIf('STR')
    const type1 = this.parseRelationEnd()
    const isLine = cursor.kind === 'LINE' || cursor.kind === 'DOTTED_LINE'
    // A name alone is a valid statement without any effect.
    if (!isLine && cardinality === undefined && type1 === 'none') return
    // A cardinality or an end symbol was read, so the statement must be a relation and needs a
    // line.
    if (!isLine) cursor.fail(EXPECTED_LINE)
    // The kind must be read before the token is taken, because the cursor then moves on.
    const lineType =
      cursor.kind === 'LINE' ? CLASS_RELATION_LINE_TYPES.LINE : CLASS_RELATION_LINE_TYPES.DOTTED_LINE
    cursor.take()
    const type2 = this.parseRelationEnd()
    const relationTitle2 = this.takeIf('STR') ?? 'none'
    const second = this.parseName()
    const label = this.takeIf('LABEL')
    // A relation without a label gets no `title` property at all, while missing cardinalities are
    // passed as "none".
    model.addRelation({
      id1: first,
      id2: second,
      relation: { type1, type2, lineType },
      relationTitle1: cardinality ?? 'none',
      relationTitle2,
      ...(label !== undefined && { title: cleanupLabel(label) }),
    })
  }

  private parseRelationEnd(): RelationEndSymbol {
    const end = CLASS_RELATION_TYPES[this.cursor.kind as keyof typeof CLASS_RELATION_TYPES]
    // Takes nothing if there is no symbol, so the cursor stays on the line or on the text after
    // it.
    if (end === undefined) return 'none'
    this.cursor.take()
    return end
  }

  // ---- Links

  private parseClick(): void {
    const { cursor, model } = this
    cursor.take()
    const name = this.parseName()
    if (cursor.accept('HREF')) this.parseLinkTail(name)
    else {
      cursor.expect('CALLBACK_NAME')
      // Arguments of the callback are accepted but not stored.
      cursor.accept('CALLBACK_ARGS')
      model.setClickEvent(name)
      model.setTooltip(name, this.takeIf('STR'))
    }
  }

  private parseLinkTail(name: string): void {
    const { cursor, model } = this
    const url = cursor.expect('STR')
    // The tooltip must be read before the target, because the tokens come in this order. Both are
    // optional.
    const tooltip = this.takeIf('STR')
    model.setLink(name, url, this.takeIf('LINK_TARGET'))
    model.setTooltip(name, tooltip)
  }
}
