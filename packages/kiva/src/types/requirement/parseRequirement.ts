// From the text of a requirement diagram to its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexRequirement, type RequirementToken } from './lexRequirement.ts'
import { RequirementModel } from './model.ts'

/**
 * Reads the tokens of a requirement diagram and fills a RequirementModel with what they say. After
 * the header, each statement is chosen by the kind of the current token and read by small helpers
 * that either take an accepted token or fail with the kinds they expected. Definitions gather
 * their fields first and hand them to the model at the closing brace, in the order that its
 * pending values need. Styles, classes and relationships go to the model as soon as they are read.
 */
type Kinds = readonly RequirementToken[]
type Words = ReadonlyMap<RequirementToken, string>

/**
 * Reading moves the cursor and setting changes the model. They are separate so that values can be
 * read in the order of the text but set in reverse.
 */
interface Field {
  read(): string
  set(value: string): void
}
type Fields = ReadonlyMap<RequirementToken, Field>

/**
 * The keys also serve as the list of kinds in error messages, so their order shows there.
 */
const REQUIREMENT_KINDS: Words = new Map([
  ['REQUIREMENT', 'Requirement'],
  ['FUNCTIONAL_REQUIREMENT', 'Functional Requirement'],
  ['INTERFACE_REQUIREMENT', 'Interface Requirement'],
  ['PERFORMANCE_REQUIREMENT', 'Performance Requirement'],
  ['PHYSICAL_REQUIREMENT', 'Physical Requirement'],
  ['DESIGN_CONSTRAINT', 'Design Constraint'],
])
const RISKS: Words = new Map([
  ['LOW_RISK', 'Low'],
  ['MED_RISK', 'Medium'],
  ['HIGH_RISK', 'High'],
])
const METHODS: Words = new Map([
  ['VERIFY_ANALYSIS', 'Analysis'],
  ['VERIFY_DEMONSTRATION', 'Demonstration'],
  ['VERIFY_INSPECTION', 'Inspection'],
  ['VERIFY_TEST', 'Test'],
])
const RELATIONSHIPS: Words = new Map(
  (['CONTAINS', 'COPIES', 'DERIVES', 'SATISFIES', 'VERIFIES', 'REFINES', 'TRACES'] as const).map(kind => [
    kind,
    kind.toLowerCase(),
  ]),
)

const ACCESSIBLE: Kinds = ['acc_title', 'acc_descr', 'acc_descr_multiline_value']
const DIRECTIONS: Kinds = ['direction_tb', 'direction_bt', 'direction_rl', 'direction_lr']
/**
 * Serves the error message alone; the choice of a reader happens in statement. A new kind of
 * statement has to be added in both places.
 */
const STATEMENTS: Kinds = [
  'NEWLINE',
  'EOF',
  ...ACCESSIBLE,
  ...DIRECTIONS,
  ...REQUIREMENT_KINDS.keys(),
  'ELEMENT',
  'CLASSDEF',
  'CLASS',
  'STYLE',
  'unqString',
  'qString',
]
const TEXT: Kinds = ['qString', 'unqString']
const LIST_ENTRY: Kinds = [...TEXT, 'ALPHA']
/**
 * COMMA is missing on purpose of the syntax: it ends one style and starts the next.
 */
const STYLE_PIECE: Kinds = ['ALPHA', 'COLON', 'SEMICOLON', 'MINUS', 'BRKT']

const listed = (kinds: Iterable<RequirementToken>) => [...kinds].map(kind => `'${kind}'`).join(', ')

export function parseRequirement(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): RequirementModel {
  const model = new RequirementModel()
  // An empty title counts as none and leaves the model's own value.
  if (title) model.title = title
  new RequirementParser(text, model).document()
  return model
}

class RequirementParser {
  private readonly cursor: TokenCursor<RequirementToken>
  private readonly model: RequirementModel

  constructor(source: string, model: RequirementModel) {
    // The whole text is split into tokens before the first statement is read.
    this.cursor = new TokenCursor('requirement', source, lexRequirement(source))
    this.model = model
  }

  document(): void {
    const { cursor } = this
    cursor.expect('RD', listed(['RD', ...ACCESSIBLE]))
    this.lineEnd()
    // Blank lines are skipped here. A statement doesn't have to be followed by NEWLINE, because
    // the loop goes straight on to the next one.
    while (!cursor.accept('EOF')) if (!cursor.accept('NEWLINE')) this.statement()
  }

  private statement(): void {
    const { cursor, model } = this
    const { kind } = cursor
    const type = REQUIREMENT_KINDS.get(kind)
    if (type !== undefined) this.definition(this.requirementFields, name => model.addRequirement(name, type))
    else if (DIRECTIONS.includes(kind)) {
      cursor.take()
      // "direction_lr" gives "LR".
      model.setDirection(kind.slice(-2).toUpperCase())
    } else if (TEXT.includes(kind)) this.relationship()
    else {
      // The cast is for the type checker. A kind without a reader gives undefined and fails with
      // the list of statements.
      const read = this.statements[kind as keyof typeof this.statements]
      if (!read) cursor.fail(listed(STATEMENTS))
      read()
    }
  }

  /**
   * These functions are created before the constructor's body sets cursor and model, so they must
   * look both up through this when they are called.
   */
  private readonly statements = {
    acc_title: () => {
      this.cursor.take()
      this.model.setAccTitle(this.cursor.expect('acc_title_value').trim())
    },
    acc_descr: () => {
      this.cursor.take()
      this.model.setAccDescription(this.cursor.expect('acc_descr_value').trim())
    },
    acc_descr_multiline_value: () => {
      // An empty one follows where the text ends without a closing brace.
      const text = this.cursor.take().trim()
      if (text) this.model.setAccDescription(text)
    },
    ELEMENT: () => this.definition(this.elementFields, name => this.model.addElement(name)),
    STYLE: () => {
      this.cursor.take()
      // Arguments are evaluated from left to right, which makes the names be read before the
      // styles. Swapping the two would change the syntax.
      this.model.setCssStyle(this.list(), this.styles())
    },
    CLASSDEF: () => {
      this.cursor.take()
      this.model.defineClass(this.list(), this.styles())
    },
    CLASS: () => {
      this.cursor.take()
      this.model.setClass(this.list(), this.list())
    },
  }

  // ---- Pieces of statements

  private oneOf(kinds: Kinds): string {
    if (!kinds.includes(this.cursor.kind)) this.cursor.fail(listed(kinds))
    return this.cursor.take()
  }

  /**
   * Returns the word from the map and not the text of the token, so LOW_RISK is "Low" however it
   * was written.
   */
  private wordOf(words: Words): string {
    const word = words.get(this.cursor.kind)
    if (word === undefined) this.cursor.fail(listed(words.keys()))
    this.cursor.take()
    return word
  }

  /** Blanks, which nobody sees, swallow the line end behind them. */
  private lineEnd(): void {
    if (!this.cursor.followsLineFeed) this.cursor.expect('NEWLINE')
  }

  /**
   * Needs at least one entry, and another after each comma, so a trailing comma fails.
   */
  private list(): string[] {
    const entries: string[] = []
    do entries.push(this.oneOf(LIST_ENTRY))
    while (this.cursor.accept('COMMA'))
    return entries
  }

  private styles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      let style = this.oneOf(STYLE_PIECE)
      // Joins neighbouring pieces into one string: "fill", ":", "#" and "f9f" become "fill:#f9f".
      // A comma or any other kind ends it.
      while (STYLE_PIECE.includes(cursor.kind)) style += cursor.take()
      // Semicolons may end and part them, as in flowcharts. What holds one would have no effect.
      for (const each of style.split(';')) if (each) styles.push(each)
    } while (cursor.accept('COMMA'))
    return styles
  }

  // ---- Definitions

  private textField(set: (value: string) => void): Field {
    return { read: () => this.oneOf(TEXT), set }
  }

  private readonly requirementFields: Fields = new Map([
    ['ID', this.textField(value => this.model.setNewReqId(value))],
    ['TEXT', this.textField(value => this.model.setNewReqText(value))],
    ['RISK', { read: () => this.wordOf(RISKS), set: value => this.model.setNewReqRisk(value) }],
    [
      'VERIFYMTHD',
      { read: () => this.wordOf(METHODS), set: value => this.model.setNewReqVerifyMethod(value) },
    ],
  ])

  private readonly elementFields: Fields = new Map([
    ['TYPE', this.textField(value => this.model.setNewElementType(value))],
    ['DOCREF', this.textField(value => this.model.setNewElementDocRef(value))],
  ])

  /**
   * Reads a name, optional classes and a body in braces. Nothing is stored until the closing
   * brace, so a body that fails to parse adds no record.
   */
  private definition(fields: Fields, add: (name: string) => void): void {
    const { cursor, model } = this
    cursor.take()
    const name = this.oneOf(TEXT)
    const classes = cursor.accept('STYLE_SEPARATOR') ? this.list() : undefined
    // Once classes have been read, a second separator isn't possible, so the message no longer
    // offers it.
    cursor.expect('STRUCT_START', listed(classes ? ['STRUCT_START'] : ['STRUCT_START', 'STYLE_SEPARATOR']))
    this.lineEnd()
    const values: (() => void)[] = []
    while (!cursor.accept('STRUCT_STOP')) {
      if (cursor.accept('NEWLINE')) continue
      const field = fields.get(cursor.kind)
      if (!field) this.cursor.fail(listed([...fields.keys(), 'NEWLINE', 'STRUCT_STOP']))
      cursor.take()
      cursor.expect('COLONSEP')
      // Read now, because the cursor has to move on, but set after the loop.
      const value = field.read()
      values.push(() => field.set(value))
      this.lineEnd()
    }
    // Of two values for one field the first holds.
    for (const set of values.reverse()) set()
    // Must follow the setters, because the model takes its pending values when the name is added.
    // The classes come last, since setClass ignores names that are unknown.
    add(name)
    if (classes) model.setClass([name], classes)
  }

  // ---- Relationships

  /** `a - satisfies -> b`, `b <- satisfies - a`, or the style classes of one name. */
  private relationship(): void {
    const { cursor, model } = this
    const first = cursor.take()
    if (cursor.accept('STYLE_SEPARATOR')) {
      model.setClass([first], this.list())
      return
    }
    // The first symbol decides the direction, and the symbol behind the word has to match it: LINE
    // needs END_ARROW_R, END_ARROW_L needs LINE.
    const isForward = cursor.kind === 'LINE'
    if (!isForward) cursor.expect('END_ARROW_L', listed(['STYLE_SEPARATOR', 'END_ARROW_L', 'LINE']))
    else cursor.take()
    const type = this.wordOf(RELATIONSHIPS)
    cursor.expect(isForward ? 'END_ARROW_R' : 'LINE')
    const second = this.oneOf(TEXT)
    // Both notations end up with the source first: "a - satisfies -> b" and "b <- satisfies - a"
    // each give src "a" and dst "b".
    if (isForward) model.addRelationship(type, first, second)
    else model.addRelationship(type, second, first)
  }
}
