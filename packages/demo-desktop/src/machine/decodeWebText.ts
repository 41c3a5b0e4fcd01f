// Decodes pages, scripts and style sheets as a browser would, so that the desktop can change their text before it sends
// them to a phone. They are then sent as UTF-8.

/** The encoding that most browsers assume if a page doesn't declare one. */
const FALLBACK_ENCODING = 'windows-1252'
const BYTE_ORDER_MARKS: [mark: number[], encoding: string][] = [
  [[0xef, 0xbb, 0xbf], 'utf-8'],
  [[0xff, 0xfe], 'utf-16le'],
  [[0xfe, 0xff], 'utf-16be'],
]
/** Browsers search this many bytes of a page for a declared encoding. */
const CHARSET_SEARCH_BYTES = 1024

/**
 * Takes the encoding from the byte order mark, or else from the content type that the server sent, or else from the
 * page itself.
 */
export function decodeWebText(bytes: Buffer, contentType = ''): string {
  const bomEncoding = BYTE_ORDER_MARKS.find(([mark]) =>
    mark.every((byte, index) => bytes[index] === byte),
  )?.[1]
  const headerEncoding = findCharset(contentType)
  // A declaration that can be read byte by byte isn't in UTF-16. So if it says "utf-16" nevertheless, use UTF-8.
  const documentEncoding = findCharset(bytes.subarray(0, CHARSET_SEARCH_BYTES).toString('latin1'))?.replace(
    /^utf-?16.*/i,
    'utf-8',
  )
  // A charset in a script or style sheet doesn't describe the file itself, so ignore it.
  const declaredEncoding = /script|css/.test(contentType) ? undefined : documentEncoding
  for (const encoding of [bomEncoding, headerEncoding, declaredEncoding]) {
    try {
      if (encoding) return new TextDecoder(encoding).decode(bytes)
    } catch {
      // Ignore unknown encodings.
    }
  }
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(FALLBACK_ENCODING).decode(bytes)
  }
}

const findCharset = (text: string) => /charset\s*=\s*["']?\s*([\w:.-]+)/i.exec(text)?.[1]
