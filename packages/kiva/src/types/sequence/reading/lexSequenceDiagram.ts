// Splits sequence diagrams into tokens. The meaning of a character depends on its statement, because arrows can begin
// inside words. The lexer never throws: the list ends at an error, and the parser reports it there.
import { isBlankChar, isDigitChar, isSpaceChar, isWordChar } from '../../../reading/characters.ts'
import { parseAccDescr } from '../../../reading/textScanning.ts'
import type { TokenList } from '../../../reading/tokenCursor.ts'
import { ARROW_START_CHARS, findArrowAt, type SequenceDiagramToken } from './tokens.ts'

// ---- Character classes

const NAME_START = 1
const NAME_PART = 2
const ID_CHAR = 4
const NAME_CHAR = 8
const TEXT_CHAR = 16
const WORD_START = 32

const BLANKS = '\t\n\v\f\r '

/** The ASCII characters that don't belong to a character class, for each class. All other characters belong to it. */
const EXCLUDED_CHARS: readonly (readonly [bit: number, chars: string])[] = [
  [NAME_START, '\n()+,-/:;<>\\'],
  [NAME_PART, '\n+,-:;<>'],
  [ID_CHAR, `${BLANKS},:;<>@`],
  [NAME_CHAR, '\n,:;<>@'],
  [TEXT_CHAR, '\n#;'],
  [WORD_START, `${BLANKS}()+,-/:;<>\\`],
]

const ALL_CLASSES = 63
const CHAR_CLASSES = new Uint8Array(128).fill(ALL_CLASSES)
for (const [bit, chars] of EXCLUDED_CHARS) for (const char of chars) CHAR_CLASSES[char.charCodeAt(0)]! &= ~bit

function hasCharClass(code: number, bit: number): boolean {
  if (code < 128) return (CHAR_CLASSES[code]! & bit) !== 0
  return (bit & (ID_CHAR | WORD_START)) === 0 || !isSpaceChar(code)
}

// ---- Keywords

interface Keyword {
  /** In lower case. */
  word: string
  token: SequenceDiagramToken
  /** How to read the rest of the line. */
  nextMode?: 'name' | 'line'
  /** The word is only a keyword if a space and another word follow. Otherwise, it is a name. */
  needsWordAfter?: true
}

const KEYWORDS: readonly Keyword[] = [
  { word: 'actor', token: 'participant_actor', nextMode: 'name' },
  { word: 'alt', token: 'alt', nextMode: 'line' },
  { word: 'and', token: 'and', nextMode: 'line' },
  { word: 'activate', token: 'activate', nextMode: 'name' },
  { word: 'autonumber', token: 'autonumber' },
  { word: 'box', token: 'box', nextMode: 'line' },
  { word: 'break', token: 'break', nextMode: 'line' },
  { word: 'create', token: 'create' },
  { word: 'critical', token: 'critical', nextMode: 'line' },
  { word: 'destroy', token: 'destroy', nextMode: 'name' },
  { word: 'details', token: 'details', needsWordAfter: true },
  { word: 'deactivate', token: 'deactivate', nextMode: 'name' },
  { word: 'else', token: 'else', nextMode: 'line' },
  { word: 'end', token: 'end' },
  { word: 'loop', token: 'loop', nextMode: 'line' },
  { word: 'left of', token: 'left_of' },
  { word: 'links', token: 'links', needsWordAfter: true },
  { word: 'link', token: 'link', needsWordAfter: true },
  { word: 'note', token: 'note' },
  { word: 'opt', token: 'opt', nextMode: 'line' },
  { word: 'option', token: 'option', nextMode: 'line' },
  { word: 'over', token: 'over' },
  { word: 'off', token: 'off' },
  { word: 'participant', token: 'participant', nextMode: 'name' },
  { word: 'par', token: 'par', nextMode: 'line' },
  { word: 'par_over', token: 'par_over', nextMode: 'line' },
  { word: 'properties', token: 'properties', needsWordAfter: true },
  { word: 'rect', token: 'rect', nextMode: 'line' },
  { word: 'right of', token: 'right_of' },
  { word: 'sequencediagram', token: 'SD' },
]

const keywordsByLetter = new Map<number, Keyword[]>()
for (const keyword of KEYWORDS) {
  const letter = keyword.word.charCodeAt(0)
  keywordsByLetter.set(letter, [...(keywordsByLetter.get(letter) ?? []), keyword])
}

const LOWER_CASE_BIT = 32
const isLetter = (code: number) => code >= 97 && code <= 122

/** Whether the text contains `word` at this offset, in upper or lower case. `word` itself must be in lower case. */
function hasWordAt(text: string, offset: number, word: string): boolean {
  for (let index = 0; index < word.length; index++) {
    const expectedCode = word.charCodeAt(index)
    const actualCode = text.charCodeAt(offset + index)
    if (
      actualCode !== expectedCode &&
      !(isLetter(expectedCode) && (actualCode | LOWER_CASE_BIT) === expectedCode)
    )
      return false
  }
  return true
}

// ---- The lexer

/** Determines how the text at the current position is read. */
type Mode =
  | 'statement'
  /** After "participant" and other keywords that are followed by a name. */
  | 'name'
  /** After a name. The keyword "as" and an alias may follow. */
  | 'alias'
  /** The text after a block's keyword, or an alias. */
  | 'line'
  /** In the braces after a participant's name. */
  | 'config'

export function lexSequence(text: string): TokenList<SequenceDiagramToken> {
  return new SequenceLexer(text).read()
}

class SequenceLexer {
  private readonly text: string
  private readonly tokens: TokenList<SequenceDiagramToken> = { kinds: [], texts: [], starts: [] }
  private position = 0
  private mode: Mode = 'statement'
  private readonly outerModes: Mode[] = []
  private nextLineEnd = -1

  constructor(text: string) {
    this.text = text
  }

  read(): TokenList<SequenceDiagramToken> {
    while (this.position < this.text.length)
      if (!this.readToken()) {
        this.add('INVALID', this.position)
        return this.tokens
      }
    if (this.mode === 'statement' || this.mode === 'alias') this.add('NEWLINE', this.position)
    else if (this.mode === 'line') this.add('restOfLine', this.position)
    this.add('$end', this.position)
    return this.tokens
  }

  /** Reads at least one character or leaves the current mode. Returns false if no token fits. */
  private readToken(): boolean {
    if (this.mode === 'statement') return this.readStatement()
    if (this.mode === 'config') return this.readConfig()
    if (this.skipLineBlanks() || this.skipComment()) return true
    if (this.mode === 'name') return this.readName()
    if (this.mode === 'alias') return this.readAlias()
    this.add('restOfLine', this.endOfText(this.position))
    this.leaveMode()
    return true
  }

  private readStatement(): boolean {
    const { text, position } = this
    const char = text[position]!
    const code = text.charCodeAt(position)
    if (char === '\n') {
      let end = position + 1
      while (text[end] === '\n') end++
      this.add('NEWLINE', end)
    } else if (isSpaceChar(code)) this.position = this.skipBlanks(position + 1)
    else if (this.skipComment()) return true
    else if (this.readNumber(code) || this.readKeyword(code)) return true
    else if (char === ',') this.add(',', position + 1)
    else if (char === ';') this.add('NEWLINE', position + 1)
    else if (hasCharClass(code, NAME_START)) this.readUndeclaredName()
    else this.readSymbol(char)
    return true
  }

  private readSymbol(char: string): void {
    const { text, position } = this
    const [spelling, arrow] = (ARROW_START_CHARS.includes(char) && findArrowAt(text, position)) || []
    if (spelling !== undefined) this.add(arrow!, position + spelling.length)
    else if (char === '-' || char === '+') this.add(char, position + 1)
    else if (char === ':') this.add('TXT', this.endOfText(position + 1))
    else if (char === '(' && text[position + 1] === ')') this.add('()', position + 2)
    else this.add('STRAY', position + 1)
  }

  /**
   * Reads a number with up to two decimal places. A space or line feed has to follow. Otherwise, the digits are the
   * beginning of a name.
   */
  private readNumber(code: number): boolean {
    if (!isDigitChar(code) && code !== 46) return false
    const { text, position } = this
    const isDigitAt = (offset: number) => isDigitChar(text.charCodeAt(offset))
    let end = position
    while (isDigitAt(end)) end++
    if (text[end] === '.' && isDigitAt(end + 1)) end += isDigitAt(end + 2) ? 3 : 2
    if (end === position || (text[end] !== ' ' && text[end] !== '\n')) return false
    this.add('NUM', end)
    return true
  }

  private readKeyword(code: number): boolean {
    const { text, position } = this
    const letter = code | LOWER_CASE_BIT
    if (code >= 128 || !isLetter(letter)) return false
    if (letter === 97 && this.readAccessibilityText()) return true
    if (letter === 116) return this.readTitle()
    for (const { word, token, nextMode, needsWordAfter } of keywordsByLetter.get(letter) ?? []) {
      if (!hasWordAt(text, position, word)) continue
      const end = position + word.length
      if (needsWordAfter ? !this.isBeforeWord(end) : isWordChar(text.charCodeAt(end))) continue
      this.add(token, end)
      if (nextMode) this.enterMode(nextMode)
      return true
    }
    return false
  }

  private isBeforeWord(offset: number): boolean {
    let end = offset
    while (isBlankChar(this.text.charCodeAt(end))) end++
    return end > offset && end < this.text.length && hasCharClass(this.text.charCodeAt(end), WORD_START)
  }

  private readAccessibilityText(): boolean {
    const end = parseAccDescr(this.text, this.position, this.tokens)
    const isRead = end > this.position
    this.position = end
    // Without a closing brace, the description would contain all messages after it, so report an error.
    const { kinds, texts } = this.tokens
    if (isRead && kinds.at(-1) === 'acc_descr_multiline_value' && texts.at(-1) === '')
      this.add('INVALID', end)
    return isRead
  }

  /** "title" without a text is ignored. If a letter follows directly, it is the beginning of a name. */
  private readTitle(): boolean {
    const { text, position } = this
    if (!hasWordAt(text, position, 'title')) return false
    const isLegacy = text[position + 5] === ':'
    const keywordEnd = position + (isLegacy ? 6 : 5)
    this.position = keywordEnd
    this.skipLineBlanks()
    if (this.position >= text.length || text[this.position] === '\n') return true
    this.position = position
    const isBlank = isSpaceChar(text.charCodeAt(keywordEnd)) && text[keywordEnd] !== '\r'
    if (!isBlank) return false
    const end = this.endOfText(keywordEnd + 1)
    if (end === keywordEnd + 1) return false
    this.add(isLegacy ? 'legacy_title' : 'title', end)
    return true
  }

  /**
   * Reads the name of a participant at the start of a message. The name ends before an arrow or a "()". It may contain
   * single dashes.
   */
  private readUndeclaredName(): void {
    const { text } = this
    let end = this.endOfRun(NAME_START, this.position + 1)
    while (end < text.length && !this.isArrowAhead(end)) {
      const next = text[end] === '-' ? end + 1 : end
      if (next >= text.length || !hasCharClass(text.charCodeAt(next), NAME_PART)) break
      end = this.endOfRun(NAME_PART, next)
    }
    this.addTrimmed('ACTOR', end)
  }

  /**
   * Whether a "()" or an arrow begins at this offset. Arrows such as "->" need no check, because names can't contain
   * "<" or ">" anyway.
   */
  private isArrowAhead(offset: number): boolean {
    const [first, second, third] = [this.text[offset], this.text[offset + 1], this.text[offset + 2]]
    if (first === '-') {
      if (second === '|') return third === '\\' || third === '/'
      return second !== undefined && 'xX)\\/-'.includes(second)
    }
    if (first === '/' || first === '\\') return (second === '|' || second === first) && third === '-'
    return first === '(' && second === ')'
  }

  /** A declared name extends to the end of the line, unless an alias follows its first word. */
  private readName(): boolean {
    const { text, position } = this
    if (text[position] === '@' && text[position + 1] === '{') {
      this.add('CONFIG_START', position + 2)
      this.enterMode('config')
      return true
    }
    const wordEnd = this.endOfRun(ID_CHAR, position)
    if (wordEnd > position) {
      const next = this.skipBlanks(wordEnd)
      if (text.startsWith('@{', next)) {
        this.add('ACTOR', wordEnd)
        return true
      }
      if (next > wordEnd && this.isAliasAt(next)) {
        this.add('ACTOR', wordEnd)
        this.enterMode('alias')
        return true
      }
    }
    const end = this.endOfRun(NAME_CHAR, wordEnd)
    const after = text[end]
    // Only a line end or ";" may follow a name. Any other character is only allowed in a comment, so look for a "#"
    // before it, where the name ends.
    const endsStatement = after === undefined || after === '\n' || after === ';'
    const nameEnd = endsStatement ? end : position + text.slice(position, end).lastIndexOf('#')
    if (nameEnd > position) this.addTrimmed('ACTOR', nameEnd)
    else if (after === '<') this.add('STRAY', this.endOfLine())
    else if (text[position] === '\n') return false
    else this.addTrimmed('STRAY', this.endOfLine())
    this.leaveMode()
    return true
  }

  private isAliasAt(offset: number): boolean {
    return hasWordAt(this.text, offset, 'as') && isSpaceChar(this.text.charCodeAt(offset + 2))
  }

  private readAlias(): boolean {
    // Leave "alias" mode, and the "name" mode around it.
    this.leaveMode()
    this.leaveMode()
    if (hasWordAt(this.text, this.position, 'as') && !isWordChar(this.text.charCodeAt(this.position + 2))) {
      this.add('AS', this.position + 2)
      this.enterMode('line')
    } else this.add('NEWLINE', this.position)
    return true
  }

  private readConfig(): boolean {
    const { text, position } = this
    if (text[position] !== '}') {
      const close = text.indexOf('}', position)
      this.add('CONFIG_CONTENT', close < 0 ? text.length : close)
      return true
    }
    this.add('CONFIG_END', position + 1)
    this.leaveMode()
    const next = this.skipBlanks(this.position)
    if (next > this.position && this.isAliasAt(next)) this.enterMode('alias')
    else this.leaveMode()
    return true
  }

  // ---- Shared steps

  private add(kind: SequenceDiagramToken, end: number): void {
    this.tokens.kinds.push(kind)
    this.tokens.texts.push(this.text.slice(this.position, end))
    this.tokens.starts.push(this.position)
    this.position = end
  }

  private addTrimmed(kind: SequenceDiagramToken, end: number): void {
    this.add(kind, end)
    const last = this.tokens.texts.length - 1
    this.tokens.texts[last] = this.tokens.texts[last]!.trim()
  }

  private enterMode(mode: Mode): void {
    this.outerModes.push(this.mode)
    this.mode = mode
  }

  private leaveMode(): void {
    this.mode = this.outerModes.pop() ?? this.mode
  }

  /**
   * Returns the end of the characters at `from` that belong to a character class. `bit` is the class, such as
   * `NAME_PART`.
   */
  private endOfRun(bit: number, from: number): number {
    let end = from
    while (end < this.text.length && hasCharClass(this.text.charCodeAt(end), bit)) end++
    return end
  }

  /**
   * Returns the end of the message, title or other text that starts at `from`. After a "#", a semicolon only ends the
   * text at the end of the line, so that "C# service; then restart" isn't an error.
   */
  private endOfText(from: number): number {
    let end = this.endOfRun(TEXT_CHAR, from)
    let hasHash = false
    while (this.isHashInText(end) || (hasHash && this.isSemicolonInLine(end))) {
      hasHash = true
      end = this.endOfRun(TEXT_CHAR, end + 1)
    }
    return end
  }

  private isSemicolonInLine(offset: number): boolean {
    const { text } = this
    if (text[offset] !== ';') return false
    let next = offset + 1
    while (isBlankChar(text.charCodeAt(next))) next++
    return next < text.length && !'\n#'.includes(text[next]!)
  }

  /** Whether a "#" at this offset belongs to the text around it, as in "Issue #12" and "C#". */
  private isHashInText(offset: number): boolean {
    const { text } = this
    if (text[offset] !== '#') return false
    return isDigitChar(text.charCodeAt(offset + 1)) || isLetter(text.charCodeAt(offset - 1) | LOWER_CASE_BIT)
  }

  /** Returns the end of the white space that starts at `from`. Line feeds count as white space. */
  private skipBlanks(from: number): number {
    let end = from
    while (isSpaceChar(this.text.charCodeAt(end))) end++
    return end
  }

  private skipLineBlanks(): boolean {
    const from = this.position
    while (this.text[this.position] !== '\n' && isSpaceChar(this.text.charCodeAt(this.position)))
      this.position++
    return this.position > from
  }

  /**
   * "#" begins a comment, except in texts such as "#1 priority". "%" only does so in "statement" mode, and not before
   * "{", which begins a directive.
   */
  private skipComment(): boolean {
    const { text, position, mode } = this
    const isComment =
      text[position] === '#'
        ? mode !== 'line' || this.isColorExpected() || !this.isHashInText(position)
        : text[position] === '%' && mode === 'statement' && text[position + 1] !== '{'
    if (isComment) this.position = this.endOfLine()
    return isComment
  }

  /** After "box" and "rect", "#112233" is a color. Only names and functions are supported there. */
  private isColorExpected(): boolean {
    const keyword = this.tokens.kinds.at(-1)
    return keyword === 'box' || keyword === 'rect'
  }

  private endOfLine(): number {
    if (this.nextLineEnd < this.position) {
      const index = this.text.indexOf('\n', this.position)
      this.nextLineEnd = index < 0 ? this.text.length : index
    }
    return this.nextLineEnd
  }
}
