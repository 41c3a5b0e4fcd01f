// Links with which agents point to other chats: "tarn://thread/ID" and "thread:ID".
const PREFIXES = ['tarn://thread/', 'thread:']

/** The thread's id, or null when the target is no thread link. */
export function parseThreadChipHref(target: string): string | null {
  const text = target.trim()
  const prefix = PREFIXES.find(start => text.startsWith(start))
  return prefix === undefined ? null : idUpToPath(text.slice(prefix.length))
}

/** What follows the id, from the first "/", "?" or "#" on, is ignored. */
export function idUpToPath(text: string): string | null {
  return text.slice(0, text.search(/[/?#]|$/)).trim() || null
}
