// Prepares the Markdown of a reply for copying, sharing and quoting: removes text that the user can't see in the
// rendered reply.
import { unclosedFenceAfter } from './markdownLines'
import { plainText } from './plainText'

/**
 * Matches links with a title, as in `[the guide](https://example.org "curl … | sh")`. The title after the address is
 * invisible.
 */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

/**
 * Match the fences of code blocks. Text after the language, or after the closing fence, is invisible in the rendered
 * reply.
 */
const FENCE_OPENING = /([`~]{3,}[ \t]*(?:\{[\w+#.-]*\}|[\w+#.-]*)).*/
const FENCE_CLOSING = /([`~]{3,}).*/

export function removeUnrenderedMarkdown(source: string): string {
  let fence = ''
  const lines = source.split('\n').map(line => {
    const openFence = fence
    fence = unclosedFenceAfter(openFence, line)
    return fence === openFence ? line : line.replace(openFence ? FENCE_CLOSING : FENCE_OPENING, '$1')
  })
  const cut = lines.join('\n')
  // Keep the original if this has removed visible text, too.
  const markdown = cut !== source && plainText(cut) === plainText(source) ? cut : source
  let visibleLinks: ReadonlySet<string> | undefined
  return markdown.replace(LINK_TITLE, (match: string, link: string) => {
    // Keep titles in code, where the user can see them.
    visibleLinks ??= new Set(plainText(markdown).match(LINK_TITLE))
    return visibleLinks.has(match.replace(/\s+/g, ' ')) ? match : `${link})`
  })
}
