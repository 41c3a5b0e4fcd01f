// Cuts the text of a class diagram into tokens.
import { AccessibleTextLexer, type AccessibleTextMode } from '../../reading/accessibleTextLexer.ts'
import { isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { isUnicodeLetter } from '../../reading/letters.ts'
import { type AccessibleTextKind, createDirectionFinder, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** As error messages name them. */
export type ClassToken =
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
  | AccessibleTextKind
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

const KEYWORDS: readonly (readonly [word: string, kind: ClassToken])[] = [
  ['cssClass', 'CSSCLASS'],
  ['callback', 'CALLBACK'],
  ['click', 'CLICK'],
  ['link', 'LINK'],
  ['note for', 'NOTE_FOR'],
  ['note', 'NOTE'],
  ['href', 'HREF'],
]

const LINK_TARGETS = ['_self', '_blank', '_parent', '_top'].map(word => [word, 'LINK_TARGET'] as const)

const INITIAL_KEYWORDS: readonly (readonly [word: string, kind: ClassToken])[] = [
  ['classDiagram-v2', 'CLASS_DIAGRAM'],
  ['classDiagram', 'CLASS_DIAGRAM'],
  ['classDef', 'CLASSDEF'],
  ['style', 'STYLE'],
]

/** Longer ones first. What they stand for is the same everywhere. */
const SIGNS: readonly (readonly [text: string, kind: ClassToken])[] = [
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
const SIGNS_BY_CHAR = new Map(
  SIGNS.map(([text]) => [text[0], SIGNS.filter(([other]) => other[0] === text[0])]),
)

export function lexClassDiagram(text: string): TokenList<ClassToken> {
  return new ClassLexer(text, 'initial').run()
}

class ClassLexer extends AccessibleTextLexer<ClassToken, Mode> {
  private readonly findDirection = createDirectionFinder(this.text)

  protected readonly closing = {
    initial: 'EOF',
    string: 'STR',
    backquote: 'EOF',
    generic: 'GENERICTYPE',
    callbackName: 'CALLBACK_NAME',
    callbackArgs: 'CALLBACK_ARGS',
    ...this.accessibleTextClosing,
    classHeader: 'EOF',
    classBody: 'EOF_IN_STRUCT',
    namespaceHeader: 'EOF',
    namespaceBody: 'EOF_IN_STRUCT',
  } as const

  protected readonly rules: Record<Mode | AccessibleTextMode, () => boolean> = {
    ...this.accessibleTextRules,
    initial: () => this.initial(),
    string: () => this.skipAndLeave('"') || this.upTo('STR', /"/g),
    backquote: () =>
      this.openString() ||
      this.keyword() ||
      this.openGeneric() ||
      this.skipAndLeave('`') ||
      this.upTo('BQUOTE_STR', /`/g),
    generic: () =>
      this.openString() || this.keyword() || this.skipAndLeave('~') || this.upTo('GENERICTYPE', /~/g),
    callbackName: () => this.callbackName(),
    callbackArgs: () => this.skipAndLeave(')') || this.upTo('CALLBACK_ARGS', /\)/g),
    classHeader: () =>
      this.lineBreakOrSpace('NEWLINE', 'leave') ||
      this.closeClassHeader() ||
      this.openBody('classBody') ||
      this.shared(),
    classBody: () => this.classBody(),
    namespaceHeader: () =>
      this.lineBreakOrSpace('NEWLINE', 'leave') ||
      this.openBody('namespaceBody') ||
      (this.char === '}' && this.skip(0, 'leave')) ||
      this.namespace() ||
      this.shared(),
    namespaceBody: () =>
      this.lineBreakOrSpace('NEWLINE') ||
      (this.char === '}' && this.take('STRUCT_STOP', this.at + 1, 'leave')) ||
      this.namespace() ||
      this.edgeState() ||
      (this.isWord('class') && this.take('CLASS', this.at + 5, 'classHeader')) ||
      this.shared(),
  }

  // ---- What several modes share

  private openString(): boolean {
    return this.char === '"' && this.skip(1, 'string')
  }

  private openGeneric(): boolean {
    return this.char === '~' && this.skip(1, 'generic')
  }

  private openBody(mode: Mode): boolean {
    return this.char === '{' && this.take('STRUCT_START', this.at + 1, mode)
  }

  private namespace(): boolean {
    return this.isWord('namespace') && this.take('NAMESPACE', this.at + 9, 'namespaceHeader')
  }

  private edgeState(): boolean {
    return this.starts('[*]') && this.take('EDGE_STATE', this.at + 3)
  }

  private keyword(): boolean {
    if (this.starts('<<')) return this.take('ANNOTATION_START', this.at + 2)
    if (this.starts('>>')) return this.take('ANNOTATION_END', this.at + 2)
    return this.oneOf(KEYWORDS)
  }

  private oneOf(keywords: typeof KEYWORDS): boolean {
    const { char } = this
    const found = keywords.find(([word]) => word[0] === char && this.isWord(word))
    return found !== undefined && this.take(found[1], this.at + found[0].length)
  }

  private shared(): boolean {
    const { char, text, at } = this
    if (this.keyword() || this.openString() || this.openGeneric()) return true
    if (char === '`') return this.skip(1, 'backquote')
    if (char === ':') return this.label() || (this.starts(':::') && this.take('STYLE_SEPARATOR', at + 3))
    const sign = SIGNS_BY_CHAR.get(char)?.find(([written]) => this.starts(written))
    if (sign) return this.take(sign[1], at + sign[0].length)
    const code = text.charCodeAt(at)
    if (!isWordChar(code)) return isUnicodeLetter(code) && this.take('UNICODE_TEXT', at + 1)
    if (this.isWord('o')) return this.take('AGGREGATION', at + 1)
    return this.oneOf(LINK_TARGETS) || this.take('ALPHA', this.match(/\w+/y))
  }

  private label(): boolean {
    const end = this.match(/:[^:;\n]+/y)
    return end >= 0 && this.take('LABEL', end)
  }

  // ---- The modes that have more to decide

  private initial(): boolean {
    const direction = this.findDirection(this.at)
    if (direction) return this.take(`direction_${direction.word.toLowerCase()}` as ClassToken, direction.end)
    if (this.lineBreakOrSpace('NEWLINE')) return true
    if (this.starts('%%')) return this.skipCommentText()
    if (this.accessibleText() || this.oneOf(INITIAL_KEYWORDS)) return true
    const { char, at } = this
    if (this.starts('call') && isSpaceChar(this.text.charCodeAt(at + 4)))
      return this.skip(skipSpace(this.text, at + 4) - at, 'callbackName')
    if (this.isWord('class')) return this.take('CLASS', at + 5, 'classHeader')
    if (this.edgeState() || this.namespace()) return true
    if (char === ',') return this.take('COMMA', at + 1)
    if (char === '#') return this.take('BRKT', at + 1)
    return this.shared() || (char === ':' && this.take('COLON', at + 1))
  }

  private callbackName(): boolean {
    if (this.char !== '(') return this.upTo('CALLBACK_NAME', /\(/g)
    const next = skipSpace(this.text, this.at + 1)
    if (this.text[next] === ')') return this.skip(next + 1 - this.at, 'leave')
    this.skip(1, 'leave')
    return this.skip(0, 'callbackArgs')
  }

  /** Ends the body in which the class stands, too. */
  private closeClassHeader(): boolean {
    if (this.char !== '}') return false
    this.take('STRUCT_STOP', this.at + 1, 'leave')
    return this.skip(0, 'leave')
  }

  private classBody(): boolean {
    const { char, at } = this
    if (this.openString()) return true
    if (char === '}') return this.take('STRUCT_STOP', at + 1, 'leave')
    if (this.edgeState()) return true
    if (char === '{') return this.take('OPEN_IN_STRUCT', at + 1)
    return char === '\n' ? this.skip(1) : this.upTo('MEMBER', /[{}\n]/g)
  }
}
