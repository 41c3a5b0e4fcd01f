/** Wraps a diagram in a Markdown code block, as agents do in their replies. */
export const diagramCodeBlock = (diagramText: string) => `\`\`\`vurezad\n${diagramText.trim()}\n\`\`\``
