// Scenes for the pictures of the media service, painted in code: coasts, mountains, waves, sea charts, lenses and
// posters.
import { mixColors, type RgbColor, smoothstep } from '../../pictures/paint.ts'

/**
 * Returns the color at a point. `y` goes from 0 at the top to 1 at the bottom. `x` goes from 0 at the left to
 * `aspectRatio` at the right, which is the picture's width divided by its height.
 */
export type PixelShader = (x: number, y: number, aspectRatio: number) => RgbColor

const WHITE: RgbColor = [255, 255, 255]
const INK: RgbColor = [24, 28, 44]

/**
 * The table is filled once when the module loads, with the fractional part of a large sine as each
 * value. `randomAt` folds the higher bits of its integer into the lowest 12, so large and negative
 * numbers also land on an index from 0 to 4095: 4096 gives index 1, and -1 gives index 0.
 */
const RANDOM_VALUES = Float64Array.from({ length: 4096 }, (_, n) =>
  Math.abs((Math.sin((n + 1) * 127.1) * 43_758.5453) % 1),
)

/** Returns a pseudo-random value from 0 to 1, always the same one for the same integer. */
const randomAt = (n: number) => RANDOM_VALUES[(n ^ (n >> 12)) & 4095]!

/** Fractal noise from 0 to 1 in one dimension. It looks like the outline of hills. */
function fractalNoise(x: number, seed: number, detail = 4): number {
  // With four octaves the weights are 0.5, 0.25, 0.125 and 0.0625. They add up to 0.9375, so the
  // sum stays below 1 however many octaves are used.
  let height = 0
  for (let octave = 0, scale = 1, weight = 0.5; octave < detail; octave++, scale *= 2.1, weight /= 2) {
    // The seed moves the starting point along the table, so two seeds give different outlines at
    // the same `x`.
    const at = x * scale + seed * 17
    const from = Math.floor(at)
    // Blends the random values of the two neighbouring integers. The smooth step flattens the
    // curve at each integer, which avoids visible corners there.
    height += weight * (randomAt(from) + (randomAt(from + 1) - randomAt(from)) * smoothstep(0, 1, at - from))
  }
  return height
}

/**
 * Works like `fractalNoise`, but blends the four corners of a grid cell: first along the top and
 * bottom edges, then between them. The weights add up to 0.994 with four octaves and 1.027 with
 * five, so a result can pass 1 slightly.
 */
function fractalNoise2d(x: number, y: number, seed: number, detail = 4): number {
  let height = 0
  for (let octave = 0, scale = 1, weight = 0.53; octave < detail; octave++, scale *= 2.1, weight /= 2) {
    const [ax, ay] = [x * scale + seed * 7, y * scale + seed * 3]
    const [fx, fy] = [Math.floor(ax), Math.floor(ay)]
    const [sx, sy] = [smoothstep(0, 1, ax - fx), smoothstep(0, 1, ay - fy)]
    // Turns a corner of the cell into one integer. Neighbouring cells compute the same integer for
    // a shared corner, so the noise has no seams.
    const at = (i: number, j: number) => randomAt((fx + i) * 57 + (fy + j) * 131)
    const top = at(0, 0) + (at(1, 0) - at(0, 0)) * sx
    const bottom = at(0, 1) + (at(1, 1) - at(0, 1)) * sx
    height += weight * (top + (bottom - top) * sy)
  }
  return height
}

/** Caches the last result. Pictures are painted column by column, so each column is calculated only once. */
function memoizeLastX(compute: (x: number) => number): (x: number) => number {
  // NaN is unequal to every number, so the first call has to compute. `compute` may depend on
  // nothing but `x`, since a change in anything else would not renew the value.
  let lastX = Number.NaN
  let value = 0
  return x => {
    if (x !== lastX) [lastX, value] = [x, compute(x)]
    return value
  }
}

export interface CoastSceneOptions {
  sky: [top: RgbColor, bottom: RgbColor]
  sea: [far: RgbColor, near: RgbColor]
  /**
   * `x` is a share of the picture's width, while `y` and the radius `size` are shares of its
   * height.
   */
  sun: { x: number; y: number; size: number; color: RgbColor }
  rock: RgbColor
  /** Color of the tower's bands. Default: red. */
  paint?: RgbColor
  /**
   * Adds stars, the beam, a wider glow around the lamp and lit windows, and dims the clouds.
   */
  night?: boolean
  snow?: boolean
  sails?: boolean
}

const HORIZON = 0.62

/** A lighthouse on its rock, with the open sea behind it. */
export function createCoastShader(options: CoastSceneOptions): PixelShader {
  const { sky, sea, sun, rock, paint = [196, 62, 52], night, snow, sails } = options
  // `y` grows downwards, so subtracting raises the hills. Their ridge lies between about 0.558 and
  // 0.605, above the horizon at 0.62.
  const farHills = memoizeLastX(x => HORIZON - 0.05 * fractalNoise(x * 2.2, 5) - 0.015)
  const ownHill = memoizeLastX(x => 0.07 * fractalNoise(x * 7, 3))
  return (x, y, ratio) => {
    const sunX = sun.x * ratio
    const towerX = 0.72 * ratio
    const fromSun = Math.hypot(x - sunX, y - sun.y)
    const lampX = x - towerX
    let color: RgbColor
    if (y < HORIZON) {
      color = mixColors(sky[0], sky[1], (y / HORIZON) ** 1.3)
      color = mixColors(color, sun.color, Math.max(0, 1 - fromSun / 0.55) ** 2 * 0.75)
      // Stretches the noise about three times wider than high, which makes flat clouds. Noise
      // below 0.5 leaves the sky bare.
      const cloud = smoothstep(0.5, 0.8, fractalNoise2d(x * 1.6, y * 5, 4, 3))
      color = mixColors(color, mixColors(sky[1], WHITE, night ? 0.05 : 0.45), cloud * 0.55)
      // Rounding down divides the sky into cells of 1/170 of the height, and a whole cell shares
      // one random value. A star therefore keeps its place and relative size at any resolution.
      if (night && randomAt(Math.floor(x * 170) * 911 + Math.floor(y * 170) * 57) > 0.9965)
        color = mixColors(color, WHITE, 0.8)
      // The disc has to come after the stars and clouds, which it hides, and before the far hills,
      // which may hide it. The last 0.003 of its radius is a soft edge.
      color = mixColors(sun.color, color, smoothstep(sun.size - 0.003, sun.size, fromSun))
      const far = farHills(x)
      color = mixColors(color, mixColors(sky[1], rock, 0.35), smoothstep(far, far + 0.003, y))
    } else {
      const depth = (y - HORIZON) / (1 - HORIZON)
      color = mixColors(sea[0], sea[1], depth ** 0.7)
      // The factor of `y` falls from 420 at the horizon to 160 at the bottom, so near waves look
      // wider than far ones. The inner sine bends the wave lines.
      const ripple = Math.sin(y * (420 - 260 * depth) + Math.sin(x * 26 + y * 40) * 1.6) * 0.5 + 0.5
      // The reflection is a strip below the sun that widens from 0.05 to each side at the horizon
      // to 0.37 at the bottom.
      const glint = Math.max(0, 1 - Math.abs(x - sunX) / (0.05 + depth * 0.32))
      color = mixColors(color, sun.color, glint * ripple * 0.75)
      color = mixColors(color, WHITE, ripple ** 8 * 0.07)
    }
    if (sails) {
      for (const [boat, size] of [
        [0.2, 0.07],
        [0.38, 0.04],
        [0.5, 0.025],
      ] as const) {
        // Measures in boat sizes, upwards from a line slightly below the horizon, so the same
        // shape serves all three boats. For the size 0.07 that line is at 0.62 + 0.0315 = 0.6515.
        const up = (HORIZON + size * 0.45 - y) / size
        const aside = (x - boat * ratio) / size
        // Two sails that narrow towards the top, with a thin gap between them through which the
        // background shows.
        if (
          up > 0.12 &&
          up < 1.5 &&
          Math.abs(aside + 0.04) > 0.02 &&
          aside > -0.45 * (1.5 - up) &&
          aside < 0.6 * (1.4 - up)
        )
          color = mixColors(WHITE, sun.color, aside > 0 ? 0.15 : 0.4)
        if (up > -0.08 && up < 0.1 && Math.abs(aside) < 0.55 + up) color = INK
      }
    }
    if (night) {
      // The distance from the middle of the beam, where 1 is its edge. The beam is slightly
      // tilted, widens on both sides of the lamp and fades out about 1.13 picture heights away.
      // The ground is painted afterwards and covers it.
      const spread = Math.abs(y - 0.245 - lampX * 0.06) / (0.012 + Math.abs(lampX) * 0.11)
      color = mixColors(
        color,
        [255, 240, 190],
        Math.max(0, 1 - spread) * Math.max(0, 0.62 - Math.abs(lampX) * 0.55),
      )
    }
    // The rock is highest below the tower and falls away to both sides: at a distance of 0.4 the
    // surface is about 0.17 lower, before the noise of `ownHill`.
    const ground = 0.6 + Math.abs(lampX) ** 1.6 * 0.75 + ownHill(x)
    if (y > ground) {
      const brightness = fractalNoise(x * 22 + y * 9, 8, 3)
      color = mixColors(rock, mixColors(rock, sun.color, 0.35), brightness * 0.7)
      color = mixColors(color, sea[1], smoothstep(0.93, 1.02, y) * 0.5)
      // The edges run from high to low, so this relies on a `smoothstep` that accepts them in that
      // order. Snow is thickest down to 0.02 below the surface and gone at 0.075.
      if (snow) color = mixColors(color, [238, 243, 250], smoothstep(0.075, 0.02, y - ground) * 0.95)
    }
    return paintTower(lampX, y, color, {
      paint,
      lamp: Boolean(night),
      snow: Boolean(snow),
      lightFrom: sunX - towerX,
    })
  }
}

/**
 * Paints one pixel of the tower, with `x` measured from its axis. The parts have adjoining ranges
 * of `y` that don't overlap, so at most one matches. A pixel beside them keeps the background plus
 * the glow of the lamp.
 */
function paintTower(
  x: number,
  y: number,
  behind: RgbColor,
  { paint, lamp, snow, lightFrom }: { paint: RgbColor; lamp: boolean; snow: boolean; lightFrom: number },
): RgbColor {
  const glow = Math.max(0, 1 - Math.hypot(x, y - 0.245) / (lamp ? 0.2 : 0.07)) ** 2
  const color = mixColors(behind, [255, 232, 170], glow * 0.9)
  const half = 0.036 + (y - 0.28) * 0.055
  // Runs from 0 at the edge facing the sun to 1 at the opposite edge. `lightFrom` is negative when
  // the sun is left of the tower.
  const shade = (width: number) => 0.5 + (x / width) * (lightFrom < 0 ? 0.5 : -0.5)
  const round = (plain: RgbColor, width: number) =>
    mixColors(plain, INK, smoothstep(0.25, 1, shade(width)) * 0.55)
  if (y > 0.28 && y < 0.66 && Math.abs(x) < half) {
    // The shaft is 0.38 high, which gives five bands of 0.076: three pale ones and two in the
    // paint color.
    const band = Math.floor((y - 0.28) / 0.076) % 2 === 0
    const isWindow = Math.abs(x) < 0.008 && [0.35, 0.47, 0.585].some(at => Math.abs(y - at) < 0.014)
    return isWindow ? (lamp ? [255, 224, 150] : INK) : round(band ? [244, 239, 230] : paint, half)
  }
  if (y > 0.268 && y <= 0.28 && Math.abs(x) < 0.05) return INK
  if (y > 0.215 && y <= 0.268 && Math.abs(x) < 0.026) {
    // The remainder keeps the sign of `x`, so the bars lie symmetrically around the axis.
    return Math.abs(x % 0.0125) < 0.0016
      ? INK
      : mixColors([255, 246, 206], [255, 214, 130], Math.abs(x) / 0.026)
  }
  if (y > 0.17 && y <= 0.215 && Math.abs(x) < (y - 0.17) * 0.75)
    return snow ? [240, 244, 250] : round(paint, 0.034)
  if (y > 0.145 && y <= 0.17 && Math.abs(x) < 0.0022) return INK
  return color
}

export interface MountainSceneOptions {
  sky: [top: RgbColor, bottom: RgbColor]
  sun: RgbColor
  far: RgbColor
  near: RgbColor
  seed: number
}

/** Mountain ranges, one behind the other, with mist between them. */
export function createMountainShader({ sky, sun, far, near, seed }: MountainSceneOptions): PixelShader {
  // The ranges go from far to near, and the shader paints them in this order so that near ones
  // cover far ones. From the first to the last, the base line drops from 0.34 to 0.80 and the
  // peaks get lower and closer together.
  const ranges = [0, 1, 2, 3, 4, 5].map(range => {
    const share = range / 5
    const top = (x: number) =>
      0.34 +
      share * 0.46 -
      (0.26 - share * 0.1) * (fractalNoise(x * (1.3 + share * 1.6), seed + range, 5) - 0.35)
    // Each range needs its own cache, because one pixel asks for the tops of all six.
    return { share, top: memoizeLastX(top), body: mixColors(far, near, share ** 1.2) }
  })
  return (x, y, ratio) => {
    const fromSun = Math.hypot(x - ratio * 0.62, y - 0.28)
    let color = mixColors(sky[0], sky[1], Math.min(1, y * 1.5))
    color = mixColors(color, sun, Math.max(0, 1 - fromSun / 0.5) ** 2 * 0.7)
    color = mixColors(sun, color, smoothstep(0.073, 0.076, fromSun))
    for (const { share, top, body } of ranges) {
      const under = y - top(x)
      if (under < 0) continue
      // The mist: a range fades into the lower sky color towards its foot, so the next ridge
      // stands out against it. The farthest range fades by up to 75%, the nearest by less than
      // 19%.
      color = mixColors(body, sky[1], Math.min(0.75, under * (3.4 - share * 1.8)) * (1 - share * 0.75))
    }
    return color
  }
}

/** Waves in the style of an old print. */
export function createWaveShader(backdrop: RgbColor, water: readonly RgbColor[], sun: RgbColor): PixelShader {
  return (x, y, ratio) => {
    const fromSun = Math.hypot(x - ratio * 0.36, y - 0.3)
    let color = mixColors(sun, backdrop, smoothstep(0.168, 0.172, fromSun))
    for (let row = 0; row < 9; row++) {
      const swell = Math.sin(x * (5 + row * 0.35) + row * 2.4)
      // Rows start 0.078 apart, from 0.36 down to 0.984, and the two sines move a crest by at most
      // 0.07. Later rows cover earlier ones.
      const top = 0.36 + row * 0.078 - 0.05 * swell - 0.02 * Math.sin(x * 13 + row * 5)
      const under = y - top
      if (under < 0) continue
      // Thin lines that follow the crest, 1/46 apart. The first one merges with the foam, and the
      // limit of 0.085 leaves three more below it.
      const rings = under * 46 - Math.floor(under * 46) < 0.16 && under < 0.085
      // The colors repeat when there are fewer than nine. `water` must not be empty, as there
      // would be no color to take.
      const body = water[row % water.length]!
      color =
        under < 0.007 || rings
          ? mixColors(backdrop, WHITE, 0.3)
          : mixColors(body, INK, Math.min(0.35, under * 1.6))
    }
    return mixColors(color, backdrop, 0.06 * randomAt(Math.floor(x * 700) * 3 + Math.floor(y * 700) * 7))
  }
}

/** A sea chart with depth contours. */
export function createSeaChartShader(
  land: RgbColor,
  water: [shallow: RgbColor, deep: RgbColor],
  seed: number,
): PixelShader {
  return (x, y, ratio) => {
    const height = fractalNoise2d(x * 2.3, y * 2.3, seed, 5) + 0.12 * Math.sin(x * 3 + seed)
    // Contours lie at whole numbers, so a height of 0.5 gives 13 and is on a line. The shore at
    // 0.52 gives 13.52, between two contours, and gets its own line below.
    const line = height * 26
    const nearLine = Math.abs(line - Math.round(line))
    const shore = 0.52
    let color =
      height > shore
        ? mixColors(land, mixColors(land, [120, 104, 70], 0.5), smoothstep(shore, 0.85, height))
        : mixColors(water[1], water[0], smoothstep(0.2, shore, height))
    color = mixColors(color, INK, (1 - smoothstep(0.03, 0.09, nearLine)) * (height > shore ? 0.28 : 0.16))
    color = mixColors(color, INK, (1 - smoothstep(0.002, 0.005, Math.abs(height - shore))) * 0.8)
    // The distance to the nearest grid line. Lines are 0.25 apart in both directions and start at
    // 0.125.
    const grid = Math.min(Math.abs((x % 0.25) - 0.125), Math.abs((y % 0.25) - 0.125))
    color = mixColors(color, INK, (1 - smoothstep(0.0006, 0.0018, grid)) * 0.3)
    const mark = Math.hypot(x - ratio * 0.5, y - 0.5)
    if (mark < 0.014 || (mark > 0.026 && mark < 0.031)) return [204, 50, 50]
    return color
  }
}

/** The lens of a lighthouse, made of concentric rings. */
export function createLighthouseLensShader(
  glass: [inner: RgbColor, outer: RgbColor],
  background: RgbColor,
): PixelShader {
  return (x, y, ratio) => {
    const [dx, dy] = [x - ratio / 2, y - 0.5]
    const from = Math.hypot(dx, dy)
    // The angle jumps from π to -π on the left side. The patterns below multiply it by whole
    // numbers, so they meet there without a seam.
    const turn = Math.atan2(dy, dx)
    if (from > 0.46) return mixColors(background, INK, Math.min(0.6, (from - 0.46) * 1.1))
    if (from > 0.44) return mixColors([186, 140, 74], [90, 62, 30], smoothstep(-1, 1, Math.sin(turn * 2 + 1)))
    if (from < 0.085) return mixColors([255, 252, 232], glass[0], smoothstep(0.02, 0.085, from))
    // The glass from 0.085 to 0.44 holds exactly ten rings of 0.0355. `ring` goes from 0 at the
    // inner edge of a ring towards 1 at its outer edge. The returns above keep it from being
    // negative.
    const ring = ((from - 0.085) / 0.0355) % 1
    const shine = 0.5 + 0.5 * Math.sin(turn * 3 + from * 26)
    let color = mixColors(mixColors(glass[0], glass[1], from / 0.44), WHITE, ring ** 3 * 0.6 * shine)
    color = mixColors(color, INK, (1 - smoothstep(0.02, 0.12, ring)) * 0.55)
    // Sixteen narrow spokes, since the absolute sine peaks twice in each of its eight turns. The
    // high power makes them thin.
    return mixColors(color, background, smoothstep(0.7, 1, Math.abs(Math.sin(turn * 8))) ** 12 * 0.4)
  }
}

/** A lighthouse made of flat paper shapes. */
export function createLighthousePosterShader(
  paper: RgbColor,
  [first, second, third]: [RgbColor, RgbColor, RgbColor],
): PixelShader {
  return (x, y, ratio) => {
    const dx = x - ratio / 2
    let color = paper
    if (Math.hypot(dx + 0.1, y - 0.36) < 0.25) color = second
    // Two cones that start 0.04 from the axis and open outwards. Closer to the axis the right side
    // is negative, so nothing matches.
    const beam = Math.abs(y - 0.3) < (Math.abs(dx) - 0.04) * 0.3
    if (beam) color = mixColors(color, WHITE, 0.55)
    // Three layers of water, each darker and lower than the one before. The tower comes later and
    // covers them down to 0.82.
    if (y > 0.76 + 0.018 * Math.sin(x * 20)) color = third
    if (y > 0.84 + 0.018 * Math.sin(x * 20 + 2)) color = mixColors(third, INK, 0.3)
    if (y > 0.92 + 0.018 * Math.sin(x * 20 + 4)) color = mixColors(third, INK, 0.55)
    const half = 0.05 + (y - 0.34) * 0.09
    // Bands of 0.08 that slant slightly because `dx` shifts them. At the top left the rounded
    // number can be -1, whose remainder -1 still counts as true and gives `first`.
    if (y > 0.34 && y < 0.82 && Math.abs(dx) < half)
      color = Math.floor((y - 0.34) / 0.08 + dx * 1.4) % 2 ? first : paper
    if (y > 0.325 && y <= 0.34 && Math.abs(dx) < 0.075) color = INK
    if (y > 0.265 && y <= 0.325 && Math.abs(dx) < 0.035) color = [255, 214, 110]
    if (y > 0.21 && y <= 0.265 && Math.abs(dx) < (y - 0.21) * 0.9) color = first
    return mixColors(color, INK, 0.04 * randomAt(Math.floor(x * 500) * 3 + Math.floor(y * 500) * 11))
  }
}
