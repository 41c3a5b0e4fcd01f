// The six kid faces: pixel creatures on a grid of 31 by 31 cells, with a pinwheel above the head.
import { TARN_BRAND_CORAL, TARN_BRAND_CORAL_FOLD } from '@/ui/theme/logoAndTarnbotFaces'

export interface KidForm {
  /** From top to bottom. "#" is the body, "=" its edge, and "." an empty cell. Letters are keys of `KID_PALETTE`. */
  rows: readonly string[]
  feet: 'legs' | 'nubs' | 'none'
  /** Row of the upper cells of the eyes, counted from the first row of the body. */
  eyeRow: number
  /** Distance from the middle column to each eye. */
  eyeGap: number
  /** Color of the eyes, as a key of `KID_PALETTE`. */
  eyeKey: string
  /** Default: the color of the body's edge. */
  footKey?: string
}

export type PixelCreatureName = 'block' | 'robot' | 'cat' | 'dog' | 'chick' | 'penguin'

const FULL_ROW = '###############'
const DEFAULT_EYES = { eyeRow: 3, eyeGap: 3, eyeKey: 'K' }

export const KID_FORMS: Readonly<Record<PixelCreatureName, KidForm>> = {
  block: {
    ...DEFAULT_EYES,
    feet: 'legs',
    rows: [
      '..###########..',
      '.#############.',
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      '.#############.',
    ],
  },
  robot: {
    ...DEFAULT_EYES,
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
    ...DEFAULT_EYES,
    feet: 'legs',
    eyeRow: 4,
    rows: [
      '.#...........#.',
      '.#=.........=#.',
      '.#############.',
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      '#######K#######',
      FULL_ROW,
      FULL_ROW,
      FULL_ROW,
      '.#############.',
    ],
  },
  dog: {
    ...DEFAULT_EYES,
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
    ...DEFAULT_EYES,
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
    ...DEFAULT_EYES,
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

const KID_PALETTE: ReadonlyMap<string, string> = new Map([
  ['W', '#ffffff'],
  ['N', '#4d4c48'],
  ['Y', '#f5b44a'],
  ['K', '#141413'],
  ['C', TARN_BRAND_CORAL],
  ['D', TARN_BRAND_CORAL_FOLD],
])

/** Edge color for each body color. Bodies in any other color have edges in the same color. */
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

export const PIXEL_CREATURE_GRID_SIZE = 31
const MIDDLE_COLUMN = 15
const BLADE_LENGTH = 4
const FOOT_HEIGHTS = { legs: 2, nubs: 1, none: 0 } as const

const KID_PREFIX = 'tarnbot-kid-'

/**
 * Returns the pixel creature for a kid face's icon, or undefined for other kinds of faces. Creatures that this version
 * of the app doesn't know become a block.
 */
export function kidFormFromIcon(faceIcon: string | undefined): PixelCreatureName | undefined {
  if (!faceIcon?.startsWith(KID_PREFIX)) return undefined
  const name = faceIcon.slice(KID_PREFIX.length)
  return Object.hasOwn(KID_FORMS, name) ? (name as PixelCreatureName) : 'block'
}

/** Adjacent cells of one row that have the same color. */
export interface KidRun {
  x: number
  y: number
  /** Number of cells. */
  w: number
  fill: string
}

export interface PixelCreatureOptions {
  form: PixelCreatureName
  bodyColor?: string
  blink?: boolean
  sleeping?: boolean
  /** Default true. */
  includePinwheel?: boolean
}

export function buildKidRuns(creature: PixelCreatureOptions): KidRun[] {
  const { form, blink = false, sleeping = false, includePinwheel = true } = creature
  const body = creature.bodyColor || TARN_BRAND_CORAL
  // "T" is the body, and "U" its edge.
  const colors = new Map([
    ...KID_PALETTE,
    ['T', body],
    ['U', KID_EDGE_SHADES.get(body.toLowerCase()) ?? body],
  ])
  const grid = Array.from({ length: PIXEL_CREATURE_GRID_SIZE }, () =>
    Array<string>(PIXEL_CREATURE_GRID_SIZE).fill(''),
  )
  const setCell = (x: number, y: number, code: string) => {
    const row = grid[y]
    if (row && x >= 0 && x < PIXEL_CREATURE_GRID_SIZE) row[x] = code
  }
  const { rows, feet, eyeRow, eyeGap, eyeKey, footKey = 'U' } = KID_FORMS[form]
  const top = PIXEL_CREATURE_GRID_SIZE - 1 - FOOT_HEIGHTS[feet] - rows.length
  const left = Math.floor((PIXEL_CREATURE_GRID_SIZE - (rows[0] ?? '').length) / 2)

  if (includePinwheel) drawPinwheel(top, setCell)
  rows.forEach((row, y) => {
    for (let x = 0; x < row.length; x++) {
      const code = row[x] as string
      if (code !== '.')
        setCell(left + x, top + y, code === '#' ? bodyCellCode(rows, x, y) : code === '=' ? 'U' : code)
    }
  })
  for (let y = 0; y < FOOT_HEIGHTS[feet]; y++)
    for (const x of [12, 18]) setCell(x, top + rows.length + y, footKey)
  for (const x of [MIDDLE_COLUMN - eyeGap, MIDDLE_COLUMN + eyeGap]) {
    if (!blink && !sleeping) setCell(x, top + eyeRow, eyeKey)
    setCell(x, top + eyeRow + 1, eyeKey)
  }
  return gridToRuns(grid, colors)
}

export const isEyeColumn = (creatureName: PixelCreatureName, column: number) =>
  Math.abs(column - MIDDLE_COLUMN) === KID_FORMS[creatureName].eyeGap

/** The right and lower edges of the body are darker. */
function bodyCellCode(rows: readonly string[], x: number, y: number): string {
  const isEmpty = (cell: string | undefined) => cell === undefined || cell === '.'
  return isEmpty(rows[y]?.[x + 1]) || isEmpty(rows[y + 1]?.[x]) ? 'U' : 'T'
}

function drawPinwheel(top: number, setCell: (x: number, y: number, code: string) => void): void {
  for (let y = top - BLADE_LENGTH; y < top; y++) setCell(MIDDLE_COLUMN, y, 'K')
  const centerY = Math.max(BLADE_LENGTH, top - 7)
  setCell(MIDDLE_COLUMN, centerY, 'K')
  for (let dy = -BLADE_LENGTH; dy <= BLADE_LENGTH; dy++) {
    for (let dx = -BLADE_LENGTH; dx <= BLADE_LENGTH; dx++) {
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
      if (fold !== null) setCell(MIDDLE_COLUMN + dx, centerY + dy, fold ? 'D' : 'C')
    }
  }
}

function gridToRuns(grid: readonly string[][], colors: ReadonlyMap<string, string>): KidRun[] {
  const runs: KidRun[] = []
  grid.forEach((row, y) => {
    for (let x = 0; x < PIXEL_CREATURE_GRID_SIZE; ) {
      const code = row[x] as string
      let end = x + 1
      while (end < PIXEL_CREATURE_GRID_SIZE && row[end] === code) end++
      if (code) runs.push({ x, y, w: end - x, fill: colors.get(code) ?? '' })
      x = end
    }
  })
  return runs
}
