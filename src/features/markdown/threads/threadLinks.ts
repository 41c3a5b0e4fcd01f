// Links that agents write to refer to other chats: "tarn://thread/ID" and "thread:ID".
const PREFIXES = ['tarn://thread/', 'thread:']

/** Returns the id of the thread, or null if the target isn't a link to a thread. */
export function parseThreadChipHref(target: string): string | null {
  const text = target.trim()
  const prefix = PREFIXES.find(start => text.startsWith(start))
  return prefix === undefined ? null : parseLeadingId(text.slice(prefix.length))
}

/** Returns the id at the start of the text. Everything from the first "/", "?" or "#" on is ignored. */
export function parseLeadingId(linkPath: string): string | null {
  return linkPath.slice(0, linkPath.search(/[/?#]|$/)).trim() || null
}
