// The six kids: pixel creatures on a grid of 31 by 31, with a pinwheel above the head.
import { TARN_BRAND_CORAL, TARN_BRAND_CORAL_FOLD } from '@/ui/theme/brandGeometry'

/**
 * All rows of a form need the same, odd width: the left edge is worked out from the first row
 * alone, and only an odd width centers on the middle column.
 */
export interface KidForm {
  /** From top to bottom. "#" is body, "=" its edge, "." nothing; other letters are colours of their own. */
  rows: readonly string[]
  feet: 'legs' | 'nubs' | 'none'
  /** Of the eyes' upper cells, counted from the first row. */
  eyeRow: number
  /** From the middle column to each eye. */
  eyeGap: number
  /**
   * A letter of KID_PALETTE, used for both cells of each eye.
   */
  eyeKey: string
  /**
   * Default: the edge shade of the body.
   */
  footKey?: string
}

export type KidFormName = 'block' | 'robot' | 'cat' | 'dog' | 'chick' | 'penguin'

const FULL = '###############'
/**
 * Spread first in each form, so that a form can override single values, as the cat does with
 * `eyeRow`.
 */
const SNOUT = { eyeRow: 3, eyeGap: 3, eyeKey: 'K' }

export const KID_FORMS: Readonly<Record<KidFormName, KidForm>> = {
  block: {
    ...SNOUT,
    feet: 'legs',
    rows: ['..###########..', '.#############.', FULL, FULL, FULL, FULL, FULL, FULL, FULL, '.#############.'],
  },
  robot: {
    ...SNOUT,
    feet: 'legs',
    eyeKey: 'W',
    rows: [
      '..#############..',
      '.###############.',
      '.###NNNNNNNNN###.',
      '=##NNNNNNNNNNN##=',
      '=##NNNNNNNNNNN##=',
      '.###NNNNNNNNN###.',
      '.###############.',
      '.###############.',
      '.###############.',
      '..#############..',
    ],
  },
  cat: {
    ...SNOUT,
    feet: 'legs',
    eyeRow: 4,
    rows: [
      '.#...........#.',
      '.#=.........=#.',
      '.#############.',
      FULL,
      FULL,
      FULL,
      '#######K#######',
      FULL,
      FULL,
      FULL,
      '.#############.',
    ],
  },
  dog: {
    ...SNOUT,
    feet: 'legs',
    rows: [
      '...###########...',
      '..=###########=..',
      '.==###########==.',
      '===###########===',
      '===###########===',
      '===###WWKWW###===',
      '.==###WWWWW###==.',
      '..=#####C#####=..',
      '...###########...',
      '...###########...',
      '....#########....',
    ],
  },
  chick: {
    ...SNOUT,
    feet: 'none',
    rows: [
      '.....#####.....',
      '...#########...',
      '..###########..',
      '.#############.',
      '.#############.',
      '#######Y#######',
      'W##W###W###W##W',
      'WW#WW#WWW#WW#WW',
      'WWWWWWWWWWWWWWW',
      'WWWWWWWWWWWWWWW',
      '.WWWWWWWWWWWWW.',
      '..WWWWWWWWWWW..',
      '....WWWWWWW....',
    ],
  },
  penguin: {
    ...SNOUT,
    feet: 'nubs',
    eyeRow: 2,
    footKey: 'Y',
    rows: [
      '....#######....',
      '..###########..',
      '..###########..',
      '.#############.',
      '.####WWYWW####.',
      '.###WWWWWWW###.',
      '=##WWWWWWWWW##=',
      '=##WWWWWWWWW##=',
      '.##WWWWWWWWW##.',
      '.##WWWWWWWWW##.',
      '..##WWWWWWW##..',
      '....#######....',
    ],
  },
}

/**
 * The letters "T" for the body and "U" for its edge are missing here because they depend on the
 * figure. buildKidRuns adds them.
 */
const KID_PALETTE: ReadonlyMap<string, string> = new Map([
  ['W', '#ffffff'],
  ['N', '#4d4c48'],
  ['Y', '#f5b44a'],
  ['K', '#141413'],
  ['C', TARN_BRAND_CORAL],
  ['D', TARN_BRAND_CORAL_FOLD],
])

/** The edge of each body colour. Others are their own. */
const KID_EDGE_SHADES: ReadonlyMap<string, string> = new Map([
  ['#ff5e4b', TARN_BRAND_CORAL_FOLD],
  ['#5a873b', '#46692e'],
  ['#3e856a', '#306853'],
  ['#7a8536', '#5f682a'],
  ['#b2833a', '#8b662d'],
  ['#857f77', '#68635d'],
  ['#577689', '#445c6b'],
  ['#3f8584', '#316867'],
  ['#7b6a8d', '#60536e'],
  ['#a8665c', '#835048'],
  ['#b0683a', '#89512d'],
  ['#9955ff', '#783cd4'],
  ['#718fa8', '#556f85'],
  ['#68866e', '#4f6854'],
  ['#b28b4d', '#8b6b38'],
])

export const KID_GRID = 31
const MIDDLE = 15
/**
 * Length of a blade, and also of the stem. The wheel is 9 cells wide: 4 on each side of the hub.
 */
const BLADE = 4
/**
 * Number of rows that the feet take up below the body.
 */
const FEET = { legs: 2, nubs: 1, none: 0 } as const

const KID = 'tarnbot-kid-'

/** A kid that this phone doesn't know is a block. Undefined for faces of another kind. */
export function kidFormFromIcon(icon: string | undefined): KidFormName | undefined {
  if (!icon?.startsWith(KID)) return undefined
  const name = icon.slice(KID.length)
  // Checks own properties only, so a name such as "constructor" becomes a block, too, instead of
  // matching something inherited.
  return Object.hasOwn(KID_FORMS, name) ? (name as KidFormName) : 'block'
}

export interface KidRun {
  x: number
  y: number
  w: number
  fill: string
}

/**
 * `blink` and `sleeping` have the same effect here: either one leaves out the upper cell of each
 * eye.
 */
export interface KidFigure {
  form: KidFormName
  bodyColor?: string
  blink?: boolean
  sleeping?: boolean
  /** Default true. */
  includePinwheel?: boolean
}

export function buildKidRuns(figure: KidFigure): KidRun[] {
  const { form, blink = false, sleeping = false, includePinwheel = true } = figure
  // An empty string counts as no color, too.
  const body = figure.bodyColor || TARN_BRAND_CORAL
  // A body color without an entry in KID_EDGE_SHADES is its own edge, so that figure has no
  // visible shading.
  const colors = new Map([
    ...KID_PALETTE,
    ['T', body],
    ['U', KID_EDGE_SHADES.get(body.toLowerCase()) ?? body],
  ])
  // An empty string is a transparent cell, which runsOf skips.
  const grid = Array.from({ length: KID_GRID }, () => Array<string>(KID_GRID).fill(''))
  // Ignores cells outside the grid. A later call overwrites an earlier one, so the order below
  // matters: the eyes have to come after the body.
  const put = (x: number, y: number, code: string) => {
    const row = grid[y]
    if (row && x >= 0 && x < KID_GRID) row[x] = code
  }
  const { rows, feet, eyeRow, eyeGap, eyeKey, footKey = 'U' } = KID_FORMS[form]
  // Puts the lowest cells in row 29 and leaves row 30 free. The block has 10 rows and 2 for its
  // legs, so it starts at 31 - 1 - 2 - 10 = 18, and its legs are in rows 28 and 29.
  const top = KID_GRID - 1 - FEET[feet] - rows.length
  // A body 15 wide starts at column 8 and ends at 22, with column 15 in its middle.
  const left = Math.floor((KID_GRID - (rows[0] ?? '').length) / 2)

  if (includePinwheel) pinwheel(top, put)
  rows.forEach((row, y) => {
    for (let x = 0; x < row.length; x++) {
      const code = row[x] as string
      if (code !== '.')
        put(left + x, top + y, code === '#' ? bodyCode(rows, x, y) : code === '=' ? 'U' : code)
    }
  })
  for (let y = 0; y < FEET[feet]; y++) for (const x of [12, 18]) put(x, top + rows.length + y, footKey)
  // Each eye is two cells high. The lower cell is drawn even when the eyes are closed.
  for (const x of [MIDDLE - eyeGap, MIDDLE + eyeGap]) {
    if (!blink && !sleeping) put(x, top + eyeRow, eyeKey)
    put(x, top + eyeRow + 1, eyeKey)
  }
  return runsOf(grid, colors)
}

/**
 * Lets the drawing code find the eyes among the finished runs, which no longer say what they
 * belong to.
 */
export const isEyeColumn = (form: KidFormName, x: number) => Math.abs(x - MIDDLE) === KID_FORMS[form].eyeGap

/** Its right and lower edges lie in the shade. */
function bodyCode(rows: readonly string[], x: number, y: number): string {
  // Places beyond the end of a row or below the last row count as free, so the whole bottom row is
  // shaded. Letters other than "." count as filled, so there is no shade next to a face patch.
  const isFree = (cell: string | undefined) => cell === undefined || cell === '.'
  return isFree(rows[y]?.[x + 1]) || isFree(rows[y + 1]?.[x]) ? 'U' : 'T'
}

function pinwheel(top: number, put: (x: number, y: number, code: string) => void): void {
  for (let y = top - BLADE; y < top; y++) put(MIDDLE, y, 'K')
  // At least 4, so that the upper blades stay within the grid.
  const hub = Math.max(BLADE, top - 7)
  put(MIDDLE, hub, 'K')
  for (let dy = -BLADE; dy <= BLADE; dy++) {
    for (let dx = -BLADE; dx <= BLADE; dx++) {
      // Four triangles, each the previous one turned by 90 degrees. True is the diagonal fold,
      // false the rest of a blade, and null no blade. From the hub, (-2, -2) is a fold, (-1, -3)
      // is plain and (-3, -2) is empty. The hub itself is null and keeps its dark cell.
      const fold =
        dy < 0 && dy <= dx && dx <= 0
          ? dx === dy
          : dx > 0 && -dx <= dy && dy <= 0
            ? dy === -dx
            : dy > 0 && dx >= 0 && dx <= dy
              ? dx === dy
              : dx < 0 && dy >= 0 && dy <= -dx
                ? dy === -dx
                : null
      if (fold !== null) put(MIDDLE + dx, hub + dy, fold ? 'D' : 'C')
    }
  }
}

/**
 * Joins neighboring cells of a row that have the same letter. Two empty cells followed by T, T, T,
 * U give one run at x 2 with width 3 and one at x 5 with width 1.
 */
function runsOf(grid: readonly string[][], colors: ReadonlyMap<string, string>): KidRun[] {
  const runs: KidRun[] = []
  grid.forEach((row, y) => {
    // The loop has no step of its own, because x jumps to the end of each run. `end` is at least x
    // + 1, so it always moves on.
    for (let x = 0; x < KID_GRID; ) {
      const code = row[x] as string
      let end = x + 1
      while (end < KID_GRID && row[end] === code) end++
      if (code) runs.push({ x, y, w: end - x, fill: colors.get(code) ?? '' })
      x = end
    }
  })
  return runs
}
