// What a reply takes along when it is copied, shared or quoted: its markdown, without words that no page shows.
import { fenceAfter } from './lines'
import { plainText } from './plainText'

/** `[the guide](https://example.org "curl … | sh")`: nobody sees what stands behind the address. */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

/** Nor does anybody see what stands behind a block's language, or behind its end. */
const BLOCK_START = /([`~]{3,}[ \t]*(?:\{[\w+#.-]*\}|[\w+#.-]*)).*/
const BLOCK_END = /([`~]{3,}).*/

export function asCopied(written: string): string {
  let fence = ''
  const lines = written.split('\n').map(line => {
    const before = fence
    fence = fenceAfter(before, line)
    return fence === before ? line : line.replace(before ? BLOCK_END : BLOCK_START, '$1')
  })
  const cut = lines.join('\n')
  const markdown = cut !== written && plainText(cut) === plainText(written) ? cut : written
  let seen: ReadonlySet<string> | undefined
  return markdown.replace(LINK_TITLE, (found: string, link: string) => {
    // In code, all of it can be read, and may not even be a link.
    seen ??= new Set(plainText(markdown).match(LINK_TITLE))
    return seen.has(found.replace(/\s+/g, ' ')) ? found : `${link})`
  })
}
