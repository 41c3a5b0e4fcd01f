// Takes files out of a zip archive, which is what the files of office programs are.
import { inflateRawSync } from 'node:zlib'

const END = 0x06054b50
const ENTRY = 0x02014b50
const STORED = 0
const DEFLATED = 8
/** A part that unpacks to more is no document. */
const LARGEST_PART = 64 * 1_048_576

/** Null when there is no such file in it. Throws when the archive is none. */
export type Archive = (name: string) => Buffer | null

export function openZip(bytes: Buffer): Archive {
  const end = bytes.lastIndexOf(Buffer.from('PK\x05\x06', 'latin1'))
  if (end < 0 || bytes.readUInt32LE(end) !== END) throw new Error('This isn’t a zip archive.')
  const entries = new Map<string, number>()
  let at = bytes.readUInt32LE(end + 16)
  for (let left = bytes.readUInt16LE(end + 10); left > 0; left--) {
    if (bytes.readUInt32LE(at) !== ENTRY) throw new Error('The archive is damaged.')
    const nameLength = bytes.readUInt16LE(at + 28)
    entries.set(bytes.toString('utf8', at + 46, at + 46 + nameLength), at)
    at += 46 + nameLength + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32)
  }
  return name => {
    const entry = entries.get(name)
    if (entry === undefined) return null
    const method = bytes.readUInt16LE(entry + 10)
    const size = bytes.readUInt32LE(entry + 20)
    const head = bytes.readUInt32LE(entry + 42)
    const start = head + 30 + bytes.readUInt16LE(head + 26) + bytes.readUInt16LE(head + 28)
    const packed = bytes.subarray(start, start + size)
    if (method === STORED) return packed
    if (method !== DEFLATED) throw new Error('The archive uses an unsupported compression method.')
    return inflateRawSync(packed, { maxOutputLength: LARGEST_PART })
  }
}
