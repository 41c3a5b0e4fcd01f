// Parses the text of a paragraph, heading or cell. Remembers which closing markers are missing, so that the text isn't
// searched again for each unclosed marker.

import { CHARACTER_CODES, endOfRepeatedCharacter, isWhitespace, isWordCharacter } from '@/tarn/characters'
import { MarkdownLinkReader } from '@/tarn/files/markdownLinkReader'
import { decodeEntities } from './decodeEntities'
import { MARKDOWN_MATH, MAX_MARKDOWN_NESTING_DEPTH } from './markdownConstants'
import type { MarkdownInline } from './markdownTree'

const HAS_MARKUP = /[\\<`![*_~$]|https?:\/\//
const NEXT_MARKER = /[\\<`![*_~$]|h(?=ttps?:\/\/)/g
const ESCAPABLE = '\\`*_~[]()#>+,-.!|$'
const LINE_BREAK = /<br\s*\/?>/iy
/** Matches an address in angle brackets. The closing bracket may be missing while the text is still growing. */
const BRACKETED_ADDRESS = /<(https?:\/\/[^\s<>]+)(?:>|$)/y
/** Chinese remarks and quotes directly follow an address, as in "https://a.io（推荐）", so their punctuation ends it. */
const ADDRESS = String.raw`[^\s<>()'"，。；：！？、（）【】「」『』《》“”…]*`
const CHINESE = String.raw`[\u3005-\u9fff\uac00-\ud7af]`
/** In "访问http://localhost:3000即可", the address ends with the port, and the sentence continues in Chinese. */
const HOST_ALONE = String.raw`[\w.-]+(?::\d+)?(?=${CHINESE})`
/**
 * Directly after Chinese text, the "/" of a local server also ends the address, as in "访问http://localhost:3000/查看效果".
 * In "/文档/首页" and "/登录 即可", the Chinese words are the name of a page.
 */
const ROOT_ALONE = String.raw`(?<=${CHINESE}https?:\/\/)[\w.-]+:\d+\/(?=${CHINESE}+(?!${CHINESE}|[\w/.?#%-]| ${CHINESE}))`
/**
 * Directly after Chinese text, an address also ends before Chinese words that follow a Latin letter or digit of its path,
 * as in "访问https://github.com/a/b了解更多", but not within file names such as "2024年报告.pdf".
 */
const LATIN_PATH = String.raw`(?<=${CHINESE}https?:\/\/)[\w.:-]+\/[\w\/.?#%=&~+@-]*[A-Za-z\d](?=${CHINESE}+(?!${CHINESE}|\.\w))`
/**
 * Round brackets are part of an address only in names such as "Rust_(language)". Otherwise they begin a remark after
 * the address.
 */
const WEB_ADDRESS = new RegExp(
  String.raw`https?:\/\/(?:${HOST_ALONE}|${ROOT_ALONE}|${LATIN_PATH}|${ADDRESS}(?:(?<=_)\(${ADDRESS}\)${ADDRESS})*)`,
  'y',
)
const SENTENCE_ENDINGS = '.,;:!?\'"]’'

/** Code and formulas with longer fences are treated as text, because each fence length needs a separate search. */
const MAX_FENCE_LENGTH = 32

/**
 * Matches text between two backticks that isn't code, such as "`** opens, **`" in "**Ctrl+`** opens, **`code`** does
 * not".
 */
const TEXT_BETWEEN_BACKTICKS = /^`+([*_~]+)(?:[,.;:!?)]*\s|[^\0-\x7f]).*\1|\s[*_~]*`+$/s

/**
 * Matches the rest of "(*args, **kwargs)", "COUNT(*)" and "items[*]" after the first asterisks. Arguments don't contain
 * code, which `closeOpenMarkers` has replaced with "·".
 */
const ARGUMENTS = /(?:[^\s,()[\]{}`·*\\]|,\s?\**){0,99}[)\]}]/y
/** Matches the rest of an emphasized label, as in "a) retry, **b) skip**". */
const LABEL = /(?:[a-z]|\d+)\)\s/iy

/**
 * Parses the inline Markdown of a text. `inLink` is true for the text of a link, in which addresses don't become links
 * themselves.
 */
export function parseInline(text: string, depth = 0, inLink = false): MarkdownInline[] {
  if (text === '') return []
  if (depth >= MAX_MARKDOWN_NESTING_DEPTH || !HAS_MARKUP.test(text))
    return [{ type: 'text', text: decodeEntities(text) }]
  return new InlineReader(text, depth, inLink).read()
}

const linkNode = (href: string, children: MarkdownInline[]): MarkdownInline => ({
  type: 'link',
  href,
  children,
})

class InlineReader {
  private readonly text: string
  private readonly depth: number
  private readonly inLink: boolean
  private at = 0
  private pendingText = ''
  private readonly nodes: MarkdownInline[] = []
  private linkReader: MarkdownLinkReader | null = null
  // Created when first needed, because most texts have neither emphasis nor formulas.
  private closingMarkerPositions: Map<string, number> | null = null
  private unclosedMathFences: Set<string> | null = null
  /** Position of a dollar sign at the end of a price, as in "5$". */
  private priceEnd = -1
  /** Longer runs of backticks have no closing fence in the rest of the text. */
  private maxCodeFence = MAX_FENCE_LENGTH
  /** The first backtick at or after `backtickSearchStart`. */
  private nextBacktick = -1
  private backtickSearchStart = 0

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
      if (marker > this.at) this.pendingText += text.slice(this.at, marker)
      this.at = marker
      if (marker === text.length) break
      if (!this.readMarker(marker)) this.addAsText(1)
    }
    this.flush()
    return this.nodes
  }

  /** Parses what begins with the marker at `at`, and moves to its end. Returns false if the marker is plain text. */
  private readMarker(at: number): boolean {
    switch (this.text.charCodeAt(at)) {
      case CHARACTER_CODES.backslash:
        return this.readEscape(at)
      case CHARACTER_CODES.less:
        return this.readLineBreak(at) || this.readBracketedAddress(at)
      case CHARACTER_CODES.dollar:
        return this.readMath(at)
      case CHARACTER_CODES.backtick:
        return this.readCode(at)
      case CHARACTER_CODES.bang:
        return this.readImage(at)
      case CHARACTER_CODES.bracket:
        return this.readLink(at)
      case CHARACTER_CODES.h:
        return this.readWebAddress(at)
      default:
        return this.readEmphasis(at)
    }
  }

  private addAsText(length: number): void {
    this.pendingText += this.text.slice(this.at, this.at + length)
    this.at += length
  }

  private flush(): void {
    if (this.pendingText !== '') this.nodes.push({ type: 'text', text: decodeEntities(this.pendingText) })
    this.pendingText = ''
  }

  private addNode(inline: MarkdownInline, end: number): true {
    this.flush()
    this.nodes.push(inline)
    this.at = end
    return true
  }

  private parseChildren(text: string): MarkdownInline[] {
    return parseInline(text, this.depth + 1, this.inLink)
  }

  private addAddress(address: string, end: number): true {
    if (!this.inLink) return this.addNode(linkNode(address, [{ type: 'text', text: address }]), end)
    this.pendingText += address
    this.at = end
    return true
  }

  private readEscape(at: number): boolean {
    const next = this.text[at + 1]
    if (next === undefined || !ESCAPABLE.includes(next)) return false
    this.pendingText += next
    this.at = at + 2
    return true
  }

  private readLineBreak(at: number): boolean {
    LINE_BREAK.lastIndex = at
    if (!LINE_BREAK.test(this.text)) return false
    this.pendingText += '\n'
    this.at = LINE_BREAK.lastIndex
    return true
  }

  private readBracketedAddress(at: number): boolean {
    BRACKETED_ADDRESS.lastIndex = at
    const address = BRACKETED_ADDRESS.exec(this.text)?.[1]
    if (!address) return false
    return this.addAddress(address, BRACKETED_ADDRESS.lastIndex)
  }

  private readMath(at: number): true {
    const { text } = this
    const start = endOfRepeatedCharacter(text, at)
    const fence = text.slice(at, start)
    const close = this.mathEnd(fence, start)
    let tex = close < 0 ? '' : text.slice(start, close)
    if (at === this.priceEnd) tex = ''
    else if (close >= 0 && isPriceOrShellVariable(text, fence, start, close)) {
      // In "5$ and 10$, $x$", the dollar sign at the end of a price can't begin a formula.
      if (/^\S\$(?:[\s.,;:!?)]|$)/.test(text.slice(close - 1, close + 2))) this.priceEnd = close
      tex = ''
    }
    if (tex.startsWith(' ') && tex.endsWith(' ') && tex.trim() !== '') tex = tex.slice(1, -1)
    if (tex.trim() !== '') return this.addNode({ type: 'math', tex }, close + fence.length)
    this.addAsText(fence.length)
    return true
  }

  private mathEnd(fence: string, from: number): number {
    const { text } = this
    if (fence.length > MAX_FENCE_LENGTH || this.unclosedMathFences?.has(fence)) return -1
    if (fence.length < 2 && !MARKDOWN_MATH.singleDollarText) return -1
    let close = text.indexOf(fence, from)
    for (;;) {
      // Skip escaped dollar signs: "$\$10 \times 5$" is a single formula.
      if (close >= 0 && this.isEscaped(close)) close = text.indexOf(fence, close + 1)
      else if (close >= 0 && text[close + fence.length] === MARKDOWN_MATH.inline)
        close = text.indexOf(fence, endOfRepeatedCharacter(text, close))
      else break
    }
    if (close < 0) {
      this.unclosedMathFences ??= new Set()
      this.unclosedMathFences.add(fence)
    }
    return close
  }

  /**
   * Parses inline code. If no closing fence has the same number of backticks, tries with fewer. The extra backticks are
   * plain text.
   */
  private readCode(at: number): boolean {
    const { text } = this
    const start = endOfRepeatedCharacter(text, at)
    let ticks = Math.min(start - at, this.maxCodeFence)
    let close = -1
    while (ticks > 0) {
      close = text.indexOf('`'.repeat(ticks), start)
      if (close >= 0) break
      ticks--
      this.maxCodeFence = ticks
    }
    this.addAsText(start - at - ticks)
    return ticks === 0 || this.addNode({ type: 'code', text: text.slice(start, close).trim() }, close + ticks)
  }

  private readImage(at: number): boolean {
    if (this.text.charCodeAt(at + 1) !== CHARACTER_CODES.bracket) return false
    this.linkReader ??= new MarkdownLinkReader(this.text)
    const image = this.linkReader.imageAt(at + 1)
    return (
      image !== null &&
      this.addNode(
        { type: 'image', src: decodeEntities(image.target), alt: decodeEntities(image.label.trim()) },
        image.end,
      )
    )
  }

  private readLink(at: number): boolean {
    if (this.text[at + 1] === ']') return false
    this.linkReader ??= new MarkdownLinkReader(this.text)
    const parsedLink = this.linkReader.linkAt(at)
    if (!parsedLink) return false
    const label = parseInline(parsedLink.label, this.depth + 1, true)
    return this.addNode(linkNode(decodeEntities(parsedLink.target), label), parsedLink.end)
  }

  private readWebAddress(at: number): boolean {
    if (at > 0 && isWordCharacter(this.text.charCodeAt(at - 1))) return false
    WEB_ADDRESS.lastIndex = at
    WEB_ADDRESS.test(this.text)
    const matchedText = this.text.slice(at, WEB_ADDRESS.lastIndex)
    const bracketedHost = matchedText.includes('://[') ? matchedText.indexOf(']') + 1 : 0
    let length = matchedText.length
    while (length !== bracketedHost && SENTENCE_ENDINGS.includes(matchedText.charAt(length - 1))) length--
    // Nothing follows "https://".
    if (length <= 8) return false
    // Remove backslashes, because Markdown editors also escape characters in addresses.
    const address = decodeEntities(matchedText.slice(0, length).replace(/\\(?=[\\`*_~[\]|])/g, ''))
    return this.addAddress(address, at + length)
  }

  private readEmphasis(at: number): boolean {
    const { text } = this
    const code = text.charCodeAt(at)
    const length = text.charCodeAt(at + 1) === code ? 2 : 1
    const from = at + length
    if (code === CHARACTER_CODES.tilde && length === 1) return false
    if (from >= text.length || isWhitespace(text.charCodeAt(from))) return false
    if (
      code === CHARACTER_CODES.underscore &&
      (isWordCharacter(text.charCodeAt(at - 1)) || isWithinWord(text, at))
    )
      return false
    let close = this.emphasisEnd(text.slice(at, from), from)
    const argumentsEnd = findArgumentsEnd(text, at, from)
    if (argumentsEnd >= 0 && (close < 0 || argumentsEnd < close)) {
      this.addAsText(argumentsEnd - at)
      return true
    }
    if (close < 0) return false
    // In "***both***" and "**all and *some***", the first of the three closing markers closes the inner emphasis.
    if (
      length === 2 &&
      text.charCodeAt(close + 2) === code &&
      hasUnclosedMark(text.slice(from, close), text[at])
    )
      close++
    const type = code === CHARACTER_CODES.tilde ? 'strike' : length === 2 ? 'strong' : 'em'
    return this.addNode({ type, children: this.parseChildren(text.slice(from, close)) }, close + length)
  }

  /** Returns the position of the marker that ends the emphasis, or -1. Markers in code have no effect. */
  private emphasisEnd(marker: string, from: number): number {
    const { text } = this
    const cachedEnd = this.closingMarkerPositions?.get(marker)
    if (cachedEnd !== undefined && (cachedEnd < 0 || cachedEnd >= from)) return cachedEnd
    let close = text.indexOf(marker, from)
    let code = this.findBacktick(from)
    while (close >= 0) {
      if (code < close) {
        const codeEnd = this.codeEnd(code)
        if (codeEnd > close) {
          if (this.closes(marker, close) && TEXT_BETWEEN_BACKTICKS.test(text.slice(code, codeEnd))) break
          close = text.indexOf(marker, codeEnd)
        }
        code = this.findBacktick(codeEnd)
      } else if (this.closes(marker, close)) break
      else close = text.indexOf(marker, close + (this.isEscaped(close) ? 1 : marker.length))
    }
    this.closingMarkerPositions ??= new Map()
    this.closingMarkerPositions.set(marker, close)
    return close
  }

  /** Returns the position of the next backtick, or the end of the text. */
  private findBacktick(from: number): number {
    if (from < this.backtickSearchStart || from > this.nextBacktick) {
      const at = this.text.indexOf('`', from)
      this.nextBacktick = at < 0 ? this.text.length : at
      this.backtickSearchStart = from
    }
    return this.nextBacktick
  }

  /** Returns the end of the code that begins at `at`, or of its backticks if they are plain text. */
  private codeEnd(at: number): number {
    if (this.isEscaped(at)) return at + 1
    const start = endOfRepeatedCharacter(this.text, at)
    const close = this.text.indexOf(this.text.slice(at, start), start)
    return close < 0 ? start : close + start - at
  }

  private closes(marker: string, at: number): boolean {
    const { text } = this
    const code = marker.charCodeAt(0)
    const before = text.charCodeAt(at - 1)
    const after = text.charCodeAt(at + marker.length)
    if (isWhitespace(before) || this.isEscaped(at)) return false
    // In "**call f(**kwargs)**", the second marker belongs to the code. In "**Ports (**80)", it ends the emphasis.
    if (findArgumentsEnd(text, at, at + marker.length) >= 0 && isWordCharacter(text.charCodeAt(at - 2)))
      return false
    if (code === CHARACTER_CODES.underscore && isWordCharacter(after)) return false
    return marker.length === 2 || (before !== code && after !== code)
  }

  private isEscaped(at: number): boolean {
    let from = at
    while (this.text.charCodeAt(from - 1) === CHARACTER_CODES.backslash) from--
    return (at - from) % 2 === 1
  }
}

/** An underscore inside a word doesn't begin emphasis, as in "值班_2027_新.csv". It may end emphasis, as in "，_重点_是". */
export const isWithinWord = (text: string, index: number): boolean =>
  /^[\p{L}\p{M}\p{N}]_[\p{L}\p{M}\p{N}]/u.test(text.slice(index - 1, index + 2))

/**
 * If the asterisks from `at` to `end` belong to arguments, as in "f(*args)", "f(a, *args)" or "COUNT(*)", returns the
 * index after the closing bracket, otherwise -1.
 */
export function findArgumentsEnd(text: string, at: number, end: number): number {
  if (text.charCodeAt(at) !== CHARACTER_CODES.star) return -1
  const before = text.charCodeAt(at - 1)
  const afterComma = before === CHARACTER_CODES.space && text.charCodeAt(at - 2) === CHARACTER_CODES.comma
  if (
    !afterComma &&
    before !== CHARACTER_CODES.openParen &&
    before !== CHARACTER_CODES.bracket &&
    before !== CHARACTER_CODES.brace
  )
    return -1
  // Unlike "(**c) stop**)", "(*p) or (*q)" contains pointers.
  const canBeLabel = afterComma || (end - at === 2 && !isWordCharacter(text.charCodeAt(at - 2)))
  LABEL.lastIndex = end
  if (canBeLabel && LABEL.test(text)) return -1
  ARGUMENTS.lastIndex = end
  return ARGUMENTS.test(text) ? ARGUMENTS.lastIndex : -1
}

/**
 * Whether the text from `start` to `close`, between two fences such as "$" or "$$", is part of a price or variable, as in
 * "$5 to $10" and "$HOME or $PATH". Between single dollar signs, text that ends with a space, but doesn't begin with one,
 * is never a formula.
 */
export function isPriceOrShellVariable(text: string, fence: string, start: number, close: number): boolean {
  const tex = text.slice(start, close)
  // In "Lunch ($$), dinner ($$)" and "Revenue ($) and cost ($)", the dollar signs are levels or units.
  if (AFTER_PRICE_LEVEL.test(tex)) return true
  if (fence !== MARKDOWN_MATH.inline) return false
  if (tex.includes('`') || /^\S.*\s$/s.test(tex)) return true
  // In "$ npm install\n$ npm test", the dollar signs are prompts.
  if (/^ .*\n\s*$/.test(tex)) return true
  // "the $ sign and the $ prompt" and "5 $ y 10 $" contain no formulas, unlike "$ n log n $".
  AMOUNTS.lastIndex = start - 1
  if (/^\s/.test(tex) && !FORMULA_SIGN.test(tex) && (WORDS.test(tex) || AMOUNTS.test(text))) return true
  const before = text[start - 2] ?? ''
  const after = text[close + 1] ?? ''
  // In "$HOME/bin:$PATH", '"$A" or "$B"' and "$HOME和$PATH", the second dollar sign begins a variable name.
  if (/[\w{]/.test(after) && /(?:["“‘([/:=\u3000-\u9fff\uff00-\uffef]|\s')$/.test(tex)) return true
  return !TEX_START_PATTERN.test(tex) && (/\w/.test(before) || /\d/.test(after))
}

/** No formula begins like this. */
const AFTER_PRICE_LEVEL = /^[),;]./s
/** Matches formulas that may contain words, such as "total cost = 5", "f(total cost)" and "\text{total cost}". */
const FORMULA_SIGN = /[\\^_{}]|\p{L}(?:\(|\s?[=<>])/u
/** Matches adjacent words, as in "sign and the" and "符号和". Formulas such as "n log n" and "ab + bc" have none. */
const WORDS = /\p{L}{2}\S?\s\p{L}{2}|\p{Lo}{2}/u
/**
 * Matches from the first dollar sign of "5 $ et 10 $", "5 $ net (4 $)", "5 Mio. $ or $x$" and "$ 5 y $ 8", but not of
 * "3 $ x + 1 $".
 */
const AMOUNTS =
  /(?<=\d\s(?:\p{L}+\.?\s)?)\$\s(?:[^()$]*(?:\([^)$]*\$|\))|\D\S*\s(?:\d|\$\w|\p{L}{2}))|\$\s\d[^$]*\$(?:\s\d|\w)/uy

/** Text that is always a formula, because no price or variable begins like this: "H$_2$O" and "n$\ge$3". */
export const TEX_START_PATTERN = /^[\\^_]/

function hasUnclosedMark(text: string, mark = ''): boolean {
  const singleMarks = text.replace(/(``?).*?\1/gs, '').replaceAll(mark + mark, '')
  return singleMarks.split(mark).length % 2 === 0
}
