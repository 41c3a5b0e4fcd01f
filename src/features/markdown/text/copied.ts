// What a reply takes along when it is copied, shared or quoted: its markdown, without words that no page shows.
import { plainText } from './plainText'

/** `[the guide](https://example.org "curl … | sh")`: nobody sees what stands behind the address. */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

export function asCopied(markdown: string): string {
  let seen: ReadonlySet<string> | undefined
  return markdown.replace(LINK_TITLE, (found: string, link: string) => {
    // In code, all of it can be read, and may not even be a link.
    seen ??= new Set(plainText(markdown).match(LINK_TITLE))
    return seen.has(found.replace(/\s+/g, ' ')) ? found : `${link})`
  })
}
