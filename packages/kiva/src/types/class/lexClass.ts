// Splits class diagrams into tokens.
import {
  AccessibilityTextLexer,
  type AccessibilityTextLexerMode,
} from '../../reading/accessibilityTextLexer.ts'
import { isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { isUnicodeLetter } from '../../reading/isUnicodeLetter.ts'
import {
  type AccessibilityTextTokenKind,
  createDirectionFinder,
  skipWhiteSpace,
} from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** Error messages contain these names. */
export type ClassDiagramToken =
  | '$end'
  | 'INVALID'
  | 'CLASS_DIAGRAM'
  | 'NEWLINE'
  | 'EOF'
  | 'SQS'
  | 'STR'
  | 'SQE'
  | 'DOT'
  | 'GENERICTYPE'
  | 'LABEL'
  | AccessibilityTextTokenKind
  | 'STRUCT_START'
  | 'STRUCT_STOP'
  | 'NAMESPACE'
  | 'STYLE_SEPARATOR'
  | 'ANNOTATION_START'
  | 'ANNOTATION_END'
  | 'CLASS'
  | 'MEMBER'
  | 'NOTE_FOR'
  | 'NOTE'
  | 'CLASSDEF'
  | 'ALPHA'
  | 'COMMA'
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'AGGREGATION'
  | 'EXTENSION'
  | 'COMPOSITION'
  | 'DEPENDENCY'
  | 'LOLLIPOP'
  | 'LINE'
  | 'DOTTED_LINE'
  | 'CALLBACK'
  | 'LINK'
  | 'LINK_TARGET'
  | 'CLICK'
  | 'CALLBACK_NAME'
  | 'CALLBACK_ARGS'
  | 'HREF'
  | 'STYLE'
  | 'CSSCLASS'
  | 'COLON'
  | 'BRKT'
  | 'PCT'
  | 'MINUS'
  | 'UNICODE_TEXT'
  | 'BQUOTE_STR'
  | 'EDGE_STATE'
  | 'EOF_IN_STRUCT'
  | 'OPEN_IN_STRUCT'
  | 'PLUS'
  | 'EQUALS'
  | 'PUNCTUATION'

/**
 * Modes nest: entering one keeps the mode around it, and 'leave' returns to that one. A class
 * body, for example, lies within the class header that opened it.
 */
type Mode =
  | 'initial'
  | 'string'
  | 'backquote'
  | 'generic'
  | 'callbackName'
  | 'callbackArgs'
  | 'classHeader'
  | 'classBody'
  | 'namespaceHeader'
  | 'namespaceBody'

/**
 * The first match is used, so "note for" has to come before "note".
 */
const KEYWORDS: readonly (readonly [word: string, kind: ClassDiagramToken])[] = [
  ['cssClass', 'CSSCLASS'],
  ['callback', 'CALLBACK'],
  ['click', 'CLICK'],
  ['link', 'LINK'],
  ['note for', 'NOTE_FOR'],
  ['note', 'NOTE'],
  ['href', 'HREF'],
]

const LINK_TARGETS = ['_self', '_blank', '_parent', '_top'].map(word => [word, 'LINK_TARGET'] as const)

/**
 * These words are keywords at the top level only. "classDiagram-v2" comes first, because
 * "classDiagram" would match it too and leave "-v2" behind.
 */
const INITIAL_KEYWORDS: readonly (readonly [word: string, kind: ClassDiagramToken])[] = [
  ['classDiagram-v2', 'CLASS_DIAGRAM'],
  ['classDiagram', 'CLASS_DIAGRAM'],
  ['classDef', 'CLASSDEF'],
  ['style', 'STYLE'],
]

/** Symbols that mean the same in several modes. Longer texts come first, because the first match is used. */
const SYMBOL_TOKENS: readonly (readonly [text: string, kind: ClassDiagramToken])[] = [
  ['()', 'LOLLIPOP'],
  ['--', 'LINE'],
  ['..', 'DOTTED_LINE'],
  ['<|', 'EXTENSION'],
  ['|>', 'EXTENSION'],
  ['*', 'COMPOSITION'],
  ['+', 'PLUS'],
  ['=', 'EQUALS'],
  ['%', 'PCT'],
  ['-', 'MINUS'],
  ['.', 'DOT'],
  ['<', 'DEPENDENCY'],
  ['>', 'DEPENDENCY'],
  ['[', 'SQS'],
  [']', 'SQE'],
  ...[..."!#$&',/?\\"].map(char => [char, 'PUNCTUATION'] as const),
]
/**
 * Groups the symbols by first character and keeps their order, so "<" leads to "<|" and then "<".
 */
const SYMBOLS_BY_CHAR = new Map(
  SYMBOL_TOKENS.map(([text]) => [text[0], SYMBOL_TOKENS.filter(([other]) => other[0] === text[0])]),
)

export function lexClassDiagram(text: string): TokenList<ClassDiagramToken> {
  return new ClassLexer(text, 'initial').tokenize()
}

/**
 * Each mode has one rule that tries its alternatives in order. The first one that returns true has
 * taken a token, skipped characters or changed the mode, so the order of the alternatives decides
 * between overlapping ones.
 */
class ClassLexer extends AccessibilityTextLexer<ClassDiagramToken, Mode> {
  private readonly findDirection = createDirectionFinder(this.text)

  /**
   * The token that stands for the end of the text, depending on the mode it is reached in. An
   * unclosed body gives EOF_IN_STRUCT, which sets it apart from a regular end.
   */
  protected readonly endTokens = {
    initial: 'EOF',
    string: 'STR',
    backquote: 'EOF',
    generic: 'GENERICTYPE',
    callbackName: 'CALLBACK_NAME',
    callbackArgs: 'CALLBACK_ARGS',
    ...this.accessibilityTextEndTokens,
    classHeader: 'EOF',
    classBody: 'EOF_IN_STRUCT',
    namespaceHeader: 'EOF',
    namespaceBody: 'EOF_IN_STRUCT',
  } as const

  protected readonly rules: Record<Mode | AccessibilityTextLexerMode, () => boolean> = {
    ...this.accessibilityTextRules,
    initial: () => this.takeInitialToken(),
    // Leaving is tried first, so an empty string "" yields no STR.
    string: () => this.tryLeaveMode('"') || this.takeTokenUntil('STR', /"/g),
    // The text up to the next backquote is taken in one piece, so a keyword counts only where that
    // text starts: "link" in backquotes gives LINK, but "my link" gives one BQUOTE_STR.
    backquote: () =>
      this.enterString() ||
      this.takeKeyword() ||
      this.enterGeneric() ||
      this.tryLeaveMode('`') ||
      this.takeTokenUntil('BQUOTE_STR', /`/g),
    generic: () =>
      this.enterString() ||
      this.takeKeyword() ||
      this.tryLeaveMode('~') ||
      this.takeTokenUntil('GENERICTYPE', /~/g),
    callbackName: () => this.takeCallbackName(),
    // The arguments up to the first ")" become a single token, with their commas and quotes.
    callbackArgs: () => this.tryLeaveMode(')') || this.takeTokenUntil('CALLBACK_ARGS', /\)/g),
    // A line break ends the header. After a class body is closed, this mode is active again until
    // the line ends.
    classHeader: () =>
      this.takeLineBreakOrSkipSpace('NEWLINE', 'leave') ||
      this.closeClassHeader() ||
      this.enterBody('classBody') ||
      this.takeCommonToken(),
    classBody: () => this.takeClassBodyToken(),
    // The "}" isn't consumed here. In "namespace A { namespace B { } }", closing B returns to the
    // header of B, which has to be left before the second "}" can close the body of A.
    namespaceHeader: () =>
      this.takeLineBreakOrSkipSpace('NEWLINE', 'leave') ||
      this.enterBody('namespaceBody') ||
      (this.currentChar === '}' && this.skipCharacters(0, 'leave')) ||
      this.takeNamespaceKeyword() ||
      this.takeCommonToken(),
    // Unlike in the headers, a line break doesn't leave this mode, because a body may have many
    // lines.
    namespaceBody: () =>
      this.takeLineBreakOrSkipSpace('NEWLINE') ||
      (this.currentChar === '}' && this.takeToken('STRUCT_STOP', this.position + 1, 'leave')) ||
      this.takeNamespaceKeyword() ||
      this.takeEdgeState() ||
      (this.startsWithWord('class') && this.takeToken('CLASS', this.position + 5, 'classHeader')) ||
      this.takeCommonToken(),
  }

  // ---- Rules that several modes share

  private enterString(): boolean {
    return this.currentChar === '"' && this.skipCharacters(1, 'string')
  }

  private enterGeneric(): boolean {
    return this.currentChar === '~' && this.skipCharacters(1, 'generic')
  }

  private enterBody(mode: Mode): boolean {
    return this.currentChar === '{' && this.takeToken('STRUCT_START', this.position + 1, mode)
  }

  private takeNamespaceKeyword(): boolean {
    return (
      this.startsWithWord('namespace') && this.takeToken('NAMESPACE', this.position + 9, 'namespaceHeader')
    )
  }

  /**
   * Has to be tried before takeCommonToken, which would take the "[" alone as SQS.
   */
  private takeEdgeState(): boolean {
    return this.startsWith('[*]') && this.takeToken('EDGE_STATE', this.position + 3)
  }

  /**
   * The double brackets have to be tried before the symbols, or "<<" would become two DEPENDENCY
   * tokens.
   */
  private takeKeyword(): boolean {
    if (this.startsWith('<<')) return this.takeToken('ANNOTATION_START', this.position + 2)
    if (this.startsWith('>>')) return this.takeToken('ANNOTATION_END', this.position + 2)
    return this.takeOneOf(KEYWORDS)
  }

  private takeOneOf(keywords: typeof KEYWORDS): boolean {
    const { currentChar } = this
    const found = keywords.find(([word]) => word[0] === currentChar && this.startsWithWord(word))
    return found !== undefined && this.takeToken(found[1], this.position + found[0].length)
  }

  /**
   * Returns false if nothing fits, so that a mode can put its own fallback after it, as
   * takeInitialToken does for a lone colon.
   */
  private takeCommonToken(): boolean {
    const { currentChar, text, position } = this
    if (this.takeKeyword() || this.enterString() || this.enterGeneric()) return true
    if (currentChar === '`') return this.skipCharacters(1, 'backquote')
    if (currentChar === ':')
      return this.takeLabel() || (this.startsWith(':::') && this.takeToken('STYLE_SEPARATOR', position + 3))
    const symbol = SYMBOLS_BY_CHAR.get(currentChar)?.find(([symbolText]) => this.startsWith(symbolText))
    if (symbol) return this.takeToken(symbol[1], position + symbol[0].length)
    const code = text.charCodeAt(position)
    // Letters outside the word characters are taken one at a time, so a name such as "类型" arrives
    // as two tokens.
    if (!isWordChar(code)) return isUnicodeLetter(code) && this.takeToken('UNICODE_TEXT', position + 1)
    // A separate "o" is the diamond in "A o-- B", while "order" goes on to become ALPHA.
    if (this.startsWithWord('o')) return this.takeToken('AGGREGATION', position + 1)
    // Link targets consist of word characters too, so they have to be tried before ALPHA.
    return this.takeOneOf(LINK_TARGETS) || this.takeToken('ALPHA', this.endOfMatch(/\w+/y))
  }

  private takeLabel(): boolean {
    // The token includes the colon, and needs at least one character after it that isn't a colon,
    // semicolon or line break. ":::" therefore fails here and can become STYLE_SEPARATOR.
    const end = this.endOfMatch(/:[^:;\n]+/y)
    return end >= 0 && this.takeToken('LABEL', end)
  }

  // ---- Rules of a single mode

  private takeInitialToken(): boolean {
    // Directions come first, because their words would otherwise be read as ordinary names.
    const direction = this.findDirection(this.position)
    if (direction)
      return this.takeToken(`direction_${direction.word.toLowerCase()}` as ClassDiagramToken, direction.end)
    if (this.takeLineBreakOrSkipSpace('NEWLINE')) return true
    // Has to be tried before the symbols, which would read the two characters as PCT.
    if (this.startsWith('%%')) return this.skipToLineEnd()
    if (this.takeAccessibilityTextStart() || this.takeOneOf(INITIAL_KEYWORDS)) return true
    const { currentChar, position } = this
    // The space after "call" is required, so "callback" isn't caught here and reaches the
    // keywords. skipCharacters takes a count, hence the subtraction of the position.
    if (this.startsWith('call') && isSpaceChar(this.text.charCodeAt(position + 4)))
      return this.skipCharacters(skipWhiteSpace(this.text, position + 4) - position, 'callbackName')
    if (this.startsWithWord('class')) return this.takeToken('CLASS', position + 5, 'classHeader')
    if (this.takeEdgeState() || this.takeNamespaceKeyword()) return true
    // At the top level, "," and "#" have tokens of their own. takeCommonToken would turn both into
    // PUNCTUATION, so they are handled before it.
    if (currentChar === ',') return this.takeToken('COMMA', position + 1)
    if (currentChar === '#') return this.takeToken('BRKT', position + 1)
    // Reached by a colon that starts neither a label nor ":::", such as one directly before a line
    // break.
    return this.takeCommonToken() || (currentChar === ':' && this.takeToken('COLON', position + 1))
  }

  private takeCallbackName(): boolean {
    if (this.currentChar !== '(') return this.takeTokenUntil('CALLBACK_NAME', /\(/g)
    const next = skipWhiteSpace(this.text, this.position + 1)
    // Empty parentheses, with or without spaces in them, are skipped as a whole and give no
    // CALLBACK_ARGS.
    if (this.text[next] === ')') return this.skipCharacters(next + 1 - this.position, 'leave')
    // The name mode is left before the argument mode starts, so the ")" leads straight back to the
    // mode around the call.
    this.skipCharacters(1, 'leave')
    return this.skipCharacters(0, 'callbackArgs')
  }

  /** A "}" in a class header also ends the namespace that contains the class. */
  private closeClassHeader(): boolean {
    if (this.currentChar !== '}') return false
    // In "namespace N { class A }", this leaves the class header, and the empty skip after it
    // leaves the namespace body. One token closes both.
    this.takeToken('STRUCT_STOP', this.position + 1, 'leave')
    return this.skipCharacters(0, 'leave')
  }

  private takeClassBodyToken(): boolean {
    const { currentChar, position } = this
    // Quotes are recognized only where a member would start. Within a member they are part of its
    // text, which runs up to a brace or line break.
    if (this.enterString()) return true
    if (currentChar === '}') return this.takeToken('STRUCT_STOP', position + 1, 'leave')
    if (this.takeEdgeState()) return true
    // The mode doesn't change here, so a "{" within a body doesn't open another level, and the
    // next "}" ends the body.
    if (currentChar === '{') return this.takeToken('OPEN_IN_STRUCT', position + 1)
    return currentChar === '\n' ? this.skipCharacters(1) : this.takeTokenUntil('MEMBER', /[{}\n]/g)
  }
}
