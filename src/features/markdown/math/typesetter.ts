// Converts a TeX formula to SVG. The large typesetting library is imported only here.
import { liteAdaptor } from 'mathjax-full/js/adaptors/liteAdaptor.js'
import { HTMLDocument } from 'mathjax-full/js/handlers/html/HTMLDocument.js'
import { NodeFactory } from 'mathjax-full/js/input/tex/NodeFactory.js'
import { RegExpMap } from 'mathjax-full/js/input/tex/SymbolMap.js'
import { TeX } from 'mathjax-full/js/input/tex.js'
import 'mathjax-full/js/input/tex/ams/AmsConfiguration.js'
import 'mathjax-full/js/input/tex/base/BaseConfiguration.js'
import 'mathjax-full/js/input/tex/boldsymbol/BoldsymbolConfiguration.js'
import 'mathjax-full/js/input/tex/braket/BraketConfiguration.js'
import 'mathjax-full/js/input/tex/cancel/CancelConfiguration.js'
import 'mathjax-full/js/input/tex/color/ColorConfiguration.js'
import 'mathjax-full/js/input/tex/newcommand/NewcommandConfiguration.js'
import 'mathjax-full/js/input/tex/noundefined/NoUndefinedConfiguration.js'
import { SVG } from 'mathjax-full/js/output/svg.js'

const PACKAGES = ['base', 'ams', 'newcommand', 'noundefined', 'boldsymbol', 'color', 'cancel', 'braket']

/**
 * A formula with more symbols or letters than this is rejected, because short macros can expand to millions of them.
 */
const MAX_SYMBOLS = 1000
/** Each color or size command counts as this many symbols, because many of them create deeply nested elements. */
const SYMBOLS_PER_STYLE = 10
const MAX_MACROS = 300

/**
 * Matches formulas that define a name. The typesetter would remember the name, so the next formula needs a new
 * typesetter.
 */
const CONTAINS_DEFINITION = /\\(?:[a-z]?def|let|(?:re)?new|provide|Declare|label)/

/**
 * Matches what the typesetter leaves escaped in `\text{…}`. Its package for commands in text would also handle this,
 * but it rejects text such as "total_cost", and leaves out everything after "%".
 */
const ESCAPED_CHARACTER = /\\([%&#_ ,])/g
const THIN_SPACE = '\u2009'

/** Handles currency signs, because the typesetter fails for "€" and others that are missing in its own tables. */
const CURRENCY_SIGNS = new RegExpMap(
  'currency-signs',
  (parser, sign) => parser.Push(parser.create('token', 'mi', { mathvariant: 'normal' }, sign)),
  /[\u20a0-\u20cf]/,
)

type Typeset = (tex: string, display: boolean) => string

let reusableTypesetter: Typeset | null = null

/** Throws an error, or returns an SVG with an error mark, if the formula is invalid. */
export function typesetToSvg(tex: string, isDisplayMode: boolean): string {
  const typesetter = reusableTypesetter ?? createTypesetter()
  // Use the typesetter again only if this formula succeeds and defines nothing.
  reusableTypesetter = null
  const svg = typesetter(withLines(withPlainTags(tex)), isDisplayMode)
  if (!CONTAINS_DEFINITION.test(tex)) reusableTypesetter = typesetter
  return svg
}

/** Places the number of an equation directly after it. Otherwise, the equation would be as wide as its page. */
function withPlainTags(tex: string): string {
  return tex
    .replace(/\\label\s*\{[^{}]*\}/g, '')
    .replace(/\\tag\s*(\*?)\s*\{([^{}]*)\}/g, (_, star, tag) => `\\qquad\\text{${star ? tag : `(${tag})`}}`)
}

const LINE_STRUCTURE = /\\(?:(begin|left(?![a-z]))|(end|right(?![a-z]))|(\\)|[a-z]+|.)|([{}&])/gis

/**
 * Puts the lines of a formula below each other if it separates them by `\\`, but has no environment such as `gathered`
 * around them. The typesetter would write them all on one line.
 */
function withLines(tex: string): string {
  let depth = 0
  let hasLines = false
  let isAligned = false
  for (const [, opening, closing, newLine, character] of tex.matchAll(LINE_STRUCTURE)) {
    if (opening || character === '{') depth++
    else if (closing || character === '}') depth--
    else if (depth === 0 && newLine) hasLines = true
    else if (depth === 0 && character === '&') isAligned = true
  }
  if (!hasLines) return tex
  const environment = isAligned ? 'aligned' : 'gathered'
  // Without its own option "[c]", the environment would read a "[…]" at the start of the formula as its option. The line
  // break ends a comment on the last line.
  return `\\begin{${environment}}[c]${tex}\n\\end{${environment}}`
}

function createTypesetter(): Typeset {
  const adaptor = liteAdaptor()
  const input = new TeX({ packages: PACKAGES, maxMacros: MAX_MACROS })
  input.parseOptions.handlers.get('character').add([CURRENCY_SIGNS.name], null!)
  let symbols = 0
  const countSymbols = (more: number) => {
    symbols += more
    if (symbols > MAX_SYMBOLS) throw new Error('The formula is too large.')
  }
  input.parseOptions.nodeFactory.set('node', (factory, kind, children, properties, text) => {
    countSymbols(kind === 'mstyle' ? SYMBOLS_PER_STYLE : 1)
    return NodeFactory.createNode(factory, kind, children, properties, text)
  })
  input.parseOptions.nodeFactory.set('text', (factory, text) => {
    // The first letter is already counted with the symbol that contains it.
    countSymbols(Math.max(text.length - 1, 0))
    return NodeFactory.createText(
      factory,
      text.replace(ESCAPED_CHARACTER, (_, character) => (character === ',' ? THIN_SPACE : character)),
    )
  })
  const output = new SVG({ fontCache: 'none' })
  const document = new HTMLDocument(adaptor.parse('', 'text/html'), adaptor, {
    InputJax: input,
    OutputJax: output,
  })
  return (tex, display) => {
    symbols = 0
    return adaptor.innerHTML(document.convert(tex, { display }))
  }
}
