// Parses the text of a requirement diagram.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexRequirement, type RequirementToken } from './lexRequirementDiagram.ts'
import { RequirementModel } from './requirementModel.ts'

/**
 * Parses the text of a requirement diagram in a single pass over its tokens and reports what it
 * finds to a model. The constructor splits the text; parseDocument then checks the header and
 * picks a parser for each statement by the kind of its first token. The helpers for lists, styles
 * and fixed words look at the current token before taking it, and on a mismatch they fail with the
 * kinds they would accept. A definition calls the model after its closing brace, whereas other
 * statements do so once their parts are read.
 */
type TokenKinds = readonly RequirementToken[]
type TextByToken = ReadonlyMap<RequirementToken, string>

/**
 * Keeps taking a value from the cursor apart from storing it, because parseDefinition stores the
 * values in another order than it reads them.
 */
interface FieldSyntax {
  read(): string
  set(value: string): void
}
type FieldByToken = ReadonlyMap<RequirementToken, FieldSyntax>

/**
 * Maps each token kind to the name that the model receives. The order of the entries is also their
 * order in error messages.
 */
const REQUIREMENT_TYPES: TextByToken = new Map([
  ['REQUIREMENT', 'Requirement'],
  ['FUNCTIONAL_REQUIREMENT', 'Functional Requirement'],
  ['INTERFACE_REQUIREMENT', 'Interface Requirement'],
  ['PERFORMANCE_REQUIREMENT', 'Performance Requirement'],
  ['PHYSICAL_REQUIREMENT', 'Physical Requirement'],
  ['DESIGN_CONSTRAINT', 'Design Constraint'],
])
const RISKS: TextByToken = new Map([
  ['LOW_RISK', 'Low'],
  ['MED_RISK', 'Medium'],
  ['HIGH_RISK', 'High'],
])
const VERIFY_METHODS: TextByToken = new Map([
  ['VERIFY_ANALYSIS', 'Analysis'],
  ['VERIFY_DEMONSTRATION', 'Demonstration'],
  ['VERIFY_INSPECTION', 'Inspection'],
  ['VERIFY_TEST', 'Test'],
])
const RELATIONSHIPS: TextByToken = new Map(
  (['CONTAINS', 'COPIES', 'DERIVES', 'SATISFIES', 'VERIFIES', 'REFINES', 'TRACES'] as const).map(kind => [
    kind,
    kind.toLowerCase(),
  ]),
)

const ACCESSIBILITY_TEXT_TOKENS: TokenKinds = ['acc_title', 'acc_descr', 'acc_descr_multiline_value']
const DIRECTION_TOKENS: TokenKinds = ['direction_tb', 'direction_bt', 'direction_rl', 'direction_lr']
/**
 * Used for the error message of parseStatement and not for choosing a parser, so a new statement
 * needs an entry here as well.
 */
const STATEMENT_TOKENS: TokenKinds = [
  'NEWLINE',
  'EOF',
  ...ACCESSIBILITY_TEXT_TOKENS,
  ...DIRECTION_TOKENS,
  ...REQUIREMENT_TYPES.keys(),
  'ELEMENT',
  'CLASSDEF',
  'CLASS',
  'STYLE',
  'unqString',
  'qString',
]
const TEXT_TOKENS: TokenKinds = ['qString', 'unqString']
/**
 * The lexer reads words after a style keyword as ALPHA, but names elsewhere as unqString. Lists
 * occur in both places, as in "class a,b big" and "a:::big".
 */
const LIST_ENTRY_TOKENS: TokenKinds = [...TEXT_TOKENS, 'ALPHA']
const STYLE_TOKENS: TokenKinds = ['ALPHA', 'COLON', 'SEMICOLON', 'MINUS', 'BRKT']

/**
 * Formats kinds for error messages, such as 'qString', 'unqString'.
 */
const formatKinds = (kinds: Iterable<RequirementToken>) => [...kinds].map(kind => `'${kind}'`).join(', ')

export function parseRequirement(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): RequirementModel {
  const model = new RequirementModel()
  // Set before parsing. An empty title is treated like a missing one.
  if (title) model.title = title
  new RequirementParser(text, model).parseDocument()
  return model
}

class RequirementParser {
  private readonly cursor: TokenCursor<RequirementToken>
  private readonly model: RequirementModel

  constructor(source: string, model: RequirementModel) {
    this.cursor = new TokenCursor('requirement', source, lexRequirement(source))
    this.model = model
  }

  parseDocument(): void {
    const { cursor } = this
    cursor.expect('RD', formatKinds(['RD', ...ACCESSIBILITY_TEXT_TOKENS]))
    this.expectLineEnd()
    // EOF is tested first, then blank lines are skipped. Whatever remains must start a statement,
    // or parseStatement fails.
    while (!cursor.accept('EOF')) if (!cursor.accept('NEWLINE')) this.parseStatement()
  }

  private parseStatement(): void {
    const { cursor, model } = this
    const { kind } = cursor
    const type = REQUIREMENT_TYPES.get(kind)
    if (type !== undefined)
      this.parseDefinition(this.requirementFields, name => model.addRequirement(name, type))
    else if (DIRECTION_TOKENS.includes(kind)) {
      cursor.take()
      // The last two letters of the kind are the direction: "direction_tb" gives "TB".
      model.setDirection(kind.slice(-2).toUpperCase())
    } else if (TEXT_TOKENS.includes(kind)) this.parseRelationship()
    else {
      const statementParser = this.statementParsers[kind as keyof typeof this.statementParsers]
      // Kinds that can't start a statement, such as COMMA, have no entry and end up here.
      if (!statementParser) cursor.fail(formatKinds(STATEMENT_TOKENS))
      statementParser()
    }
  }

  /**
   * Field initializers run before the constructor's body, so cursor and model aren't set yet at
   * this point. The functions work because they read both when called.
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
    acc_descr_multiline_value: () => {
      // If the closing brace is missing, the lexer adds an empty token at the end. It must not replace the description.
      const text = this.cursor.take().trim()
      if (text) this.model.setAccDescription(text)
    },
    ELEMENT: () => this.parseDefinition(this.elementFields, name => this.model.addElement(name)),
    STYLE: () => {
      this.cursor.take()
      // The names must be parsed before the styles. This relies on arguments being evaluated from
      // left to right.
      this.model.setCssStyle(this.parseList(), this.parseStyles())
    },
    CLASSDEF: () => {
      this.cursor.take()
      this.model.defineClass(this.parseList(), this.parseStyles())
    },
    CLASS: () => {
      this.cursor.take()
      // In "class a,b big" the first list ends after "b", because no comma follows. The second
      // list is then "big".
      this.model.setClass(this.parseList(), this.parseList())
    },
  }

  // ---- Parts of statements

  private takeOneOf(kinds: TokenKinds): string {
    if (!kinds.includes(this.cursor.kind)) this.cursor.fail(formatKinds(kinds))
    return this.cursor.take()
  }

  /**
   * The result doesn't depend on how the keyword was written: the lexer ignores case, so "TEST"
   * and "test" both give VERIFY_TEST and then "Test".
   */
  private takeTextFor(textByToken: TextByToken): string {
    const text = textByToken.get(this.cursor.kind)
    if (text === undefined) this.cursor.fail(formatKinds(textByToken.keys()))
    this.cursor.take()
    return text
  }

  /**
   * Expects a line break. The lexer skips line breaks after spaces, so it's enough if the next token is on a new line.
   */
  private expectLineEnd(): void {
    if (!this.cursor.isAfterLineBreak) this.cursor.expect('NEWLINE')
  }

  private parseList(): string[] {
    const entries: string[] = []
    // The loop takes an entry before it looks for a comma. An empty list and a trailing comma
    // therefore both fail.
    do entries.push(this.takeOneOf(LIST_ENTRY_TOKENS))
    while (this.cursor.accept('COMMA'))
    return entries
  }

  private parseStyles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      // The lexer drops spaces between style tokens, so "stroke-width: 2px" is joined to
      // "stroke-width:2px". With "fill:red;color:blue;" the split below gives two declarations and
      // an empty string, which is left out.
      let style = this.takeOneOf(STYLE_TOKENS)
      while (STYLE_TOKENS.includes(cursor.kind)) style += cursor.take()
      // Semicolons can also separate or end declarations, as in flowcharts. A declaration that contains a semicolon
      // would have no effect.
      for (const each of style.split(';')) if (each) styles.push(each)
    } while (cursor.accept('COMMA'))
    return styles
  }

  // ---- Definitions

  private createTextField(set: (value: string) => void): FieldSyntax {
    return { read: () => this.takeOneOf(TEXT_TOKENS), set }
  }

  /**
   * The keys are the field keywords that the body accepts, and they appear in the error message
   * for any other token.
   */
  private readonly requirementFields: FieldByToken = new Map([
    ['ID', this.createTextField(value => this.model.setNewReqId(value))],
    ['TEXT', this.createTextField(value => this.model.setNewReqText(value))],
    ['RISK', { read: () => this.takeTextFor(RISKS), set: value => this.model.setNewReqRisk(value) }],
    [
      'VERIFYMTHD',
      { read: () => this.takeTextFor(VERIFY_METHODS), set: value => this.model.setNewReqVerifyMethod(value) },
    ],
  ])

  private readonly elementFields: FieldByToken = new Map([
    ['TYPE', this.createTextField(value => this.model.setNewElementType(value))],
    ['DOCREF', this.createTextField(value => this.model.setNewElementDocRef(value))],
  ])

  /**
   * Used for requirements and elements, which differ in their fields and in the function that adds
   * the name. The keyword itself has already been checked by parseStatement and is just taken
   * here.
   */
  private parseDefinition(fields: FieldByToken, add: (name: string) => void): void {
    const { cursor, model } = this
    cursor.take()
    const name = this.takeOneOf(TEXT_TOKENS)
    const classes = cursor.accept('STYLE_SEPARATOR') ? this.parseList() : undefined
    cursor.expect(
      'STRUCT_START',
      formatKinds(classes ? ['STRUCT_START'] : ['STRUCT_START', 'STYLE_SEPARATOR']),
    )
    this.expectLineEnd()
    const assignments: (() => void)[] = []
    // An unclosed body can't loop forever: EOF is no field, so it fails below.
    while (!cursor.accept('STRUCT_STOP')) {
      if (cursor.accept('NEWLINE')) continue
      const field = fields.get(cursor.kind)
      if (!field) this.cursor.fail(formatKinds([...fields.keys(), 'NEWLINE', 'STRUCT_STOP']))
      cursor.take()
      cursor.expect('COLONSEP')
      // The value must be a constant of this round, so that the function stored on the next line
      // keeps its own value.
      const value = field.read()
      assignments.push(() => field.set(value))
      this.expectLineEnd()
    }
    // Set the fields in reverse order, so that the first value remains if a field occurs twice.
    for (const assign of assignments.reverse()) assign()
    // The setters pass on values without a name, so the name is added after them. Classes are
    // assigned last, when the name has been added.
    add(name)
    if (classes) model.setClass([name], classes)
  }

  // ---- Relationships

  /** Parses "a - satisfies -> b", "b <- satisfies - a", or "a:::important", which assigns CSS classes to a name. */
  private parseRelationship(): void {
    const { cursor, model } = this
    const first = cursor.take()
    if (cursor.accept('STYLE_SEPARATOR')) {
      model.setClass([first], this.parseList())
      return
    }
    // A line means that the arrowhead comes after the word, and a left arrowhead means that a line
    // comes after it. Other combinations fail at the second symbol.
    const isForward = cursor.kind === 'LINE'
    if (!isForward) cursor.expect('END_ARROW_L', formatKinds(['STYLE_SEPARATOR', 'END_ARROW_L', 'LINE']))
    else cursor.take()
    const type = this.takeTextFor(RELATIONSHIPS)
    cursor.expect(isForward ? 'END_ARROW_R' : 'LINE')
    const second = this.takeOneOf(TEXT_TOKENS)
    // Swaps the names of a backward arrow, so that "b <- satisfies - a" is passed on exactly like
    // "a - satisfies -> b".
    if (isForward) model.addRelationship(type, first, second)
    else model.addRelationship(type, second, first)
  }
}
