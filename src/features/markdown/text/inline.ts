// Reads one stretch of text: emphasis, code, formulas, links and pictures. Every search for an end goes
// forward only and remembers what it found, so that no text is searched again for each unclosed marker.

import { CODE, isWhitespace, isWordCharacter, runEnd } from '@/tarn/characters'
import { BracketReader } from '@/tarn/files/bracketed'
import { DEEPEST_NESTING, MARKDOWN_MATH } from './constants'
import { decodeEntities } from './entities'
import type { MarkdownInline } from './tree'

const SOMETHING_TO_READ = /[\\<`![*_~$]|https?:\/\//
const NEXT_MARKER = /[\\<`![*_~$]|h(?=ttps?:\/\/)/g
const ESCAPABLE = '\\`*_~[]()#>+,-.!|$'
const LINE_BREAK = /<br\s*\/?>/iy
/** The closing bracket of a growing text is still to come. */
const BRACKETED_ADDRESS = /<(https?:\/\/[^\s<>]+)(?:>|$)/y
/** Chinese remarks and quotes stand right behind an address, as in "https://a.io（推荐）". */
const ADDRESS = String.raw`[^\s<>()'"，。；：！？、（）【】「」『』《》“”…]*`
const CHINESE = String.raw`[\u3005-\u9fff\uac00-\ud7af]`
/** "访问http://localhost:3000即可" goes on in Chinese, and its host ends there. */
const HOST_ALONE = String.raw`[\w.-]+(?::\d+)?(?=${CHINESE})`
/** So does "访问http://localhost:3000/查看": a page has a name of a few letters, and none that says what to do there. */
const GOES_ON = '查看|预览|即可|体验|试试|看看|看到|可以|进入|进行|确认|已|就|来|并|的'
const ROOT_ALONE = String.raw`(?<=${CHINESE}https?:\/\/)[\w.-]+:\d+\/(?=(?:(?:${GOES_ON})${CHINESE}*|${CHINESE}|${CHINESE}{5,})(?!${CHINESE}|[\w/.?#%-]))`
/** Round brackets only as in "Rust_(language)": elsewhere they begin a remark behind the address. */
const WEB_ADDRESS = new RegExp(
  String.raw`https?:\/\/(?:${HOST_ALONE}|${ROOT_ALONE}|${ADDRESS}(?:(?<=_)\(${ADDRESS}\)${ADDRESS})*)`,
  'y',
)
const ENDS_A_SENTENCE = '.,;:!?\'"]’'

/** Code and formulas fenced by more characters than this stay text: each length costs a pass of its own. */
const LONGEST_FENCE = 32

/** What stands in a link leads where the link does: an address in there is a word like any other. */
export function parseInline(text: string, depth = 0, inLink = false): MarkdownInline[] {
  if (text === '') return []
  if (depth >= DEEPEST_NESTING || !SOMETHING_TO_READ.test(text))
    return [{ type: 'text', text: decodeEntities(text) }]
  return new InlineReader(text, depth, inLink).read()
}

const link = (href: string, children: MarkdownInline[]): MarkdownInline => ({ type: 'link', href, children })

class InlineReader {
  private readonly text: string
  private readonly depth: number
  private readonly inLink: boolean
  private at = 0
  private pending = ''
  private readonly out: MarkdownInline[] = []
  private brackets: BracketReader | null = null
  private readonly closings = new Map<string, number>()
  private readonly unclosedMath = new Set<string>()
  private closedPrice = -1
  private longestCode = LONGEST_FENCE

  constructor(text: string, depth: number, inLink: boolean) {
    this.text = text
    this.depth = depth
    this.inLink = inLink
  }

  read(): MarkdownInline[] {
    const { text } = this
    for (;;) {
      NEXT_MARKER.lastIndex = this.at
      const marker = NEXT_MARKER.test(text) ? NEXT_MARKER.lastIndex - 1 : text.length
      if (marker > this.at) this.pending += text.slice(this.at, marker)
      this.at = marker
      if (marker === text.length) break
      if (!this.readMarker(marker)) this.keepAsText(1)
    }
    this.flush()
    return this.out
  }

  /** Reads what the marker at `at` begins and moves behind it, or answers false. */
  private readMarker(at: number): boolean {
    switch (this.text.charCodeAt(at)) {
      case CODE.backslash:
        return this.escape(at)
      case CODE.less:
        return this.lineBreak(at) || this.bracketedAddress(at)
      case CODE.dollar:
        return this.math(at)
      case CODE.backtick:
        return this.code(at)
      case CODE.bang:
        return this.image(at)
      case CODE.bracket:
        return this.link(at)
      case CODE.h:
        return this.webAddress(at)
      default:
        return this.emphasis(at)
    }
  }

  private keepAsText(length: number): void {
    this.pending += this.text.slice(this.at, this.at + length)
    this.at += length
  }

  private flush(): void {
    if (this.pending !== '') this.out.push({ type: 'text', text: decodeEntities(this.pending) })
    this.pending = ''
  }

  private add(inline: MarkdownInline, end: number): true {
    this.flush()
    this.out.push(inline)
    this.at = end
    return true
  }

  private children(text: string): MarkdownInline[] {
    return parseInline(text, this.depth + 1, this.inLink)
  }

  private address(address: string, end: number): true {
    if (!this.inLink) return this.add(link(address, [{ type: 'text', text: address }]), end)
    this.pending += address
    this.at = end
    return true
  }

  private escape(at: number): boolean {
    const next = this.text[at + 1]
    if (next === undefined || !ESCAPABLE.includes(next)) return false
    this.pending += next
    this.at = at + 2
    return true
  }

  private lineBreak(at: number): boolean {
    LINE_BREAK.lastIndex = at
    if (!LINE_BREAK.test(this.text)) return false
    this.pending += '\n'
    this.at = LINE_BREAK.lastIndex
    return true
  }

  private bracketedAddress(at: number): boolean {
    BRACKETED_ADDRESS.lastIndex = at
    const address = BRACKETED_ADDRESS.exec(this.text)?.[1]
    if (!address) return false
    return this.address(address, BRACKETED_ADDRESS.lastIndex)
  }

  private math(at: number): true {
    const { text } = this
    const start = runEnd(text, at)
    const fence = text.slice(at, start)
    const close = this.mathEnd(fence, start)
    let tex = close < 0 ? '' : text.slice(start, close)
    if (fence === MARKDOWN_MATH.inline) {
      if (at === this.closedPrice) tex = ''
      else if (isPrice(tex, text[at - 1], text[close + 1])) {
        // "5$ and 10$, $x$": what ended a price begins no formula.
        if (/^\S\$(?:[\s.,;:!?)]|$)/.test(text.slice(close - 1, close + 2))) this.closedPrice = close
        tex = ''
      }
    }
    if (tex.startsWith(' ') && tex.endsWith(' ') && tex.trim() !== '') tex = tex.slice(1, -1)
    if (tex.trim() !== '') return this.add({ type: 'math', tex }, close + fence.length)
    this.keepAsText(fence.length)
    return true
  }

  private mathEnd(fence: string, from: number): number {
    const { text } = this
    if (fence.length > LONGEST_FENCE || this.unclosedMath.has(fence)) return -1
    if (fence.length < 2 && !MARKDOWN_MATH.singleDollarText) return -1
    let close = text.indexOf(fence, from)
    for (;;) {
      // "$\$10 \times 5$" is one formula: none ends in a backslash.
      if (close >= 0 && this.isEscaped(close)) close = text.indexOf(fence, close + 1)
      else if (close >= 0 && text[close + fence.length] === MARKDOWN_MATH.inline)
        close = text.indexOf(fence, close + fence.length + 1)
      else break
    }
    if (close < 0) this.unclosedMath.add(fence)
    return close
  }

  /** Backticks that nothing closes give way one by one, until as many are left as something closes. */
  private code(at: number): boolean {
    const { text } = this
    const start = runEnd(text, at)
    let ticks = Math.min(start - at, this.longestCode)
    let close = -1
    while (ticks > 0) {
      close = text.indexOf('`'.repeat(ticks), start)
      if (close >= 0) break
      ticks--
      this.longestCode = ticks
    }
    this.keepAsText(start - at - ticks)
    return ticks === 0 || this.add({ type: 'code', text: text.slice(start, close).trim() }, close + ticks)
  }

  private image(at: number): boolean {
    if (this.text.charCodeAt(at + 1) !== CODE.bracket) return false
    this.brackets ??= new BracketReader(this.text)
    const image = this.brackets.image(at + 1)
    return (
      image !== null &&
      this.add(
        { type: 'image', src: decodeEntities(image.target), alt: decodeEntities(image.label.trim()) },
        image.end,
      )
    )
  }

  private link(at: number): boolean {
    if (this.text[at + 1] === ']') return false
    this.brackets ??= new BracketReader(this.text)
    const found = this.brackets.link(at)
    if (!found) return false
    const label = parseInline(found.label, this.depth + 1, true)
    return this.add(link(decodeEntities(found.target), label), found.end)
  }

  private webAddress(at: number): boolean {
    if (at > 0 && isWordCharacter(this.text.charCodeAt(at - 1))) return false
    WEB_ADDRESS.lastIndex = at
    WEB_ADDRESS.test(this.text)
    const found = this.text.slice(at, WEB_ADDRESS.lastIndex)
    const bracketedHost = found.includes('://[') ? found.indexOf(']') + 1 : 0
    let length = found.length
    while (length !== bracketedHost && ENDS_A_SENTENCE.includes(found.charAt(length - 1))) length--
    if (length <= 8) return false
    // Editors escape their marks in there, too.
    const address = decodeEntities(found.slice(0, length).replace(/\\(?=[\\`*_~[\]|])/g, ''))
    return this.address(address, at + length)
  }

  private emphasis(at: number): boolean {
    const { text } = this
    const code = text.charCodeAt(at)
    const length = text.charCodeAt(at + 1) === code ? 2 : 1
    const from = at + length
    if (code === CODE.tilde && length === 1) return false
    if (from >= text.length || isWhitespace(text.charCodeAt(from))) return false
    if (code === CODE.underscore && (isWordCharacter(text.charCodeAt(at - 1)) || isWithinWord(text, at)))
      return false
    let close = this.emphasisEnd(text.slice(at, from), from)
    if (close < 0) return false
    // "***both***" and "**all and *some***": the first mark of the three closes what stands within.
    if (length === 2 && text.charCodeAt(close + 2) === code && endsInside(text.slice(from, close), text[at]))
      close++
    const type = code === CODE.tilde ? 'strike' : length === 2 ? 'strong' : 'em'
    return this.add({ type, children: this.children(text.slice(from, close)) }, close + length)
  }

  private emphasisEnd(marker: string, from: number): number {
    const known = this.closings.get(marker)
    if (known !== undefined && (known < 0 || known >= from)) return known
    let close = this.text.indexOf(marker, from)
    while (close >= 0 && !this.closes(marker, close)) {
      close = this.text.indexOf(marker, close + (this.isEscaped(close) ? 1 : marker.length))
    }
    this.closings.set(marker, close)
    return close
  }

  private closes(marker: string, at: number): boolean {
    const { text } = this
    const code = marker.charCodeAt(0)
    const before = text.charCodeAt(at - 1)
    const after = text.charCodeAt(at + marker.length)
    if (isWhitespace(before) || this.isEscaped(at)) return false
    if (code === CODE.underscore && isWordCharacter(after)) return false
    return marker.length === 2 || (before !== code && after !== code)
  }

  private isEscaped(at: number): boolean {
    let from = at
    while (this.text.charCodeAt(from - 1) === CODE.backslash) from--
    return (at - from) % 2 === 1
  }
}

/** No emphasis begins within "值班_2027_新.csv". One may end so, as in "，_重点_是". */
export const isWithinWord = (text: string, at: number): boolean =>
  /^[\p{L}\p{M}\p{N}]_[\p{L}\p{M}\p{N}]/u.test(text.slice(at - 1, at + 2))

/** "$5 to $10", "US$5" and "$HOME or $PATH" are no formulas: those end right behind their last sign. */
export function isPrice(tex: string, before = '', after = ''): boolean {
  if (tex.includes('`') || /^\S.*\s$/s.test(tex)) return true
  // "$HOME/bin:$PATH", '"$A" or "$B"' and "$HOME和$PATH": the second sign begins a name.
  if (/[\w{]/.test(after) && /(?:["“‘([/:=\u3000-\u9fff\uff00-\uffef]|\s')$/.test(tex)) return true
  return !ONLY_TEX.test(tex) && (/\w/.test(before) || /\d/.test(after))
}

/** "H$_2$O" and "n$\ge$3": no price and no name begins like this, whatever stands around it. */
export const ONLY_TEX = /^[\\^_]/

function endsInside(text: string, mark = ''): boolean {
  return text.replaceAll(mark + mark, '').split(mark).length % 2 === 0
}
