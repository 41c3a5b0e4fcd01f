/** A diagram as agents put it into a reply. */
export const fence = (text: string) => `\`\`\`vurezad\n${text.trim()}\n\`\`\``
