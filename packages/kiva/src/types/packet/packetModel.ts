// The fields of a packet, cut into rows.
import { KivaError } from '../../contract/error.ts'
import type { OwnTexts } from '../../reading/ownTexts.ts'

/** A field, or what of it stands in one row. */
export interface PacketPiece {
  /** Both are part of it. */
  start: number
  end: number
  /** How many there are; one less where the field was cut. */
  bits: number
  label: string
}

export interface PacketModel extends OwnTexts {
  type: 'packet'
  bitsPerRow: number
  rows: PacketPiece[][]
}

/** As written: a number of bits that follow the last field, or the first and perhaps the last bit. */
export interface PacketBlock {
  label: string
  bits?: number
  start?: number
  end?: number
}

export const MOST_ROWS = 10_000

export function isCutPiece({ start, end, bits }: PacketPiece): boolean {
  return bits === end - start
}

/** Fields must follow each other without a gap. What doesn't fit into the most rows is left out. */
export function packetRows(blocks: readonly PacketBlock[], bitsPerRow: number): PacketPiece[][] {
  const rows: PacketPiece[][] = []
  let open: PacketPiece[] = []
  let next = 0
  for (const block of blocks) {
    const { label } = block
    let { start, end, bits } = placeOf(block, next)
    next = end + 1
    while (rows.length < MOST_ROWS) {
      const rowEnd = (rows.length + 1) * bitsPerRow - 1
      if (end < rowEnd) {
        open.push({ start, end, bits, label })
        break
      }
      open.push(
        end === rowEnd ? { start, end, bits, label } : { start, end: rowEnd, bits: rowEnd - start, label },
      )
      rows.push(open)
      open = []
      if (end === rowEnd) break
      start = rowEnd + 1
      bits = end - start
    }
  }
  if (open.length > 0) rows.push(open)
  return rows
}

function placeOf(block: PacketBlock, next: number): { start: number; end: number; bits: number } {
  const { start = next, end, bits } = block
  if (end !== undefined && end < start)
    fail(`Packet block ${start} - ${end} is invalid. End must be greater than start.`)
  if (start !== next)
    fail(`Packet block ${start} - ${end ?? start} is not contiguous. It should start from ${next}.`)
  if (bits === 0) fail(`Packet block ${start} is invalid. Cannot have a zero bit field.`)
  const last = end ?? start + (bits ?? 1) - 1
  return { start, end: last, bits: bits ?? last - start + 1 }
}

function fail(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'packet' })
}
