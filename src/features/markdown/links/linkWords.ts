// What a link reads as: with the text around it, of which it may seem to be a part.
import { inlinePlainText } from '../text/plainText'
import type { MarkdownInline } from '../text/tree'
import type { LinkWords } from './readsAsAnother'

/** `own` are the pieces of one link of the `paragraph`. */
export function linkWords(paragraph: readonly MarkdownInline[], own: readonly MarkdownInline[]): LinkWords {
  let before = ''
  let after = ''
  let isBehind = false
  const read = (nodes: readonly MarkdownInline[]) => {
    for (const node of nodes) {
      if ('children' in node && node.children === own) isBehind = true
      else if ('children' in node) read(node.children)
      else if (isBehind) after += inlinePlainText([node])
      else before += inlinePlainText([node])
    }
  }
  read(paragraph)
  return { before, words: inlinePlainText(own), after }
}
