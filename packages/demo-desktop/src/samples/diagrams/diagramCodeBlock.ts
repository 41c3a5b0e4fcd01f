/** A diagram as agents put it into a reply. */
export const diagramCodeBlock = (diagramText: string) => `\`\`\`vurezad\n${diagramText.trim()}\n\`\`\``
