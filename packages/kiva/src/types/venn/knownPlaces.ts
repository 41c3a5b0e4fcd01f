// Where five circles of one size stand whose unions leave so little room that a search seldom finds it.
import type { Meeting, Pair } from './arrange.ts'
import type { Circle, VennCircle } from './circles.ts'

type Centre = Pick<Circle, 'x' | 'y'>

interface KnownPlaces {
  /** Of indexes into the centres, the largest last. */
  unions: number[][]
  centres: Centre[]
}

/** After the unions the centres of A to E, in hundredths of a radius. */
const KNOWN = `
  ABC AD BD: 23,177 165,74 91,195 0,0 4,391
  ABC ABD CD: 0,252 2,212 151,149 137,332 0,0
  ABE ACD BC: 0,103 153,7 152,188 86,211 48,0
  ABC AD AE BD: 85,159 180,13 186,107 0,0 1,215
  ABC AE BD CD: 57,126 161,145 0,215 143,323 2,0
  ABC ABD AE BE: 145,119 15,186 188,123 0,225 1,0
  ABC ABD AE CD: 153,168 164,212 0,134 40,314 164,0
  ABC ABE AD CD: 140,179 83,199 0,74 163,0 162,215
  ABC AD AE BCD: 123,32 0,135 9,174 165,212 164,0
  AB AC AD BC BD: 10,85 158,179 170,0 0,264 172,393
  ABC ABD ACD AE: 75,154 141,0 0,103 163,178 0,318
  ABC ABE ACD BD: 0,110 143,40 0,156 145,223 144,0
  ABC AD AE BD BE: 0,187 128,137 170,121 127,325 0,0
  ABD ABE ACE BCD: 168,96 57,0 0,177 0,15 153,159
  ABE AC AD BC CD: 14,84 167,0 166,180 5,259 0,44
  ACD AE BC BD BE: 173,68 2,188 127,48 0,0 152,255
  AB ACD AE BCD BE: 169,179 0,101 159,15 121,0 1,259
  ABC ACD AE BD BE: 2,181 147,112 1,221 142,297 0,0
  ABD ABE AC CD CE: 149,156 178,184 0,50 11,234 177,0
  AB AC AD AE BC BD: 53,87 207,179 50,264 207,0 0,55
  AB AC AD AE BE CD: 58,171 177,303 3,0 178,44 0,337
  AB AC AE BC BD CD: 150,40 162,215 0,140 13,315 163,0
  ABC ABD ABE CD CE: 20,181 1,145 172,77 0,0 141,261
  ABC ABD ACD AE BE: 140,185 0,141 170,213 1,290 122,0
  ABC ACD AE BCD BE: 0,177 155,92 48,83 0,0 150,272
  ABC ABD ABE ACD CE: 153,146 164,99 0,180 165,259 40,0
  ABC ABD ABE ACD ACE: 76,133 0,175 157,88 0,0 148,268
  ABC ABD ABE ACE BCD: 0,179 1,65 161,124 28,0 25,244
  ABD ABE ACD ACE BCD: 38,13 162,91 0,188 112,175 0,0
  AB AC AD AE BC BE CD: 156,176 2,87 0,264 158,351 160,0
  ABC ABD ACD AE BCD BE: 0,95 152,179 16,164 49,187 152,0
  ABC ABD ABE ACD BCD CE: 0,106 2,66 144,0 17,15 144,184
  ABC ABD ACD ADE BCD BCE: 117,0 0,116 1,74 157,15 154,183
  ABC ABD ABE ACD ADE BCD BCE: 124,2 125,176 165,178 164,0 0,90
  ABC ABD ABE ACD ACE BCD BCE DE: 133,129 154,94 133,58 0,188 1,0
  ABC ABD ABE ACD ACE ADE BCD BCE: 72,90 0,109 1,69 144,0 143,184
`

const BITS = [1, 2, 4, 8, 16]
const THREES = [7, 11, 13, 14, 19, 21, 22, 25, 26, 28]
let known: KnownPlaces[] | undefined

/** For circles of one size, none of which lies in another, if their unions are known in whatever order of the sets. */
export function knownPlaces(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
): Centre[] | undefined {
  const areAlike = circles.every(({ r }) => r === circles[0]!.r) && pairs.every(({ most }) => most > 0)
  if (circles.length > BITS.length || !areAlike) return undefined
  const written = unionsOf(circles, pairs, meetings)
  known ??= KNOWN.trim().split('\n').map(readKnown)
  for (const { unions, centres } of known) {
    const bits = unions.length === written.size && bitsFor(unions, written)
    if (bits) return circles.map((_, at) => centres[bits.indexOf(BITS[at]!)]!)
  }
  return undefined
}

function readKnown(line: string): KnownPlaces {
  const [unions, centres] = line.trim().split(': ') as [string, string]
  return {
    unions: unions.split(' ').map(union => Array.from(union, letter => 'ABCDE'.indexOf(letter))),
    centres: centres.split(' ').map(centre => {
      const [x, y] = centre.split(',') as [string, string]
      return { x: Number(x) / 100, y: Number(y) / 100 }
    }),
  }
}

/** Of two or three sets, with a bit for each. Where four meet, all threes of them do, and only then. */
function unionsOf(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
): Set<number> {
  const bitsOf = (own: readonly VennCircle[]) =>
    own.reduce((bits, circle) => bits | BITS[circles.indexOf(circle)]!, 0)
  const shared = meetings.filter(({ isShared }) => isShared).map(meeting => bitsOf(meeting.circles))
  const isShared = (bits: number) => shared.some(all => (all & bits) === bits)
  const joined = pairs.filter(({ most }) => most < Infinity).map(({ a, b }) => bitsOf([a, b]))
  return new Set([...joined.filter(bits => !isShared(bits)), ...THREES.filter(isShared)])
}

/** For each centre the bit of the set that stands there, so that all these unions are written. */
function bitsFor(
  unions: readonly number[][],
  written: ReadonlySet<number>,
  bits: readonly number[] = [],
): readonly number[] | undefined {
  const isWritten = (union: readonly number[]) => written.has(union.reduce((all, at) => all | bits[at]!, 0))
  // The others were looked at before, or wait for more sets.
  if (!unions.every(union => union.at(-1) !== bits.length - 1 || isWritten(union))) return undefined
  if (bits.length === BITS.length) return bits
  for (const bit of BITS) {
    const found = bits.includes(bit) ? undefined : bitsFor(unions, written, [...bits, bit])
    if (found) return found
  }
  return undefined
}
