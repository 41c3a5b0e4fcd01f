// Reads files from a zip archive, the container format of office documents.
import { inflateRawSync } from 'node:zlib'

const DIRECTORY_END_SIGNATURE = 0x06054b50
const ENTRY_SIGNATURE = 0x02014b50
const STORED = 0
const DEFLATED = 8
/** Larger parts are refused, because a small archive can unpack to gigabytes. */
const MAX_ENTRY_BYTES = 64 * 1_048_576

/** Returns the content of a file, or null if the archive doesn't contain it. Throws if the archive is damaged. */
export type ReadZipEntry = (entryName: string) => Buffer | null

export function openZipArchive(bytes: Buffer): ReadZipEntry {
  const end = bytes.lastIndexOf(Buffer.from('PK\x05\x06', 'latin1'))
  if (end < 0 || bytes.readUInt32LE(end) !== DIRECTORY_END_SIGNATURE)
    throw new Error('This isn’t a zip archive.')
  const headerOffsets = new Map<string, number>()
  let at = bytes.readUInt32LE(end + 16)
  for (let remaining = bytes.readUInt16LE(end + 10); remaining > 0; remaining--) {
    if (bytes.readUInt32LE(at) !== ENTRY_SIGNATURE) throw new Error('The archive is damaged.')
    const nameLength = bytes.readUInt16LE(at + 28)
    headerOffsets.set(bytes.toString('utf8', at + 46, at + 46 + nameLength), at)
    at += 46 + nameLength + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32)
  }
  return name => {
    const headerOffset = headerOffsets.get(name)
    if (headerOffset === undefined) return null
    const method = bytes.readUInt16LE(headerOffset + 10)
    const size = bytes.readUInt32LE(headerOffset + 20)
    const localHeader = bytes.readUInt32LE(headerOffset + 42)
    const start =
      localHeader + 30 + bytes.readUInt16LE(localHeader + 26) + bytes.readUInt16LE(localHeader + 28)
    const compressed = bytes.subarray(start, start + size)
    if (method === STORED) return compressed
    if (method !== DEFLATED) throw new Error('The archive uses an unsupported compression method.')
    return inflateRawSync(compressed, { maxOutputLength: MAX_ENTRY_BYTES })
  }
}
