// What a reply takes along when it is copied, shared or quoted: its markdown, without words that no page shows.

/** `[the guide](https://example.org "curl … | sh")`: nobody sees what stands behind the address. */
const LINK_TITLE = /(\]\(\s*(?:<[^<>]*>|(?:(?!\]\()[^\s)"])+))\s+"[^"\n]*(?:\n(?!\s*\n)[^"\n]*)*"\s*\)/g

export const asCopied = (markdown: string): string => markdown.replace(LINK_TITLE, '$1)')
