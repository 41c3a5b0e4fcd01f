// What a link reads as: with the text around it, of which it may seem to be a part.
import { inlinePlainText } from '../text/plainText'
import type { MarkdownInline } from '../text/tree'
import type { LinkWords } from './readsAsAnother'

/** `own` are the pieces of one link of the `paragraph`. */
export function linkWords(paragraph: readonly MarkdownInline[], own: readonly MarkdownInline[]): LinkWords {
  const read = { before: '', words: '', after: '' }
  let place: keyof typeof read = 'before'
  const add = (nodes: readonly MarkdownInline[]) => {
    if (nodes === own) place = 'words'
    for (const node of nodes) {
      if ('children' in node) add(node.children)
      else read[place] += node.type === 'math' ? lettersOf(node.tex) : inlinePlainText([node])
    }
    if (nodes === own) place = 'after'
  }
  add(paragraph)
  return read
}

/** What is seen of a formula such as "\text{github}.\text{com}". Many a sign can pass for a point. */
const lettersOf = (tex: string) =>
  tex
    .replace(/\\(?:unicode|char)\W*\w+|\\[a-z]+(?!\s*\{|[a-z])/gi, '.')
    .replace(/\\[a-z]+|[\\{}\s]/gi, '')
    .replace(/\.+/g, '.')
