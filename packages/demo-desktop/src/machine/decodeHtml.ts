// The text of a page as a browser would read it. What is put before its scripts has to stand in the same letters.

/** Of a page without any word on it, browsers of most languages take this. */
const FALLBACK_ENCODING = 'windows-1252'
const BYTE_ORDER_MARKS: [mark: number[], encoding: string][] = [
  [[0xef, 0xbb, 0xbf], 'utf-8'],
  [[0xff, 0xfe], 'utf-16le'],
  [[0xfe, 0xff], 'utf-16be'],
]
/** So far browsers look for it. */
const CHARSET_SEARCH_BYTES = 1024

/** The mark at its beginning counts most, then what its server says, then what the page says of itself. */
export function decodeHtml(bytes: Buffer, contentType = ''): string {
  const bomEncoding = BYTE_ORDER_MARKS.find(([mark]) =>
    mark.every((byte, place) => bytes[place] === byte),
  )?.[1]
  const headerEncoding = findCharset(contentType)
  // A page that can be read so far is not in double bytes, whatever it says.
  const documentEncoding = findCharset(bytes.subarray(0, CHARSET_SEARCH_BYTES).toString('latin1'))?.replace(
    /^utf-?16.*/i,
    'utf-8',
  )
  // A script that names letters writes or reads something else in them.
  const declaredEncoding = /script|css/.test(contentType) ? undefined : documentEncoding
  for (const encoding of [bomEncoding, headerEncoding, declaredEncoding]) {
    try {
      if (encoding) return new TextDecoder(encoding).decode(bytes)
    } catch {
      // One that nobody knows is none.
    }
  }
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(FALLBACK_ENCODING).decode(bytes)
  }
}

const findCharset = (text: string) => /charset\s*=\s*["']?\s*([\w:.-]+)/i.exec(text)?.[1]
