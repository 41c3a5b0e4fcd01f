// Cuts the text of a sequence diagram into tokens. Names may hold blanks and dashes, and arrows begin inside words, so
// what a character means depends on the statement it stands in. The lexer never fails: where it can't go on it ends
// the list, and the parser says so when it gets there.
import { isBlankChar, isDigitChar, isSpaceChar, isWordChar } from '../../../reading/characters.ts'
import { parseAccDescr } from '../../../reading/statements.ts'
import type { TokenList } from '../../../reading/tokenCursor.ts'
import { ARROW_STARTS, arrowAt, type SequenceToken } from './tokens.ts'

// ---- What a character may be

const NAME_START = 1
const NAME_PART = 2
const ID_CHAR = 4
const NAME_CHAR = 8
const TEXT_CHAR = 16
const WORD_START = 32

const BLANKS = '\t\n\v\f\r '

/** The ASCII characters that are none of a class. */
const EXCLUDED: readonly (readonly [bit: number, chars: string])[] = [
  [NAME_START, '\n()+,-/:;<>\\'],
  [NAME_PART, '\n+,-:;<>'],
  [ID_CHAR, `${BLANKS},:;<>@`],
  [NAME_CHAR, '\n,:;<>@'],
  [TEXT_CHAR, '\n#;'],
  [WORD_START, `${BLANKS}()+,-/:;<>\\`],
]

const EVERY_CLASS = 63
const CHAR_CLASSES = new Uint8Array(128).fill(EVERY_CLASS)
for (const [bit, chars] of EXCLUDED) for (const char of chars) CHAR_CLASSES[char.charCodeAt(0)]! &= ~bit

function hasCharClass(code: number, bit: number): boolean {
  if (code < 128) return (CHAR_CLASSES[code]! & bit) !== 0
  return (bit & (ID_CHAR | WORD_START)) === 0 || !isSpaceChar(code)
}

// ---- Keywords

interface Keyword {
  /** In lower case. */
  word: string
  token: SequenceToken
  /** What the rest of the line is. */
  follows?: 'name' | 'line'
  /** Counts only with a blank and a word after it; else it is a name. */
  spaced?: true
}

const KEYWORDS: readonly Keyword[] = [
  { word: 'actor', token: 'participant_actor', follows: 'name' },
  { word: 'alt', token: 'alt', follows: 'line' },
  { word: 'and', token: 'and', follows: 'line' },
  { word: 'activate', token: 'activate', follows: 'name' },
  { word: 'autonumber', token: 'autonumber' },
  { word: 'box', token: 'box', follows: 'line' },
  { word: 'break', token: 'break', follows: 'line' },
  { word: 'create', token: 'create' },
  { word: 'critical', token: 'critical', follows: 'line' },
  { word: 'destroy', token: 'destroy', follows: 'name' },
  { word: 'details', token: 'details', spaced: true },
  { word: 'deactivate', token: 'deactivate', follows: 'name' },
  { word: 'else', token: 'else', follows: 'line' },
  { word: 'end', token: 'end' },
  { word: 'loop', token: 'loop', follows: 'line' },
  { word: 'left of', token: 'left_of' },
  { word: 'links', token: 'links', spaced: true },
  { word: 'link', token: 'link', spaced: true },
  { word: 'note', token: 'note' },
  { word: 'opt', token: 'opt', follows: 'line' },
  { word: 'option', token: 'option', follows: 'line' },
  { word: 'over', token: 'over' },
  { word: 'off', token: 'off' },
  { word: 'participant', token: 'participant', follows: 'name' },
  { word: 'par', token: 'par', follows: 'line' },
  { word: 'par_over', token: 'par_over', follows: 'line' },
  { word: 'properties', token: 'properties', spaced: true },
  { word: 'rect', token: 'rect', follows: 'line' },
  { word: 'right of', token: 'right_of' },
  { word: 'sequencediagram', token: 'SD' },
]

const keywordsByLetter = new Map<number, Keyword[]>()
for (const keyword of KEYWORDS) {
  const letter = keyword.word.charCodeAt(0)
  keywordsByLetter.set(letter, [...(keywordsByLetter.get(letter) ?? []), keyword])
}

const LOWER_CASE = 32
const isLetter = (code: number) => code >= 97 && code <= 122

/** `word` is in lower case; the text may write its letters either way. */
function spells(text: string, offset: number, word: string): boolean {
  for (let at = 0; at < word.length; at++) {
    const wanted = word.charCodeAt(at)
    const found = text.charCodeAt(offset + at)
    if (found !== wanted && !(isLetter(wanted) && (found | LOWER_CASE) === wanted)) return false
  }
  return true
}

// ---- The lexer

/** What the text at the cursor belongs to. */
type Place =
  | 'statement'
  /** After "participant" and other words that a name follows. */
  | 'name'
  /** Where "as" may stand. */
  | 'alias'
  /** The words behind a block's keyword, or an alias. */
  | 'line'
  /** In the braces behind a participant's name. */
  | 'config'

export function lexSequence(text: string): TokenList<SequenceToken> {
  return new SequenceLexer(text).read()
}

class SequenceLexer {
  private readonly text: string
  private readonly tokens: TokenList<SequenceToken> = { kinds: [], texts: [], starts: [] }
  private at = 0
  private place: Place = 'statement'
  private readonly around: Place[] = []
  private nextLineEnd = -1

  constructor(text: string) {
    this.text = text
  }

  read(): TokenList<SequenceToken> {
    while (this.at < this.text.length)
      if (!this.step()) {
        this.add('INVALID', this.at)
        return this.tokens
      }
    if (this.place === 'statement' || this.place === 'alias') this.add('NEWLINE', this.at)
    else if (this.place === 'line') this.add('restOfLine', this.at)
    this.add('$end', this.at)
    return this.tokens
  }

  /** Reads at least one character or leaves the place that it is in. False where nothing fits. */
  private step(): boolean {
    if (this.place === 'statement') return this.readStatement()
    if (this.place === 'config') return this.readConfig()
    if (this.skipLineBlanks() || this.skipComment()) return true
    if (this.place === 'name') return this.readName()
    if (this.place === 'alias') return this.readAlias()
    this.add('restOfLine', this.runOf(TEXT_CHAR, this.at))
    this.leave()
    return true
  }

  private readStatement(): boolean {
    const { text, at } = this
    const char = text[at]!
    const code = text.charCodeAt(at)
    if (char === '\n') {
      let end = at + 1
      while (text[end] === '\n') end++
      this.add('NEWLINE', end)
    } else if (isSpaceChar(code)) this.at = this.skipBlanks(at + 1)
    else if (this.skipComment()) return true
    else if (this.readNumber(code) || this.readKeyword(code)) return true
    else if (char === ',') this.add(',', at + 1)
    else if (char === ';') this.add('NEWLINE', at + 1)
    else if (hasCharClass(code, NAME_START)) this.readUndeclaredName()
    else this.readSign(char)
    return true
  }

  private readSign(char: string): void {
    const { text, at } = this
    const [spelling, arrow] = (ARROW_STARTS.includes(char) && arrowAt(text, at)) || []
    if (spelling !== undefined) this.add(arrow!, at + spelling.length)
    else if (char === '-' || char === '+') this.add(char, at + 1)
    else if (char === ':') this.add('TXT', this.runOf(TEXT_CHAR, at + 1))
    else if (char === '(' && text[at + 1] === ')') this.add('()', at + 2)
    else this.add('STRAY', at + 1)
  }

  /** Up to two digits after the point. Digits before anything but a blank begin a name. */
  private readNumber(code: number): boolean {
    if (!isDigitChar(code) && code !== 46) return false
    const { text, at } = this
    const isDigitAt = (offset: number) => isDigitChar(text.charCodeAt(offset))
    let end = at
    while (isDigitAt(end)) end++
    if (text[end] === '.' && isDigitAt(end + 1)) end += isDigitAt(end + 2) ? 3 : 2
    if (end === at || (text[end] !== ' ' && text[end] !== '\n')) return false
    this.add('NUM', end)
    return true
  }

  private readKeyword(code: number): boolean {
    const { text, at } = this
    const letter = code | LOWER_CASE
    if (code >= 128 || !isLetter(letter)) return false
    if (letter === 97 && this.readAccessibleText()) return true
    if (letter === 116) return this.readTitle()
    for (const { word, token, follows, spaced } of keywordsByLetter.get(letter) ?? []) {
      if (!spells(text, at, word)) continue
      const end = at + word.length
      if (spaced ? !this.isBeforeWord(end) : isWordChar(text.charCodeAt(end))) continue
      this.add(token, end)
      if (follows) this.enter(follows)
      return true
    }
    return false
  }

  private isBeforeWord(offset: number): boolean {
    let end = offset
    while (isBlankChar(this.text.charCodeAt(end))) end++
    return end > offset && end < this.text.length && hasCharClass(this.text.charCodeAt(end), WORD_START)
  }

  private readAccessibleText(): boolean {
    const end = parseAccDescr(this.text, this.at, this.tokens)
    const isRead = end > this.at
    this.at = end
    // A description without an end would take all messages behind it.
    const { kinds, texts } = this.tokens
    if (isRead && kinds.at(-1) === 'acc_descr_multiline_value' && texts.at(-1) === '')
      this.add('INVALID', end)
    return isRead
  }

  /** "title" alone on its line says nothing, and directly before a letter it begins a name. */
  private readTitle(): boolean {
    const { text, at } = this
    if (!spells(text, at, 'title')) return false
    const isLegacy = text[at + 5] === ':'
    const before = at + (isLegacy ? 6 : 5)
    this.at = before
    this.skipLineBlanks()
    if (this.at >= text.length || text[this.at] === '\n') return true
    this.at = at
    const isBlank = isSpaceChar(text.charCodeAt(before)) && text[before] !== '\r'
    if (!isBlank || !hasCharClass(text.charCodeAt(before + 1), TEXT_CHAR)) return false
    this.add(isLegacy ? 'legacy_title' : 'title', this.runOf(TEXT_CHAR, before + 1))
    return true
  }

  /** It ends where an arrow begins, or a mark on the lifeline; single dashes belong to it. */
  private readUndeclaredName(): void {
    const { text } = this
    let end = this.runOf(NAME_START, this.at + 1)
    while (end < text.length && !this.isArrowAhead(end)) {
      const next = text[end] === '-' ? end + 1 : end
      if (next >= text.length || !hasCharClass(text.charCodeAt(next), NAME_PART)) break
      end = this.runOf(NAME_PART, next)
    }
    this.addTrimmed('ACTOR', end)
  }

  private isArrowAhead(offset: number): boolean {
    const [first, second, third] = [this.text[offset], this.text[offset + 1], this.text[offset + 2]]
    if (first === '-') {
      if (second === '|') return third === '\\' || third === '/'
      return second !== undefined && 'xX)\\/-'.includes(second)
    }
    if (first === '/' || first === '\\') return (second === '|' || second === first) && third === '-'
    return first === '(' && second === ')'
  }

  /** A declared name runs to the end of its line, but an alias may follow its first word. */
  private readName(): boolean {
    const { text, at } = this
    if (text[at] === '@' && text[at + 1] === '{') {
      this.add('CONFIG_START', at + 2)
      this.enter('config')
      return true
    }
    const wordEnd = this.runOf(ID_CHAR, at)
    if (wordEnd > at) {
      const next = this.skipBlanks(wordEnd)
      if (text.startsWith('@{', next)) {
        this.add('ACTOR', wordEnd)
        return true
      }
      if (next > wordEnd && this.isAliasAt(next)) {
        this.add('ACTOR', wordEnd)
        this.enter('alias')
        return true
      }
    }
    const end = this.runOf(NAME_CHAR, wordEnd)
    const after = text[end]
    // Where the line goes on with what no name may hold, a comment may have begun before it.
    const isLine = after === undefined || after === '\n' || after === ';'
    const cut = isLine ? end : at + text.slice(at, end).lastIndexOf('#')
    if (cut > at) this.addTrimmed('ACTOR', cut)
    else if (after === '<') this.add('STRAY', this.lineEnd())
    else if (text[at] === '\n') return false
    else this.addTrimmed('STRAY', this.lineEnd())
    this.leave()
    return true
  }

  private isAliasAt(offset: number): boolean {
    return spells(this.text, offset, 'as') && isSpaceChar(this.text.charCodeAt(offset + 2))
  }

  private readAlias(): boolean {
    this.leave()
    this.leave()
    if (spells(this.text, this.at, 'as') && !isWordChar(this.text.charCodeAt(this.at + 2))) {
      this.add('AS', this.at + 2)
      this.enter('line')
    } else this.add('NEWLINE', this.at)
    return true
  }

  private readConfig(): boolean {
    const { text, at } = this
    if (text[at] !== '}') {
      const close = text.indexOf('}', at)
      this.add('CONFIG_CONTENT', close < 0 ? text.length : close)
      return true
    }
    this.add('CONFIG_END', at + 1)
    this.leave()
    const next = this.skipBlanks(this.at)
    if (next > this.at && this.isAliasAt(next)) this.enter('alias')
    else this.leave()
    return true
  }

  // ---- Steps that the rules share

  private add(kind: SequenceToken, end: number): void {
    this.tokens.kinds.push(kind)
    this.tokens.texts.push(this.text.slice(this.at, end))
    this.tokens.starts.push(this.at)
    this.at = end
  }

  private addTrimmed(kind: SequenceToken, end: number): void {
    this.add(kind, end)
    const last = this.tokens.texts.length - 1
    this.tokens.texts[last] = this.tokens.texts[last]!.trim()
  }

  private enter(place: Place): void {
    this.around.push(this.place)
    this.place = place
  }

  private leave(): void {
    this.place = this.around.pop() ?? this.place
  }

  /** The end of the characters of a class. */
  private runOf(bit: number, from: number): number {
    let end = from
    while (end < this.text.length && hasCharClass(this.text.charCodeAt(end), bit)) end++
    return end
  }

  /** Passes line feeds, too. */
  private skipBlanks(from: number): number {
    let end = from
    while (isSpaceChar(this.text.charCodeAt(end))) end++
    return end
  }

  private skipLineBlanks(): boolean {
    const from = this.at
    while (this.text[this.at] !== '\n' && isSpaceChar(this.text.charCodeAt(this.at))) this.at++
    return this.at > from
  }

  /** Two "%" begin one in every place where statements may stand; in front of a brace they begin a directive. */
  private skipComment(): boolean {
    const char = this.text[this.at]
    const isComment =
      char === '#' || (char === '%' && this.place === 'statement' && this.text[this.at + 1] !== '{')
    if (isComment) this.at = this.lineEnd()
    return isComment
  }

  private lineEnd(): number {
    if (this.nextLineEnd < this.at) {
      const found = this.text.indexOf('\n', this.at)
      this.nextLineEnd = found < 0 ? this.text.length : found
    }
    return this.nextLineEnd
  }
}
