// What a link reads as: with the text around it, of which it may seem to be a part.

import type { MarkdownInline } from '../text/markdownTree'
import { inlinePlainText } from '../text/plainText'
import type { LinkWithSurroundingText } from './findMisleadingAddress'

/** `linkNodes` are the pieces of one link of the `paragraph`. */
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

/** What is seen of a formula such as "\text{github}.\text{com}". Many a sign can pass for a point. */
const visibleTexLetters = (tex: string) =>
  tex
    .replace(/\\(?:unicode|char)\W*\w+|\\[a-z]+(?!\s*\{|[a-z])/gi, '.')
    .replace(/\\[a-z]+|[\\{}\s]/gi, '')
    .replace(/\.+/g, '.')
