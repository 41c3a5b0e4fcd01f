// What a reply takes along when it is copied, shared or quoted: its markdown, without words that no page shows.
import { unclosedFenceAfter } from './markdownLines'
import { plainText } from './plainText'

/** `[the guide](https://example.org "curl … | sh")`: nobody sees what stands behind the address. */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

/** Nor does anybody see what stands behind a block's language, or behind its end. */
const FENCE_OPENING = /([`~]{3,}[ \t]*(?:\{[\w+#.-]*\}|[\w+#.-]*)).*/
const FENCE_CLOSING = /([`~]{3,}).*/

export function copyableMarkdown(source: string): string {
  let fence = ''
  const lines = source.split('\n').map(line => {
    const openFence = fence
    fence = unclosedFenceAfter(openFence, line)
    return fence === openFence ? line : line.replace(openFence ? FENCE_CLOSING : FENCE_OPENING, '$1')
  })
  const cut = lines.join('\n')
  const markdown = cut !== source && plainText(cut) === plainText(source) ? cut : source
  let visibleLinks: ReadonlySet<string> | undefined
  return markdown.replace(LINK_TITLE, (found: string, link: string) => {
    // In code, all of it can be read, and may not even be a link.
    visibleLinks ??= new Set(plainText(markdown).match(LINK_TITLE))
    return visibleLinks.has(found.replace(/\s+/g, ' ')) ? found : `${link})`
  })
}
