/** The lines of a Tarnbot's notes, each without the marks of its list or heading. */
export function parseMemoryRecallEntries(text: string): string[] {
  return text
    .split(/\r?\n/)
    .map(line => line.replace(/^[-*#>\s]+/, '').trim())
    .filter(Boolean)
}
