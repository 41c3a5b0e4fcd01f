// Precomputed arrangements of up to five circles of equal size. Searching for equally good ones would take much longer.
import type { CircleDistanceLimits, OverlapConstraint } from './arrangeVennCircles.ts'
import { isOneCircleInsideOther } from './constraints.ts'
import type { Circle, VennCircle } from './layoutVennCircles.ts'

export type CircleCenter = Pick<Circle, 'x' | 'y'>

/**
 * Each line contains the unions, followed by the centers of the circles A to E in hundredths of a radius. "AD BC: 0,391
 * …" means that A overlaps D, B overlaps C, and the center of A is at (0, 3.91).
 */
const CLEAR_ARRANGEMENTS = `
  AD BC: 0,391 0,176 123,215 124,429 123,0
  ABC ABD: 18,126 120,48 137,175 0,0 0,340
  ABE ACD: 61,112 130,5 130,219 0,224 0,0
  AB AC BC: 0,0 179,0 89,155 -126,184 304,184
  AB AD BC: 3,215 0,344 130,388 130,173 3,0
  AD AE BC: 123,249 19,0 142,36 142,374 0,214
  AD AE ABC: 116,138 206,45 85,0 205,259 0,197
  AD BD ABC: 164,214 23,316 149,340 0,139 162,0
  AE BD ABC: 204,124 73,83 171,0 0,189 205,252
  AE ABC BCD: 1,128 119,179 0,256 118,307 1,0
  BC ABE ACD: 0,125 153,213 151,35 27,0 29,249
  CD ABC ABD: 77,195 32,207 181,308 0,357 1,0
  AB AC AD AE: 108,112 1,224 215,215 214,0 0,10
  AB AC AD BC: 23,192 87,354 201,215 0,67 204,0
  ABC ABD ABE: 95,87 174,128 190,232 0,133 190,0
  ABC ABD ACD: 102,220 0,212 161,138 145,314 0,0
  ABC ABE ACD: 113,128 0,191 1,63 114,0 112,256
  ABE ACD BCD: 0,95 162,177 162,15 124,0 48,197
  AC AD BC BD: 0,0 153,153 153,0 0,153 368,0
  AC AE BC BD: 8,40 133,215 0,170 128,342 131,0
  AE BC BD CD: 110,0 163,208 150,383 0,282 0,68
  AB AC AE BCD: 1,103 154,200 0,280 121,323 77,0
  AC AD CD ABE: 135,122 170,0 0,242 173,292 44,32
  AD AE BD ABC: 16,126 132,257 3,253 194,91 0,0
  AD BC CD ABE: 173,129 0,132 0,2 170,0 88,225
  AE BD CD ABC: 33,127 154,167 0,249 154,344 20,0
  ABC ABD AE BE: 145,119 15,186 188,123 0,225 1,0
  ABC ABD AE CD: 153,168 164,212 0,134 40,314 164,0
  ABC AD AE BCD: 123,32 0,135 9,174 165,212 164,0
  AD CD ABC ABE: 0,126 122,83 154,207 0,303 25,0
  AE BE ACD BCD: 147,172 0,16 171,46 122,0 1,177
  AB AC AD AE BC: 60,113 213,24 213,203 0,0 0,225
  AB AC AD BC BD: 10,85 158,179 170,0 0,264 172,393
  AB AC AE BC BD: 180,215 74,69 0,226 182,0 181,342
  AB AE BC BD CD: 48,38 0,156 170,215 30,327 170,0
  ABC ABD ACD AE: 75,154 141,0 0,103 163,178 0,318
  AC AD AE BC BD: 133,119 5,291 0,120 178,240 178,0
  AD AE BC BE CD: 0,107 203,39 204,174 80,215 79,0
  AE ABC ABD BCD: 153,116 103,209 154,293 0,206 71,0
  BD ABC ABE ACD: 0,118 137,187 0,71 136,0 44,276
  CD ABC ABD ABE: 41,112 0,133 167,200 1,286 103,0
  CE ABD ABE ACD: 153,89 118,180 0,0 121,3 0,178
  ABC ABD ABE ACD: 56,107 0,177 154,88 0,0 71,283
  ABC ABE ACD BCD: 0,96 151,178 92,28 150,0 32,230
  ABC AD AE BD BE: 0,187 128,137 170,121 127,325 0,0
  ABD ABE ACD ACE: 87,90 174,174 0,6 0,180 174,0
  ABD ABE ACE BCD: 168,96 57,0 0,177 0,15 153,159
  AC AD BC CD ABE: 160,171 13,266 0,88 159,0 138,297
  ACD AE BC BD BE: 173,68 2,188 127,48 0,0 152,255
  AD AE BE CD ABC: 169,181 19,97 0,150 54,321 169,0
  AB ACD AE BCD BE: 169,179 0,101 159,15 121,0 1,259
  ABC ACD AE BD BE: 2,181 147,112 1,221 142,297 0,0
  AC CD CE ABD ABE: 145,149 182,178 0,34 9,220 182,0
  AB AC AD AE BC BD: 168,170 32,52 205,0 0,227 204,292
  AB AC AD AE BE CD: 58,171 177,303 3,0 178,44 0,337
  AB AC AE BC BD CD: 1,107 0,282 157,197 156,372 71,0
  AB AD AE BC BE CD: 179,128 0,139 0,10 164,0 93,287
  ABC ABD ABE CD CE: 20,181 1,145 172,77 0,0 141,261
  ABC ABD ACD AE BE: 140,185 0,141 170,213 1,290 122,0
  ABC ACD AE BCD BE: 0,177 155,92 48,83 0,0 150,272
  ABC ABD ABE ACD CE: 153,146 164,99 0,180 165,259 40,0
  ABC ABD ABE ACD ACE: 76,133 0,175 157,88 0,0 148,268
  ABC ABD ABE ACE BCD: 1,95 50,173 166,44 136,214 0,0
  ABD ABE ACD ACE BCD: 38,13 162,91 0,188 112,175 0,0
  AB AC AD AE BC BE CD: 156,176 2,87 0,264 158,351 160,0
  AE BE ABC ABD ACD BCD: 157,61 0,134 86,0 0,40 147,240
  ABC ABD ABE ACD BCD CE: 0,106 2,66 144,0 17,15 144,184
  ABC ABD ABE ACD ACE BCD: 102,89 0,89 153,177 30,214 153,0
  ABC ABD ACD ADE BCD BCE: 117,0 0,116 1,74 157,15 154,183
  ABC ABD ABE ACD ACE BCD BCE: 0,152 0,63 126,108 85,215 85,0
  ABC ABD ABE ACD ADE BCD BCE: 110,180 109,0 164,1 165,178 0,91
  ABC ABD ABE ACD ACE BCD BCE DE: 133,129 154,94 133,58 0,188 1,0
  ABC ABD ABE ACD ACE ADE BCD BCE: 72,90 0,109 1,69 144,0 143,184
  ABC ABD ABE ACD ACE ADE BCD BCE BDE: 74,138 72,38 153,0 0,89 154,176
`

/**
 * Arrangements for unions that circles of equal size can't show, or only with areas that are hardly visible. Each
 * arrangement has as few faults as possible.
 */
const APPROXIMATE_ARRANGEMENTS = `
  AD BD CD ABC: 0,154 146,256 141,211 7,339 144,0
  BC BD ABE ACD: 140,153 0,80 2,266 136,207 101,0
  BD CE ABE ACD: 156,95 118,0 1,181 118,185 0,10
  CE ABE ACD BCD: -1,178 165,106 4,22 39,1 27,210
  AB AC AD AE BCD: 36,182 1,0 160,74 149,35 0,211
  ABE ACE ADE BCD: 121,0 0,124 0,82 156,184 157,19
  AD AE BD CD ABC: 48,183 169,82 158,43 1,0 0,211
  AD BD CD ABC ABE: 116,32 154,47 -1,132 167,210 165,0
  AE BE CD ABC ABD: 0,150 126,103 0,0 168,85 125,291
  BC BD CE ABE ACD: 0,132 5,186 139,57 4,0 140,243
  AC AD AE BC BD BE: 184,107 20,240 165,0 0,132 184,236
  BC CE ABD ABE ACD: 1,125 1,179 145,61 0,0 131,247
  BD CE ABC ABE ACD: 1,143 0,187 138,74 2,0 136,261
  CE DE ABE ACD BCD: 155,1 0,105 155,168 117,185 2,57
  AB AE BC BD BE ACD: 0,101 169,177 0,253 35,273 113,0
  AC AE BE CD CE ABD: 144,150 7,222 182,0 181,185 0,37
  AD AE BD BE CD ABC: 1,184 142,120 145,79 0,0 143,303
  BC ABD ABE ACD ACE: 64,145 158,170 0,74 0,252 154,0
  CE ABC ABE ACD BCD: 162,41 1,102 59,177 140,214 0,0
  CE ABD ABE ACD BCD: 137,116 137,70 1,187 125,168 0,0
  DE ABD ABE ACE BCD: 1,105 154,167 156,0 117,184 1,59
  ABC ABE ACE ADE BCD: 114,0 0,122 0,76 154,183 156,17
  ABE ACD ADE BCD BCE: 58,184 0,6 58,0 166,92 0,178
  AC BC CD CE ABD ABE: 176,115 157,78 0,182 176,250 47,0
  AE BC BE CE ABD ACD: 7,123 0,178 148,66 0,0 140,251
  AE BE CD CE ABC ABD: 152,189 166,151 0,91 37,277 165,0
  BC BD CE DE ABE ACD: 0,97 117,186 153,0 4,54 154,170
  AB AC AD AE BC BD BE: 175,185 41,131 174,0 48,318 0,115
  AC AD AE BC BD BE CD: 174,72 0,188 46,207 174,260 17,0
  AE BE CE ABC ABD ACD: 11,125 1,173 154,84 0,0 131,267
  AE BE CE ABD ACD BCD: 137,116 137,71 0,187 124,169 0,0
  BD CE DE ABC ABE ACD: 0,109 0,59 153,169 116,185 153,0
  AC AE BC BE CD CE ABD: 145,186 167,152 0,67 21,253 168,0
  AD AE BD BE CD CE ABC: 143,188 166,151 0,81 17,268 167,0
  BC DE ABD ABE ACD ACE: 41,177 162,101 1,1 62,2 -1,181
  CE DE ABC ABD ABE ACD: 113,0 155,16 0,122 1,75 154,183
  CE DE ABC ABE ACD BCD: -1,112 -1,60 152,169 114,185 151,0
  AE BE CD CE DE ABC ABD: 0,108 111,183 0,60 155,167 154,0
  DE ABC ABD ABE ACD ACE: 30,65 31,130 7,98 158,1 161,190
  DE ABC ABD ABE ACE BCD: 25,71 31,137 4,106 147,-2 164,187
  DE ABD ABE ACD ACE BCD: 38,67 18,102 42,134 161,-3 175,186
  AB AC AD AE BC BD BE CD: 0,177 169,101 114,278 169,253 55,0
  AB AC AD AE BD BE CD CE: 142,69 174,231 0,0 180,45 1,184
  ABC ABD ABE ACE ADE BCD: 54,179 55,1 1,0 165,91 0,179
  ABC ABE ACD ADE BCD BCE: 40,177 1,1 55,0 165,91 0,179
  ABD ABE ACD ACE BCD BCE: 126,25 0,146 63,86 1,0 124,171
  AE BE CE DE ABC ABD ACD: 115,0 1,112 153,14 5,68 152,186
  AE BE CE ABC ABD ACD BCD: 139,122 143,82 1,185 124,171 0,0
  CE DE ABC ABD ABE ACD BCD: 0,108 0,62 155,167 113,184 154,0
  AB AC AD AE BC BD BE CD CE: 0,85 151,183 169,147 37,271 171,3
  DE ABC ABD ABE ACD ACE BCD: 29,126 6,93 30,61 160,1 157,190
  DE ABD ABE ACD ACE BCD BCE: 52,62 56,129 32,97 176,-7 188,182
  ABC ABD ABE ACD ACE ADE BCD: 71,92 1,113 142,181 0,73 143,0
  ABD ABE ACD ACE ADE BCD BCE: 85,156 -1,18 35,0 1,177 162,95
  AE BE CE DE ABC ABD ACD BCD: 115,-1 -1,107 6,65 153,13 152,185
  ABC ABD ACD ACE ADE BCD BCE BDE: 71,32 69,140 153,174 0,86 154,0
`

const ARRANGEMENTS = [CLEAR_ARRANGEMENTS, APPROXIMATE_ARRANGEMENTS].map(lines => lines.trim().split('\n  '))
const SET_BITS = [1, 2, 4, 8, 16]
/** Bit masks of all groups of three sets. */
const TRIPLE_BITS = [7, 11, 13, 14, 19, 21, 22, 25, 26, 28]

interface KnownArrangement {
  /** In multiples of the radius. */
  centers: CircleCenter[]
  isClear: boolean
}

/**
 * Finds an arrangement with the same unions, whatever the order of the sets. Returns undefined if there is none, as for
 * more than five circles, or for circles inside others.
 */
export function findKnownArrangement(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  overlaps: readonly OverlapConstraint[],
): KnownArrangement | undefined {
  if (circles.length > SET_BITS.length || pairs.some(isOneCircleInsideOther)) return undefined
  const requestedUnions = unionsAsBits(circles, pairs, overlaps)
  // Length of these unions as text. Lines whose unions have another length can't match.
  let unionTextLength = requestedUnions.length - 1
  for (const union of requestedUnions) unionTextLength += TRIPLE_BITS.includes(union) ? 3 : 2
  for (const line of ARRANGEMENTS.flat()) {
    if (line[unionTextLength] !== ':') continue
    const unions = line.slice(0, unionTextLength).split(' ')
    const bits = assignSetsToCenters(
      unions.map(union => Array.from(union, letter => 'ABCDE'.indexOf(letter))),
      requestedUnions,
      [],
    )
    if (!bits) continue
    const positions = line.slice(unionTextLength + 2).split(' ')
    const centers = circles.map((_, at) => {
      const [x, y] = positions[bits.indexOf(SET_BITS[at]!)]!.split(',')
      return { x: Number(x) / 100, y: Number(y) / 100 }
    })
    return { centers: centers, isClear: ARRANGEMENTS[0]!.includes(line) }
  }
  return undefined
}

/**
 * Returns a bit mask for each union of two or three sets, with one bit for each set. A union of four sets is replaced
 * by its unions of three, because four circles have a common area exactly if all groups of three have one.
 */
function unionsAsBits(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  overlaps: readonly OverlapConstraint[],
): number[] {
  const bitsOf = (members: readonly VennCircle[]) =>
    members.reduce((bits, circle) => bits | SET_BITS[circles.indexOf(circle)]!, 0)
  const shared = overlaps.filter(({ isShared }) => isShared).map(overlap => bitsOf(overlap.circles))
  const isShared = (bits: number) => shared.some(all => (all & bits) === bits)
  const overlappingPairs = pairs
    .filter(({ maxDistance }) => maxDistance < Infinity)
    .map(({ a, b }) => bitsOf([a, b]))
  return [...overlappingPairs.filter(bits => !isShared(bits)), ...TRIPLE_BITS.filter(isShared)]
}

/**
 * Assigns a set to each center, so that `requestedUnions` contains all unions of the arrangement. Returns the bits of
 * the sets in the order of the centers, or undefined if no assignment fits.
 */
function assignSetsToCenters(
  unions: readonly (readonly number[])[],
  requestedUnions: readonly number[],
  bits: readonly number[],
): readonly number[] | undefined {
  // This function is called thousands of times. Plain loops are faster here.
  for (let index = 0; index < unions.length; index++) {
    const union = unions[index]!
    // Only check unions that the latest assignment has completed. All others were checked before, or are still
    // incomplete.
    if (union[union.length - 1] !== bits.length - 1) continue
    let unionBits = 0
    for (let at = 0; at < union.length; at++) unionBits |= bits[union[at]!]!
    if (!requestedUnions.includes(unionBits)) return undefined
  }
  if (bits.length === SET_BITS.length) return bits
  for (let index = 0; index < SET_BITS.length; index++) {
    const bit = SET_BITS[index]!
    const assignment = bits.includes(bit)
      ? undefined
      : assignSetsToCenters(unions, requestedUnions, bits.concat(bit))
    if (assignment) return assignment
  }
  return undefined
}
