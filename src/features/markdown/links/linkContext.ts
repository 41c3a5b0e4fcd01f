// Collects the text of a link and the text around it, because together they may look like a single address.

import type { MarkdownInline } from '../text/markdownTree'
import { inlinePlainText } from '../text/plainText'
import type { LinkWithSurroundingText } from './findMisleadingAddress'

/** `linkNodes` are the nodes of one of the links in `paragraph`. */
export function linkContext(
  paragraph: readonly MarkdownInline[],
  linkNodes: readonly MarkdownInline[],
): LinkWithSurroundingText {
  const context = { before: '', words: '', after: '' }
  let section: keyof typeof context = 'before'
  const add = (nodes: readonly MarkdownInline[]) => {
    if (nodes === linkNodes) section = 'words'
    for (const node of nodes) {
      if ('children' in node) add(node.children)
      else context[section] += node.type === 'math' ? visibleTexLetters(node.tex) : inlinePlainText([node])
    }
    if (nodes === linkNodes) section = 'after'
  }
  add(paragraph)
  return context
}

/**
 * Returns the visible letters of a formula: `"\text{github}.\text{com}"` → `"github.com"`. Other commands become a dot,
 * because many symbols look like one.
 */
const visibleTexLetters = (tex: string) =>
  tex
    .replace(/\\(?:unicode|char)\W*\w+|\\[a-z]+(?!\s*\{|[a-z])/gi, '.')
    .replace(/\\[a-z]+|[\\{}\s]/gi, '')
    .replace(/\.+/g, '.')
