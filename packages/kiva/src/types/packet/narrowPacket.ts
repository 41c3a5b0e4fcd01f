// The same fields in shorter rows, for narrow screens.
import type { RenderOptions } from '../../contract/options.ts'
import { isCutPiece, MOST_ROWS, type PacketModel, type PacketPiece } from './packetModel.ts'

/** As narrow as a bit may get for the sake of longer rows. */
const LEAST_BIT = 18

export interface PacketForm {
  bitsPerRow: number
  bitWidth: number
  rows: readonly (readonly PacketPiece[])[]
}

export function narrowForm(
  { rows, bitsPerRow }: PacketModel,
  bitWidth: number,
  { maxWidth = 320 }: RenderOptions,
  padding: number,
): PacketForm {
  const available = maxWidth - 2 * padding
  // Dividing by the smaller of both widths lets bits that are configured below the limit stay that
  // narrow. The lower bound of 1 covers a `maxWidth` that the padding uses up.
  const fitting = Math.max(1, Math.floor(available / Math.min(bitWidth, LEAST_BIT)))
  // The last piece ends at the highest bit, and bits count from 0. Without rows, the fallback of
  // -1 makes this 0.
  const bits = (rows.at(-1)?.at(-1)?.end ?? -1) + 1
  // With the default width of 320 and a padding of 8, 304 pixels hold 16 bits of 18, so rows of 32
  // become rows of 16. Each bit can then be 304 / 16 = 19 wide.
  let shorter = Math.min(bitsPerRow, Math.max(8, 2 ** Math.floor(Math.log2(fitting))))
  if (Math.ceil(bits / shorter) > MOST_ROWS) shorter = bitsPerRow
  return {
    bitsPerRow: shorter,
    bitWidth: Math.min(bitWidth, Math.max(LEAST_BIT, available / shorter)),
    rows: cutInto(shorter, joinPieces(rows, bitsPerRow)),
  }
}

/** The pieces of each field that the longer rows had cut become one again. */
function joinPieces(rows: PacketModel['rows'], bitsPerRow: number): PacketPiece[] {
  const joined: PacketPiece[] = []
  for (const row of rows)
    for (const piece of row) {
      const last = joined.at(-1)
      // Equal labels aren't enough: both must be marked as cut, touch each other, and meet at the
      // start of one of the longer rows.
      const belongs =
        last !== undefined &&
        isCutPiece(last) &&
        isCutPiece(piece) &&
        last.label === piece.label &&
        piece.start === last.end + 1 &&
        piece.start % bitsPerRow === 0
      if (belongs) joined[joined.length - 1] = { ...last, end: piece.end, bits: piece.end - last.start }
      else joined.push(piece)
    }
  return joined
}

function cutInto(bitsPerRow: number, pieces: readonly PacketPiece[]): PacketPiece[][] {
  const rows: PacketPiece[][] = []
  for (const piece of pieces)
    for (let { start } = piece; start <= piece.end; ) {
      // A piece can span several of the new rows, so the loop goes on from the bit after each cut.
      // In rows of 16, 0-39 becomes 0-15, 16-31 and 32-39.
      const row = Math.floor(start / bitsPerRow)
      const end = Math.min(piece.end, (row + 1) * bitsPerRow - 1)
      rows[row] ??= []
      rows[row].push({ ...piece, start, end })
      start = end + 1
    }
  return rows
}
