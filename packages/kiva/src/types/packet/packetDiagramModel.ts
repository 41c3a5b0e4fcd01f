// The model of a packet: its fields, split into rows.
import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

/** A field, or the part of a field that is in one row. */
export interface PacketFieldSegment {
  /** The first and the last bit. */
  start: number
  end: number
  /**
   * Number of bits. For a part of a field, the number is one less, which is how `isPartOfSplitField` recognizes parts.
   */
  bits: number
  label: string
}

export interface PacketModel extends DiagramTexts {
  type: 'packet'
  bitsPerRow: number
  rows: PacketFieldSegment[][]
}

/** A field as written in the text: either the number of its bits, or its first bit and optionally its last one. */
export interface PacketBlock {
  label: string
  bits?: number
  start?: number
  end?: number
}

export const MAX_PACKET_ROWS = 10_000

export function isPartOfSplitField({ start, end, bits }: PacketFieldSegment): boolean {
  return bits === end - start
}

/**
 * Splits the fields into rows. Each field has to start directly after the previous one. Everything beyond the maximum
 * number of rows is left out.
 */
export function splitFieldsIntoRows(
  fields: readonly PacketBlock[],
  bitsPerRow: number,
): PacketFieldSegment[][] {
  const rows: PacketFieldSegment[][] = []
  let currentRow: PacketFieldSegment[] = []
  let nextBit = 0
  for (const block of fields) {
    const { label } = block
    let { start, end, bits } = bitRangeOf(block, nextBit)
    nextBit = end + 1
    while (rows.length < MAX_PACKET_ROWS) {
      const rowEnd = (rows.length + 1) * bitsPerRow - 1
      if (end < rowEnd) {
        currentRow.push({ start, end, bits, label })
        break
      }
      currentRow.push(
        end === rowEnd ? { start, end, bits, label } : { start, end: rowEnd, bits: rowEnd - start, label },
      )
      rows.push(currentRow)
      currentRow = []
      if (end === rowEnd) break
      start = rowEnd + 1
      bits = end - start
    }
  }
  if (currentRow.length > 0) rows.push(currentRow)
  return rows
}

function bitRangeOf(block: PacketBlock, nextBit: number): { start: number; end: number; bits: number } {
  const { start = nextBit, end, bits } = block
  if (end !== undefined && end < start)
    throwPacketError(`Packet block ${start} - ${end} is invalid. End must be greater than start.`)
  if (start !== nextBit)
    throwPacketError(
      `Packet block ${start} - ${end ?? start} is not contiguous. It should start from ${nextBit}.`,
    )
  if (bits === 0) throwPacketError(`Packet block ${start} is invalid. Cannot have a zero bit field.`)
  const last = end ?? start + (bits ?? 1) - 1
  return { start, end: last, bits: bits ?? last - start + 1 }
}

function throwPacketError(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'packet' })
}
