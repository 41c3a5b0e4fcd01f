// Splits the text of a state diagram into tokens.
import { CaseInsensitiveLexer } from '../../reading/caseInsensitiveLexer.ts'
import { isSpaceChar } from '../../reading/characters.ts'
import {
  type AccessibilityTextTokenKind,
  createDirectionFinder,
  END_OF_DIRECTION,
  skipWhiteSpace,
} from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** The kinds of tokens. Error messages use the same names, except for "STRAY", which they call "INVALID". */
export type StateDiagramToken =
  | '$end'
  | 'INVALID'
  | 'NL'
  | 'SD'
  | 'DESCR'
  | '-->'
  | 'HIDE_EMPTY'
  | 'scale'
  | 'WIDTH'
  | 'COMPOSIT_STATE'
  | 'STRUCT_START'
  | 'STRUCT_STOP'
  | 'STATE_DESCR'
  | 'AS'
  | 'ID'
  | 'FORK'
  | 'JOIN'
  | 'CHOICE'
  | 'CONCURRENT'
  | 'note'
  | 'NOTE_TEXT'
  | AccessibilityTextTokenKind
  | 'CLICK'
  | 'STRING'
  | 'HREF'
  | 'classDef'
  | 'CLASSDEF_ID'
  | 'DEFAULT_CLASSDEF_ID'
  | 'CLASSDEF_STYLEOPTS'
  | 'DEFAULT'
  | 'style'
  | 'STYLE_IDS'
  | 'STYLEDEF_STYLEOPTS'
  | 'class'
  | 'CLASSENTITY_IDS'
  | 'STYLECLASS'
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'EDGE_STATE'
  | 'STYLE_SEPARATOR'
  | 'left_of'
  | 'right_of'
  | 'STRAY'

export type StateTokens = TokenList<StateDiagramToken>

type Mode =
  | 'top'
  | 'block'
  | 'stateHead'
  | 'stateQuote'
  | 'stateAlias'
  | 'scale'
  | 'classDefName'
  | 'classDefStyle'
  | 'classTargets'
  | 'classValue'
  | 'styleTargets'
  | 'styleText'
  | 'notePlace'
  | 'noteTarget'
  | 'noteBody'
  /** After the opening quote in `note "A text" as N`. */
  | 'floatingNote'
  | 'floatingAlias'

const DIRECTIONS = ['tb', 'bt', 'rl', 'lr'] as const
/**
 * The product of two bracket styles and three kinds. `slice` cuts the brackets in the middle, so
 * "[[]]" and JOIN become "[[join]]". Lower case is needed because the line is lowercased before
 * the comparison.
 */
const STEREOTYPE_TEXTS = (['<<>>', '[[]]'] as const).flatMap(brackets =>
  (['FORK', 'JOIN', 'CHOICE'] as const).map(
    kind => [brackets.slice(0, 2) + kind.toLowerCase() + brackets.slice(2), kind] as const,
  ),
)

/** Matches a semicolon that separates two statements, as in "a --> b : x; b --> c". Others are part of the text. */
const STATEMENT_SEPARATOR =
  /;[^\S\n]*(?:$|[\n}]|%%|[^\s:;{-]+[^\S\n]*(?:-->|:::)|note (?:left|right) of\s|state (?:"|\w+ ?[{<])|(?:classdef|style) \S+ [\w-]+:|class \S+ \w+[^\S\n]*(?:$|\n))/iy

export function lexStateDiagram(text: string): StateTokens {
  return new StateLexer(text, 'top').tokenize()
}

class StateLexer extends CaseInsensitiveLexer<StateDiagramToken, Mode> {
  private readonly findDirection = createDirectionFinder(this.lowerCaseText, DIRECTIONS, END_OF_DIRECTION)
  /**
   * The patterns of both finders need the g flag, because without it `exec` ignores the
   * `lastIndex` that the finder sets.
   */
  private readonly findLineEnd = createPatternFinder(this.text, /[\n\r\u2028\u2029]/g)
  private readonly findOpeningBrace = createPatternFinder(this.text, /\{/g)
  /**
   * End of the text that `takeStereotype` has already searched in vain. It saves a new search of
   * the line for each token of a state header.
   */
  private noStereotypeUntil = 0

  protected readonly endTokens = {
    top: 'NL',
    stateQuote: 'STATE_DESCR',
    stateAlias: 'ID',
    floatingAlias: 'ID',
    ...this.accessibilityTextEndTokens,
    classDefStyle: 'CLASSDEF_STYLEOPTS',
    classValue: 'STYLECLASS',
    styleText: 'STYLEDEF_STYLEOPTS',
    floatingNote: 'NOTE_TEXT',
  } as const

  /**
   * Each rule handles the text at the current position for one mode. It returns true after it has
   * moved on or changed the mode, and false if the text doesn't fit.
   */
  protected readonly rules = {
    ...this.accessibilityTextRules,
    top: () => this.takeTopLevelToken(),
    block: () => this.takeCompositeToken(),
    stateHead: () => this.takeStateHeaderToken(),
    stateQuote: () => this.tryLeaveMode('"') || this.takeTokenUntil('STATE_DESCR', /"/g),
    // A semicolon right before the line break, the brace or the end of the text isn't part of the
    // alias. "A;" at the end of a line gives the alias "A", and the surrounding mode deals with
    // the semicolon. Semicolons elsewhere stay in the alias.
    stateAlias: () => this.takeAliasUntil(/;?(?:[\n{]|$)/g),
    scale: () => this.takeScale(),
    classDefName: () => {
      const end = this.endOfMatch(/\w+\s+/y)
      // `endOfKeyword` requires white space after "default", so a class such as "default2" remains
      // an ordinary CLASSDEF_ID.
      const kind = this.endOfKeyword('default') < 0 ? 'CLASSDEF_ID' : 'DEFAULT_CLASSDEF_ID'
      return end >= 0 && this.takeToken(kind, end) && this.replaceMode('classDefStyle')
    },
    classDefStyle: () => this.takeTokenUntilLineEnd('CLASSDEF_STYLEOPTS'),
    classTargets: () => this.takeClassTargets(),
    classValue: () => this.takeTokenUntilLineEnd('STYLECLASS'),
    styleTargets: () => {
      const end = this.endOfMatch(/[\w,]+\s+/y)
      return end >= 0 && this.takeToken('STYLE_IDS', end) && this.replaceMode('styleText')
    },
    styleText: () => this.takeTokenUntilLineEnd('STYLEDEF_STYLEOPTS'),
    notePlace: () => {
      if (this.startsWithKeyword('left of')) this.takeToken('left_of', this.position + 7)
      else if (this.startsWithKeyword('right of')) this.takeToken('right_of', this.position + 8)
      else return this.currentChar === '"' && this.skipCharacters(1) && this.replaceMode('floatingNote')
      return this.replaceMode('noteTarget')
    },
    noteTarget: () => {
      const end = this.endOfMatch(/\s*[^:\-\s]+/y)
      // After a mere comment the mode doesn't change, and the target is expected again.
      return end >= 0 && (!this.takeNameUntilComment(end) || this.replaceMode('noteBody'))
    },
    noteBody: () => this.takeNoteText(),
    floatingNote: () => {
      const word = skipWhiteSpace(this.text, this.position)
      if (this.lowerCaseText.startsWith('as', word))
        return this.takeToken('AS', skipWhiteSpace(this.text, word + 2)) && this.replaceMode('floatingAlias')
      return (this.currentChar === '"' && this.skipCharacters(1)) || this.takeTokenUntil('NOTE_TEXT', /"/g)
    },
    // Here a brace doesn't end the alias, unlike in `stateAlias`, because no block can follow a
    // floating note.
    floatingAlias: () => this.takeAliasUntil(/\n/g),
  }

  // ---- Keywords and modes

  /**
   * Replaces the current mode. When the new mode ends, the lexer returns to the mode that surrounded the replaced one.
   */
  private replaceMode(mode: Mode): true {
    this.mode = mode
    return true
  }

  /** Returns the position after the keyword and the required whitespace, or -1 if they aren't at `at`. */
  private endOfKeyword(word: string, at = this.position): number {
    const end = at + word.length
    return this.lowerCaseText.startsWith(word, at) && isSpaceChar(this.text.charCodeAt(end))
      ? skipWhiteSpace(this.text, end)
      : -1
  }

  private takeKeyword(word: 'scale' | 'style' | 'classdef' | 'class' | 'note', mode: Mode): boolean {
    const end = this.endOfKeyword(word)
    // The keyword is compared in lower case, but the token kind is spelled "classDef", so this one
    // word has to be translated.
    return end >= 0 && this.takeToken(word === 'classdef' ? 'classDef' : word, end, mode)
  }

  // ---- Statements that are allowed inside and outside of composite states

  private skipComment(): boolean {
    const { currentChar, text, position } = this
    // "%%{" isn't a comment, so it's left to the other checks.
    if (currentChar !== '#' && !(this.startsWith('%%') && text[position + 2] !== '{')) return false
    const end = text.indexOf('\n', position)
    return this.skipCharacters((end < 0 ? text.length : end) - position)
  }

  private takeDirection(): boolean {
    const direction = this.findDirection(this.position)
    return (
      direction !== undefined &&
      this.takeToken(`direction_${direction.word}` as StateDiagramToken, direction.end)
    )
  }

  private enterStateStatement(): boolean {
    const end = this.endOfKeyword('state')
    return end >= 0 && this.skipCharacters(end - this.position, 'stateHead')
  }

  private takeClassKeyword(): boolean {
    return this.takeKeyword('classdef', 'classDefName') || this.takeKeyword('class', 'classTargets')
  }

  /** Takes the text up to `end`, or up to a comment in it. Returns false if there is only a comment. */
  private takeNameUntilComment(end: number): boolean {
    const comment = this.text.slice(this.position, end).indexOf('%%')
    // A comment at the start swallows the whole range up to `end`. One further on only shortens
    // the name: "Idle%%x" gives "Idle", and the next call starts at "%%".
    if (comment === 0) this.skipCharacters(end - this.position)
    else this.takeToken('ID', comment < 0 ? end : this.position + comment)
    return comment !== 0
  }

  private takeTransitionPart(): boolean {
    if (this.startsWith('[*]')) return this.takeToken('EDGE_STATE', this.position + 3)
    // A semicolon after a name ends the statement.
    if (this.endOfMatch(/;(?=[;\s]|$)/y) >= 0) return this.skipCharacters(1)
    // A semicolon belongs to the name if something other than white space, another semicolon or
    // the end of the text follows. "a;b" is one name, while "a; b" gives "a", a skipped semicolon
    // and "b".
    const end = this.endOfMatch(/(?:[^:\-{\s;]|;(?![;\s]|$))+/y)
    if (end >= 0) {
      // The result doesn't matter here: even if there was only a comment, text was consumed and
      // the lexer can go on.
      this.takeNameUntilComment(end)
      return true
    }
    return (
      (this.currentChar === ':' && this.takeDescription()) ||
      (this.startsWith('-->') && this.takeToken('-->', this.position + 3))
    )
  }

  /**
   * Takes a description such as ": text". It ends at a line break, the next statement or "::". A colon right before the
   * end isn't part of it.
   */
  private takeDescription(): boolean {
    const { text, position } = this
    // A semicolon counts as an end only if `isSeparator` recognizes a statement behind it. ": x; b
    // --> c" ends at 3, while ": x; y" is a single description.
    const isEnd = (at: number) => at >= text.length || text[at] === '\n' || this.isSeparator(at)
    let end = position + 1
    while (!isEnd(end)) {
      if (text[end] === ':') {
        if (isEnd(end + 1) || text[end + 1] === ':') break
        // The character after this colon is known to be neither an end nor a colon, so the loop
        // can step over both.
        end++
      }
      end++
    }
    // An empty description is either the ":::" before a class name or a lone colon, for which the
    // result is false.
    if (end === position + 1) return this.startsWith(':::') && this.takeToken('STYLE_SEPARATOR', position + 3)
    this.addToken('DESCR', position, text.slice(position, end).trim())
    // If the loop stopped at a semicolon, it was a separator. It's skipped together with the
    // description, so that it doesn't become part of the next name.
    return this.skipCharacters(end - position + (text[end] === ';' ? 1 : 0))
  }

  private isSeparator(at: number): boolean {
    // The comparison with ";" comes first, so that the long pattern runs at semicolons only. `at`
    // may lie ahead of the current position, which lets callers look forward without moving.
    return this.text[at] === ';' && this.endOfMatch(STATEMENT_SEPARATOR, at) >= 0
  }

  // ---- One method for each mode

  private takeTopLevelToken(): boolean {
    const { text, position, currentChar } = this
    if (this.startsWithKeyword('click')) return this.takeToken('CLICK', position + 5)
    if (this.startsWithKeyword('href')) return this.takeToken('HREF', position + 4)
    const quote = currentChar === '"' ? text.indexOf('"', position + 1) : -1
    // Without a closing quote, `quote` is -1 and the character is passed on to the later checks.
    if (quote >= 0) return this.takeToken('STRING', quote + 1)
    if (this.startsWithKeyword('default')) return this.takeToken('DEFAULT', position + 7)
    if (this.takeDirection()) return true
    // Line breaks have to be handled before other white space, because they separate statements
    // here. A run of them gives one NL.
    if (currentChar === '\n') return this.takeToken('NL', this.endOfMatch(/\n+/y))
    if (isSpaceChar(text.charCodeAt(position)))
      return this.skipCharacters(skipWhiteSpace(text, position) - position)
    if (this.skipComment() || this.takeKeyword('scale', 'scale') || this.takeKeyword('style', 'styleTargets'))
      return true
    if (this.enterStateStatement()) return true
    // "stateDiagram-v2" fails the first check, because a hyphen follows instead of white space. At
    // least one of the two results is therefore -1, and the maximum picks the other.
    const header = Math.max(this.endOfKeyword('statediagram'), this.endOfKeyword('statediagram-v2'))
    if (header >= 0) return this.takeToken('SD', header)
    if (this.takeClassKeyword() || this.takeAccessibilityTextStart()) return true
    if (currentChar === '{') return this.takeToken('STRUCT_START', position + 1, 'block')
    if (this.takeKeyword('note', 'notePlace')) return true
    if (this.startsWithKeyword('hide empty description')) return this.takeToken('HIDE_EMPTY', position + 22)
    // Names are tried after the keywords, because their pattern would match those too. STRAY takes
    // a single character, so that the lexer can continue behind it.
    return this.takeTransitionPart() || this.takeToken('STRAY', position + 1)
  }

  /**
   * Inside a composite state, line breaks give no token. There is also no STRAY here: a character
   * that fits nothing makes the method return false.
   */
  private takeCompositeToken(): boolean {
    const { currentChar, position } = this
    if (this.skipBlanks() || this.skipComment() || this.takeKeyword('style', 'styleTargets')) return true
    if (this.enterStateStatement() || this.takeClassKeyword() || this.takeDirection()) return true
    // Leaving leads back to the mode around this block, which is `block` again for nested
    // composite states.
    if (currentChar === '}') return this.takeToken('STRUCT_STOP', position + 1, 'leave')
    if (currentChar === '\n') return this.skipCharacters(1)
    if (this.takeKeyword('note', 'notePlace') || this.takeTransitionPart()) return true
    // This has to follow `takeTransitionPart`, which takes "-->". Otherwise the first two
    // characters of an arrow would become CONCURRENT.
    return this.startsWith('--') && this.takeToken('CONCURRENT', position + 2)
  }

  private skipBlanks(): boolean {
    const end = this.endOfMatch(/[^\S\n]+/y)
    return end >= 0 && this.skipCharacters(end - this.position)
  }

  private takeStateHeaderToken(): boolean {
    const { text, position, currentChar } = this
    // The stereotype is looked up before the name is read, because one token covers both and holds
    // the name as its text.
    if (this.skipBlanks() || this.skipComment() || this.takeStereotype()) return true
    if (currentChar === '"') return this.skipCharacters(1, 'stateQuote')
    // A line break normally ends the header, but an "as" at the start of the next text still
    // belongs to it. So the check for the alias has to come before the one for the line break.
    const alias = this.endOfKeyword('as', currentChar === '\n' ? skipWhiteSpace(text, position) : position)
    if (alias >= 0) return this.takeToken('AS', alias, 'stateAlias')
    if (currentChar === '\n') return this.skipCharacters(1, 'leave')
    // `replaceMode` instead of a nested mode makes the closing brace end the whole statement.
    // Otherwise the lexer would return to the header.
    if (currentChar === '{') return this.takeToken('STRUCT_START', position + 1) && this.replaceMode('block')
    // The two words have to be on the same line. In "A", a line break and "state B {", the brace
    // belongs to the next statement, and "A" is taken as a name.
    const nextWord = this.endOfMatch(/\w+[^\S\n]+\w/y)
    if (nextWord >= 0 && this.findOpeningBrace(nextWord) < this.findLineEnd(nextWord)) {
      const found = text.slice(position, this.findOpeningBrace(nextWord) + 1).trim()
      this.tokens.error = `Error: State name must be a single word. Found: "${found}"`
      return false
    }
    return this.takeToken('COMPOSIT_STATE', this.endOfMatch(/[^{\s]+/y))
  }

  /** Takes the name of a state together with its stereotype, such as "fork1 <<fork>>". */
  private takeStereotype(): boolean {
    const { lowerCaseText, text, position } = this
    if (position < this.noStereotypeUntil) return false
    const lineEnd = this.findLineEnd(position)
    const line = lowerCaseText.slice(position, lineEnd)
    const found = STEREOTYPE_TEXTS.find(([stereotype]) => line.includes(stereotype))
    if (!found) {
      // Remembers the failure up to the end of the line. A success needs no such note, because it
      // leaves the mode.
      this.noStereotypeUntil = lineEnd
      return false
    }
    const [stereotype, kind] = found
    // For "c1 [[choice]]", `last` is 3 and the stereotype has 10 characters. The token gets the
    // text "c1", and 13 characters are skipped.
    const last = line.lastIndexOf(stereotype)
    this.addToken(kind, position, text.slice(position, position + last).trim())
    return this.skipCharacters(last + stereotype.length, 'leave')
  }

  /** Takes the rest of a statement such as "scale 350 width". */
  private takeScale(): boolean {
    const digits = this.endOfMatch(/\d+/y)
    if (digits >= 0) return this.takeToken('WIDTH', digits)
    const word = skipWhiteSpace(this.text, this.position)
    if (word === this.position) return false
    // The space is skipped even if "width" doesn't follow, in which case the result is false.
    this.skipCharacters(word - this.position)
    return this.startsWithKeyword('width') && this.skipCharacters(5, 'leave')
  }

  private takeAliasUntil(end: RegExp): boolean {
    end.lastIndex = this.position
    // The match itself stays unread, so the surrounding mode still sees the line break or the
    // brace. `skipCharacters(0, 'leave')` below only changes the mode.
    const aliasEnd = end.exec(this.text)?.index ?? this.text.length
    return (
      aliasEnd > this.position && (!this.takeNameUntilComment(aliasEnd) || this.skipCharacters(0, 'leave'))
    )
  }

  /** Takes names that are separated by commas. A comma without a name after it isn't part of the list. */
  private takeClassTargets(): boolean {
    let end = this.endOfMatch(/\w+/y)
    if (end < 0) return false
    // `end` advances while another name follows. "a,b , c" gives "a,b", because the pattern wants
    // the comma directly after the name.
    for (let next = end; next >= 0; next = this.endOfMatch(/,\s*\w+/y, end)) end = next
    return this.takeToken('CLASSENTITY_IDS', end) && this.replaceMode('classValue')
  }

  private takeNoteText(): boolean {
    const { text, position } = this
    let line = this.endOfMatch(/\s*:[^:\n;]+/y)
    // Extends the text over semicolons that don't separate statements. With ": a; b", `line` goes
    // from 3 to 6 and the note is "a; b". Each round consumes at least the semicolon, so the loop
    // ends. If there was no match, `text[-1]` is undefined and the loop doesn't start.
    while (text[line] === ';' && !this.isSeparator(line)) line = this.endOfMatch(/;[^\n;]*/y, line)
    if (line >= 0) {
      this.addToken('NOTE_TEXT', position, text.slice(text.indexOf(':', position) + 1, line).trim())
      return this.skipCharacters(line - position + (text[line] === ';' ? 1 : 0), 'leave')
    }
    const closing = /\n[^\S\n]*end note(?!\w)/g
    // The search starts at the note itself, so the "end note" of an earlier note can't be found.
    closing.lastIndex = position
    const found = closing.exec(this.lowerCaseText)
    if (!found) return false
    const end = closing.lastIndex
    // `end` is behind "end note", so its length is subtracted. Trimming then removes the line
    // break and the indentation before it.
    this.addToken('NOTE_TEXT', position, text.slice(position, end - 'end note'.length).trim())
    return this.skipCharacters(end - position, 'leave')
  }
}

/**
 * Returns a function that finds the next match of the pattern, or the end of the text. It remembers the last match, so
 * that it doesn't search the same text twice.
 */
function createPatternFinder(text: string, pattern: RegExp): (at: number) => number {
  let [searchedFrom, matchIndex] = [0, -1]
  return at => {
    // For braces at 2 and 6, a call with 0 searches and returns 2, calls with 1 and 2 reuse that,
    // and a call with 3 searches again and returns 6. A position before `searchedFrom` also needs
    // a new search, because an earlier match may exist.
    if (at < searchedFrom || at > matchIndex) {
      pattern.lastIndex = at
      searchedFrom = at
      matchIndex = pattern.exec(text)?.index ?? text.length
    }
    return matchIndex
  }
}
