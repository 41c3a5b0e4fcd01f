// Arranges the fields of a packet in shorter rows, for narrow screens.
import type { RenderOptions } from '../../contract/options.ts'
import {
  isPartOfSplitField,
  MAX_PACKET_ROWS,
  type PacketFieldSegment,
  type PacketModel,
} from './packetDiagramModel.ts'

/** Minimum width of a bit. Rows get shorter if their bits would otherwise be narrower. */
const MIN_BIT_WIDTH = 18

/**
 * Here `bitsPerRow` belongs to these `rows` and can be smaller than the one in the model, so
 * positions within a row must be calculated with this one.
 */
export interface PacketLayout {
  bitsPerRow: number
  bitWidth: number
  rows: readonly (readonly PacketFieldSegment[])[]
}

export function layoutNarrowPacket(
  { rows, bitsPerRow }: PacketModel,
  bitWidth: number,
  { maxWidth = 320 }: RenderOptions,
  padding: number,
): PacketLayout {
  const availableWidth = maxWidth - 2 * padding
  // Preferred bits narrower than the minimum count with their own width, so more of them fit. The
  // result is at least 1, which keeps the logarithm below from being negative or infinite.
  const fittingBits = Math.max(1, Math.floor(availableWidth / Math.min(bitWidth, MIN_BIT_WIDTH)))
  const totalBits = (rows.at(-1)?.at(-1)?.end ?? -1) + 1
  // Rounds down to a power of two, but not below 8 and not above the original length. A `maxWidth`
  // of 300 with a padding of 8 leaves 284, so 15 bits fit and rows get 8.
  let newBitsPerRow = Math.min(bitsPerRow, Math.max(8, 2 ** Math.floor(Math.log2(fittingBits))))
  // Shorter rows mean more of them. 320,000 bits in rows of 8 would need 40,000 rows, so the
  // original length stays.
  if (Math.ceil(totalBits / newBitsPerRow) > MAX_PACKET_ROWS) newBitsPerRow = bitsPerRow
  return {
    bitsPerRow: newBitsPerRow,
    bitWidth: Math.min(bitWidth, Math.max(MIN_BIT_WIDTH, availableWidth / newBitsPerRow)),
    rows: splitSegmentsIntoRows(newBitsPerRow, joinSplitFields(rows, bitsPerRow)),
  }
}

/** Joins the parts of fields that were split at the end of a longer row. */
function joinSplitFields(rows: PacketModel['rows'], bitsPerRow: number): PacketFieldSegment[] {
  const joined: PacketFieldSegment[] = []
  for (const row of rows)
    for (const segment of row) {
      const last = joined.at(-1)
      const continuesLast =
        last !== undefined &&
        isPartOfSplitField(last) &&
        isPartOfSplitField(segment) &&
        last.label === segment.label &&
        segment.start === last.end + 1 &&
        segment.start % bitsPerRow === 0
      // `bits` stays one less than the real count, so the joined field still counts as split and a
      // third part can join it too. 0-31 and 32-47 become 0-47 with 47 bits.
      if (continuesLast)
        joined[joined.length - 1] = { ...last, end: segment.end, bits: segment.end - last.start }
      else joined.push(segment)
    }
  return joined
}

function splitSegmentsIntoRows(
  bitsPerRow: number,
  segments: readonly PacketFieldSegment[],
): PacketFieldSegment[][] {
  const rows: PacketFieldSegment[][] = []
  for (const segment of segments)
    for (let { start } = segment; start <= segment.end; ) {
      // Rows are indexed by absolute bit, which leaves no holes as long as the fields are
      // contiguous from 0. Only `start` and `end` are cut to the row; `bits` keeps the value of
      // the whole field.
      const row = Math.floor(start / bitsPerRow)
      const end = Math.min(segment.end, (row + 1) * bitsPerRow - 1)
      rows[row] ??= []
      rows[row].push({ ...segment, start, end })
      start = end + 1
    }
  return rows
}
