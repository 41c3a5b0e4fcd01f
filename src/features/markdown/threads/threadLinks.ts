// Links with which agents point to other chats: "tarn://thread/ID" and "thread:ID".
const PREFIXES = ['tarn://thread/', 'thread:']

/** The thread's id, or null when the target is no thread link. */
export function parseThreadChipHref(target: string): string | null {
  const text = target.trim()
  const prefix = PREFIXES.find(start => text.startsWith(start))
  return prefix === undefined ? null : parseThreadOrVisualId(text.slice(prefix.length))
}

/** What follows the id, from the first "/", "?" or "#" on, is ignored. */
export function parseThreadOrVisualId(linkPath: string): string | null {
  return linkPath.slice(0, linkPath.search(/[/?#]|$/)).trim() || null
}
