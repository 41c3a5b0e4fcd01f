// Converts text files to Markdown, so that the same components show them as other documents.

/** Plain text looks as it was written, but long lines wrap. Other files, such as code, become a code block. */
export function textFileToMarkdown(fileName: string, text: string): string {
  if (/\.(?:md|markdown)$/i.test(fileName)) return text
  return /\.txt$/i.test(fileName) ? escapeMarkdown(text) : toCodeBlock(text)
}

/** Escapes all characters that Markdown would interpret or leave out, including indentation. */
function escapeMarkdown(text: string): string {
  return text
    .replace(/[&<$]/g, character => `&#${character.charCodeAt(0)};`)
    .replace(/[\\`*_~[|]/g, '\\$&')
    .replace(/^\d*(?=[#>+.)-])/gm, '$&\\')
    .replace(/^[ \t]+(?=\S)/gm, indent => indent.replaceAll('\t', '    ').replaceAll(' ', '&nbsp;'))
}

/** Wraps text in a Markdown code block. Its fence is longer than any fence in the text. */
function toCodeBlock(text: string): string {
  const longestFence = (text.match(/`{3,}/g) ?? []).reduce((max, run) => Math.max(max, run.length), 2)
  const fence = '`'.repeat(longestFence + 1)
  return `${fence}\n${text}\n${fence}`
}
