/** Wraps text in a Markdown code block. Its fence is longer than any fence in the text. */
export function toCodeBlock(text: string): string {
  const longestFence = (text.match(/`{3,}/g) ?? []).reduce((max, run) => Math.max(max, run.length), 2)
  const fence = '`'.repeat(longestFence + 1)
  return `${fence}\n${text}\n${fence}`
}
