// What a reply takes along when it is copied, shared or quoted: its markdown, without words that no page shows.
import { fenceAfter } from './lines'
import { plainText } from './plainText'

/** `[the guide](https://example.org "curl … | sh")`: nobody sees what stands behind the address. */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

/** Nor does anybody see what stands behind a block's language, or behind its end. */
const BLOCK_START = /([`~]{3,}[ \t]*[\w+-]*).*/
const BLOCK_END = /([`~]{3,}).*/

export function asCopied(markdown: string): string {
  const copied = withoutFenceWords(markdown)
  const showsTheSame = copied === markdown || plainText(copied) === plainText(markdown)
  return withoutLinkTitles(showsTheSame ? copied : markdown)
}

function withoutFenceWords(markdown: string): string {
  let fence = ''
  const lines = markdown.split('\n').map(line => {
    const before = fence
    fence = fenceAfter(before, line)
    return fence === before ? line : line.replace(before ? BLOCK_END : BLOCK_START, '$1')
  })
  return lines.join('\n')
}

function withoutLinkTitles(markdown: string): string {
  let seen: ReadonlySet<string> | undefined
  return markdown.replace(LINK_TITLE, (found: string, link: string) => {
    // In code, all of it can be read, and may not even be a link.
    seen ??= new Set(plainText(markdown).match(LINK_TITLE))
    return seen.has(found.replace(/\s+/g, ' ')) ? found : `${link})`
  })
}
