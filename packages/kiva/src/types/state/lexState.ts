// Cuts the text of a state diagram into tokens.
import { AnyCaseLexer } from '../../reading/anyCaseLexer.ts'
import { isSpaceChar } from '../../reading/characters.ts'
import { type AccessibleTextKind, createDirectionFinder, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** As error messages name them, but for "STRAY", which they call "INVALID". */
export type StateToken =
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
  | AccessibleTextKind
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

export type StateTokens = TokenList<StateToken>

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
  | 'floatingNote'
  | 'floatingAlias'

const DIRECTIONS = ['tb', 'bt', 'rl', 'lr'] as const
/**
 * Six pairs of a spelling and its token kind, such as "<<fork>>" and "[[fork]]", which both give
 * FORK. The spellings are in lower case because `stereotype` compares them with the lowercased
 * line.
 */
const STEREOTYPES = (['<<>>', '[[]]'] as const).flatMap(brackets =>
  (['FORK', 'JOIN', 'CHOICE'] as const).map(
    kind => [brackets.slice(0, 2) + kind.toLowerCase() + brackets.slice(2), kind] as const,
  ),
)

export function lexStateDiagram(text: string): StateTokens {
  return new StateLexer(text, 'top').run()
}

class StateLexer extends AnyCaseLexer<StateToken, Mode> {
  private readonly findDirection = createDirectionFinder(this.lower, DIRECTIONS)
  private readonly lineEndFrom = createFinder(this.text, /[\n\r\u2028\u2029]/g)
  private readonly braceFrom = createFinder(this.text, /\{/g)
  /**
   * `stereotype` has searched the text up to this position without success, so its calls for the
   * later parts of the same state header return at once.
   */
  private noStereotypeBefore = 0

  protected readonly closing = {
    top: 'NL',
    stateQuote: 'STATE_DESCR',
    stateAlias: 'ID',
    floatingAlias: 'ID',
    ...this.accessibleTextClosing,
    classDefStyle: 'CLASSDEF_STYLEOPTS',
    classValue: 'STYLECLASS',
    styleText: 'STYLEDEF_STYLEOPTS',
    floatingNote: 'NOTE_TEXT',
  } as const

  /**
   * Each rule reads a piece of text at the current position in its mode, and returns false where
   * the text doesn't fit.
   */
  protected readonly rules = {
    ...this.accessibleTextRules,
    top: () => this.top(),
    block: () => this.block(),
    stateHead: () => this.stateHead(),
    stateQuote: () => this.skipAndLeave('"') || this.upTo('STATE_DESCR', /"/g),
    stateAlias: () => this.aliasUpTo(/[\n{]/g),
    scale: () => this.scale(),
    classDefName: () => {
      const end = this.match(/\w+\s+/y)
      // The name "default" gets a kind of its own, but "defaults" doesn't, because `keywordEnd`
      // wants white space right behind the word.
      const kind = this.keywordEnd('default') < 0 ? 'CLASSDEF_ID' : 'DEFAULT_CLASSDEF_ID'
      return end >= 0 && this.take(kind, end) && this.turnTo('classDefStyle')
    },
    classDefStyle: () => this.upToLineEnd('CLASSDEF_STYLEOPTS'),
    classTargets: () => this.classTargets(),
    classValue: () => this.upToLineEnd('STYLECLASS'),
    styleTargets: () => {
      const end = this.match(/[\w,]+\s+/y)
      return end >= 0 && this.take('STYLE_IDS', end) && this.turnTo('styleText')
    },
    styleText: () => this.upToLineEnd('STYLEDEF_STYLEOPTS'),
    notePlace: () => {
      if (this.isKeyword('left of')) this.take('left_of', this.at + 7)
      else if (this.isKeyword('right of')) this.take('right_of', this.at + 8)
      else return this.char === '"' && this.skip(1) && this.turnTo('floatingNote')
      return this.turnTo('noteTarget')
    },
    noteTarget: () => {
      const end = this.match(/\s*[^:\-\s]+/y)
      // If a comment is all that stands here, `name` returns false and the mode stays, so that the
      // next call can still find the target.
      return end >= 0 && (!this.name(end) || this.turnTo('noteBody'))
    },
    noteBody: () => this.noteBody(),
    floatingNote: () => {
      const word = skipSpace(this.text, this.at)
      if (this.lower.startsWith('as', word))
        return this.take('AS', skipSpace(this.text, word + 2)) && this.turnTo('floatingAlias')
      // Skipping the closing quote keeps this mode, because the "as" behind the quoted text is
      // read here too.
      return (this.char === '"' && this.skip(1)) || this.upTo('NOTE_TEXT', /"/g)
    },
    floatingAlias: () => this.aliasUpTo(/\n/g),
  }

  // ---- Keywords and modes

  /** Goes back from the new mode to where the old one would have gone. */
  private turnTo(mode: Mode): true {
    this.mode = mode
    return true
  }

  /** Behind a keyword and the white space that has to follow it, -1 when there is none. */
  private keywordEnd(word: string, at = this.at): number {
    // For "state" at 0 in "state  A" with two spaces, `end` is 5 and the result is 7, where the
    // name starts. "stateA" gives -1, so a longer word isn't mistaken for a keyword.
    const end = at + word.length
    return this.lower.startsWith(word, at) && isSpaceChar(this.text.charCodeAt(end))
      ? skipSpace(this.text, end)
      : -1
  }

  private statement(word: 'scale' | 'style' | 'classdef' | 'class' | 'note', mode: Mode): boolean {
    const end = this.keywordEnd(word)
    return end >= 0 && this.take(word === 'classdef' ? 'classDef' : word, end, mode)
  }

  // ---- What statements inside and outside of composite states share

  private comment(): boolean {
    const { char, text, at } = this
    if (char !== '#' && !(this.starts('%%') && text[at + 2] !== '{')) return false
    // The line break stays unread, because `top` turns it into NL and `stateHead` ends its mode
    // there. For "%% hi" and a line break, 5 characters are skipped.
    const end = text.indexOf('\n', at)
    return this.skip((end < 0 ? text.length : end) - at)
  }

  private direction(): boolean {
    const direction = this.findDirection(this.at)
    return direction !== undefined && this.take(`direction_${direction.word}` as StateToken, direction.end)
  }

  private state(): boolean {
    const end = this.keywordEnd('state')
    return end >= 0 && this.skip(end - this.at, 'stateHead')
  }

  private styling(): boolean {
    // The order of the two doesn't matter: "class" can't match the start of "classDef", because
    // white space has to follow the keyword.
    return this.statement('classdef', 'classDefName') || this.statement('class', 'classTargets')
  }

  /** Up to a comment that begins in it. Says whether anything stands before that. */
  private name(end: number): boolean {
    // With "A%%x" the token ends after "A", and the comment is left for the next call. With "%%x"
    // the whole range is skipped without a token, and callers learn from the false that they still
    // have no name.
    const comment = this.text.slice(this.at, end).indexOf('%%')
    if (comment === 0) this.skip(end - this.at)
    else this.take('ID', comment < 0 ? end : this.at + comment)
    return comment !== 0
  }

  private shared(): boolean {
    // This has to come before the names, whose pattern matches "[*]" as well.
    if (this.starts('[*]')) return this.take('EDGE_STATE', this.at + 3)
    // Names stop at a hyphen, so "A-->B" gives a name, an arrow and a name without any spaces.
    const end = this.match(/[^:\-{\s]+/y)
    if (end >= 0) {
      this.name(end)
      return true
    }
    return (this.char === ':' && this.description()) || (this.starts('-->') && this.take('-->', this.at + 3))
  }

  /** A colon ends it where another one, or nothing, follows. */
  private description(): boolean {
    const { text, at } = this
    const isEnd = (char: string | undefined) => char === undefined || char === '\n' || char === ';'
    // In ": a:b" the colon at 3 has a letter behind it, so the loop steps over both and the token
    // is ": a:b", with its leading colon. In ": a::" it stops at 3, and the token is ": a".
    let end = at + 1
    while (!isEnd(text[end])) {
      if (text[end] === ':') {
        if (isEnd(text[end + 1]) || text[end + 1] === ':') break
        end++
      }
      end++
    }
    // Nothing stands between the first colon and the end. That is the case for ":::", where the
    // loop breaks at once, and for a colon at the end of a line, which gives false.
    if (end === at + 1) return this.starts(':::') && this.take('STYLE_SEPARATOR', at + 3)
    this.push('DESCR', at, text.slice(at, end).trim())
    return this.skip(end - at)
  }

  // ---- Modes

  private top(): boolean {
    const { text, at, char } = this
    if (this.isKeyword('click')) return this.take('CLICK', at + 5)
    if (this.isKeyword('href')) return this.take('HREF', at + 4)
    // A quote without a partner gives -1 and falls through to the checks below.
    const quote = char === '"' ? text.indexOf('"', at + 1) : -1
    if (quote >= 0) return this.take('STRING', quote + 1)
    if (this.isKeyword('default')) return this.take('DEFAULT', at + 7)
    if (this.direction()) return true
    // This comes before the check for white space, which would drop line breaks without a token.
    // Several in a row make one NL.
    if (char === '\n') return this.take('NL', this.match(/\n+/y))
    if (isSpaceChar(text.charCodeAt(at))) return this.skip(skipSpace(text, at) - at)
    if (this.comment() || this.statement('scale', 'scale') || this.statement('style', 'styleTargets'))
      return true
    if (this.state()) return true
    // At most one of the two can match, because white space has to follow the word. "stateDiagram
    // " gives 13 and -1, and the larger one is the match.
    const header = Math.max(this.keywordEnd('statediagram'), this.keywordEnd('statediagram-v2'))
    if (header >= 0) return this.take('SD', header)
    if (this.styling() || this.accessibleText()) return true
    if (char === '{') return this.take('STRUCT_START', at + 1, 'block')
    if (this.statement('note', 'notePlace')) return true
    if (this.isKeyword('hide empty description')) return this.take('HIDE_EMPTY', at + 22)
    // `shared` comes late because its pattern for names would also match the keywords above. A
    // character that nothing accepts becomes STRAY, so one bad character doesn't stop this mode.
    return this.shared() || this.take('STRAY', at + 1)
  }

  private block(): boolean {
    const { char, at } = this
    if (this.blanks() || this.comment() || this.statement('style', 'styleTargets')) return true
    if (this.state() || this.styling() || this.direction()) return true
    if (char === '}') return this.take('STRUCT_STOP', at + 1, 'leave')
    if (char === '\n') return this.skip(1)
    if (this.statement('note', 'notePlace') || this.shared()) return true
    // `shared` has already tried "-->", so two hyphens that are left here aren't the start of an
    // arrow.
    return this.starts('--') && this.take('CONCURRENT', at + 2)
  }

  private blanks(): boolean {
    const end = this.match(/[^\S\n]+/y)
    return end >= 0 && this.skip(end - this.at)
  }

  private stateHead(): boolean {
    const { text, at, char } = this
    if (this.blanks() || this.comment() || this.stereotype()) return true
    if (char === '"') return this.skip(1, 'stateQuote')
    // The "as" may stand on the line after the quoted description, so a line break is looked past
    // before it's allowed to end the header.
    const alias = this.keywordEnd('as', char === '\n' ? skipSpace(text, at) : at)
    if (alias >= 0) return this.take('AS', alias, 'stateAlias')
    if (char === '\n') return this.skip(1, 'leave')
    // The block replaces the header's mode. Its "}" then leads back to the mode around the whole
    // statement, not into the finished header.
    if (char === '{') return this.take('STRUCT_START', at + 1) && this.turnTo('block')
    const nextWord = this.match(/\w+\s+\w/y)
    // Two words are an error if a brace follows on the line, as in "A B {". If neither a brace nor
    // a line end is found, both finders return the length of the text and the comparison is false.
    if (nextWord >= 0 && this.braceFrom(nextWord) < this.lineEndFrom(nextWord)) {
      const found = text.slice(at, this.braceFrom(nextWord) + 1).trim()
      this.tokens.error = `Error: State name must be a single word. Found: "${found}"`
      return false
    }
    return this.take('COMPOSIT_STATE', this.match(/[^{\s]+/y))
  }

  /** What stands before the last one of its kind on the line is the name. */
  private stereotype(): boolean {
    const { lower, text, at } = this
    if (at < this.noStereotypeBefore) return false
    const lineEnd = this.lineEndFrom(at)
    const line = lower.slice(at, lineEnd)
    // The order of the list decides, not the order in the text: if a line contains two kinds, the
    // one listed first wins.
    const found = STEREOTYPES.find(([written]) => line.includes(written))
    if (!found) {
      this.noStereotypeBefore = lineEnd
      return false
    }
    const [written, kind] = found
    const last = line.lastIndexOf(written)
    this.push(kind, at, text.slice(at, at + last).trim())
    return this.skip(last + written.length, 'leave')
  }

  private scale(): boolean {
    // "350 width" takes two calls: the first takes the digits and stays in the mode, the second
    // skips the space and the word and leaves it.
    const digits = this.match(/\d+/y)
    if (digits >= 0) return this.take('WIDTH', digits)
    const word = skipSpace(this.text, this.at)
    if (word === this.at) return false
    this.skip(word - this.at)
    return this.isKeyword('width') && this.skip(5, 'leave')
  }

  private aliasUpTo(end: RegExp): boolean {
    end.lastIndex = this.at
    // Without a match the alias reaches to the end of the text. An empty alias fails the next
    // check.
    const found = end.exec(this.text)?.index ?? this.text.length
    return found > this.at && (!this.name(found) || this.skip(0, 'leave'))
  }

  /** Names between commas. A comma that no name follows isn't taken. */
  private classTargets(): boolean {
    let end = this.match(/\w+/y)
    if (end < 0) return false
    // For "a, b," `end` goes from 1 to 4. Then the last comma finds no name, the match is -1, and
    // the loop keeps 4.
    for (let next = end; next >= 0; next = this.match(/,\s*\w+/y, end)) end = next
    return this.take('CLASSENTITY_IDS', end) && this.turnTo('classValue')
  }

  private noteBody(): boolean {
    const { text, at } = this
    // The form on one line, as in "note left of A : text", is tried first. Otherwise the text
    // reaches to a line that starts with "end note".
    const line = this.match(/\s*:[^:\n;]+/y)
    if (line >= 0) {
      this.push('NOTE_TEXT', at, text.slice(text.indexOf(':', at) + 1, line).trim())
      return this.skip(line - at, 'leave')
    }
    // The search runs on the lowercased text, so "End Note" closes the note too. "end notes"
    // doesn't, because no word character may follow.
    const closing = /\n[^\S\n]*end note(?!\w)/g
    closing.lastIndex = at
    const found = closing.exec(this.lower)
    if (!found) return false
    const end = closing.lastIndex
    this.push('NOTE_TEXT', at, text.slice(at, end - 'end note'.length).trim())
    return this.skip(end - at, 'leave')
  }
}

/** Where a pattern stands next, the end of the text for nowhere. On the way there nothing is searched again. */
function createFinder(text: string, pattern: RegExp): (at: number) => number {
  // There is no match between `from` and `found`, so the same answer holds for each position in
  // that range. The start value -1 makes the first call search.
  let [from, found] = [0, -1]
  return at => {
    if (at < from || at > found) {
      pattern.lastIndex = at
      from = at
      found = pattern.exec(text)?.index ?? text.length
    }
    return found
  }
}
