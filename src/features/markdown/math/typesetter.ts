// Turns one TeX formula into SVG text. Everything heavy about formulas is loaded through this module.
import { liteAdaptor } from 'mathjax-full/js/adaptors/liteAdaptor.js'
import { HTMLDocument } from 'mathjax-full/js/handlers/html/HTMLDocument.js'
import { NodeFactory } from 'mathjax-full/js/input/tex/NodeFactory.js'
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

/** A formula that makes more symbols or letters than this fails: short macros can stand for millions of them. */
const MAX_SYMBOLS = 1000
/** A colour or size holds all that follows it, so that many of them nest deeply. */
const SYMBOLS_PER_STYLE = 10
const MAX_MACROS = 300

/** What such a formula defines stays in its typesetter, which must not serve the next one. */
const CONTAINS_DEFINITION = /\\(?:[a-z]?def|let|(?:re)?new|provide|Declare|label)/

type Typeset = (tex: string, display: boolean) => string

let reusableTypesetter: Typeset | null = null

/** Throws, or answers with an error mark in the SVG, when the formula can't be read. */
export function typesetToSvg(tex: string, isDisplayMode: boolean): string {
  const typesetter = reusableTypesetter ?? createTypesetter()
  // Set again only after a formula that went well and left nothing behind.
  reusableTypesetter = null
  const svg = typesetter(withPlainTags(tex), isDisplayMode)
  if (!CONTAINS_DEFINITION.test(tex)) reusableTypesetter = typesetter
  return svg
}

/** A numbered equation would be as wide as its page; its number follows it instead. */
function withPlainTags(tex: string): string {
  return tex
    .replace(/\\label\s*\{[^{}]*\}/g, '')
    .replace(/\\tag\s*(\*?)\s*\{([^{}]*)\}/g, (_, star, tag) => `\\qquad\\text{${star ? tag : `(${tag})`}}`)
}

function createTypesetter(): Typeset {
  const adaptor = liteAdaptor()
  const input = new TeX({ packages: PACKAGES, maxMacros: MAX_MACROS })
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
    // The first letter is counted with the symbol that holds it.
    countSymbols(Math.max(text.length - 1, 0))
    return NodeFactory.createText(factory, text)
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
