// Sample pictures and videos that the media service offers from the start.
import { readFileSync } from 'node:fs'
import { paintPicture, type RgbColor } from '../../pictures/paint.ts'
import { encodePng } from '../../pictures/png.ts'
import {
  type CoastSceneOptions,
  createCoastShader,
  createLighthouseLensShader,
  createLighthousePosterShader,
  createMountainShader,
  createSeaChartShader,
  createWaveShader,
  type MountainSceneOptions,
  type PixelShader,
} from './sceneShaders.ts'

/**
 * Base of four samples and the first of the generated scenes. The samples with sails, blue paint
 * and snow spread it and override or add single properties, so a change here shows in all of them.
 */
const dusk: CoastSceneOptions = {
  sky: [
    [52, 48, 98],
    [250, 168, 120],
  ],
  sea: [
    [150, 104, 126],
    [30, 40, 74],
  ],
  sun: { x: 0.28, y: 0.5, size: 0.055, color: [255, 224, 160] },
  rock: [52, 44, 58],
}
/**
 * `winter` spreads this scene, and the old photograph borrows its sun, so changes here reach both.
 */
const noon: CoastSceneOptions = {
  sky: [
    [70, 146, 206],
    [196, 226, 238],
  ],
  sea: [
    [96, 170, 196],
    [20, 84, 122],
  ],
  sun: { x: 0.2, y: 0.16, size: 0.045, color: [255, 250, 226] },
  rock: [98, 104, 90],
}
const night: CoastSceneOptions = {
  sky: [
    [10, 14, 36],
    [40, 54, 96],
  ],
  sea: [
    [34, 46, 84],
    [8, 12, 30],
  ],
  sun: { x: 0.24, y: 0.2, size: 0.035, color: [236, 238, 246] },
  rock: [26, 28, 42],
  night: true,
}
/**
 * Keeps the sea, sun and rock of `noon`. The spread has to come first, because later properties
 * win, and it is shallow: `sky` is replaced as a whole pair of colours.
 */
const winter: CoastSceneOptions = {
  ...noon,
  sky: [
    [140, 160, 184],
    [226, 232, 238],
  ],
  snow: true,
}
/**
 * Used again with seed 21 for the website's header, which differs from the first picture only in
 * its seed and size.
 */
const morning: MountainSceneOptions = {
  sky: [
    [120, 158, 196],
    [246, 214, 190],
  ],
  sun: [255, 240, 206],
  far: [150, 160, 186],
  near: [32, 48, 70],
  seed: 2,
}
/**
 * The desert sample spreads this and replaces everything but the sun.
 */
const evening: MountainSceneOptions = {
  sky: [
    [70, 40, 90],
    [240, 130, 110],
  ],
  sun: [255, 210, 150],
  far: [170, 90, 120],
  near: [40, 20, 50],
  seed: 9,
}
const forest: MountainSceneOptions = {
  sky: [
    [190, 214, 204],
    [238, 240, 222],
  ],
  sun: [255, 252, 236],
  far: [150, 184, 170],
  near: [22, 54, 48],
  seed: 5,
}
/**
 * Shared by the two edited lighthouse pictures, so that the second edit keeps the tower colour of
 * the first.
 */
const blue: RgbColor = [44, 92, 168]
const cream: RgbColor = [240, 230, 208]
const deep: RgbColor[] = [
  [34, 74, 116],
  [60, 116, 150],
  [112, 160, 176],
]
const land: RgbColor = [232, 220, 180]

/**
 * Width, then height. `as const` keeps these as pairs; as plain number arrays they wouldn't fit
 * the type of `size`.
 */
const SQUARE = [600, 600] as const
const WIDE = [720, 480] as const
const TALL = [480, 640] as const

interface SampleJob {
  prompt: string
  /** A scene to paint, or the file name of a video. */
  content: PixelShader | string
  /**
   * Defaults to `SQUARE` when the picture is painted. It has no effect on videos, whose files are
   * returned as they are.
   */
  size?: readonly [width: number, height: number]
  /** Set if the picture is an edited version of another sample: the index of the original in `samples`. */
  parentIndex?: number
}

/** Oldest first. */
const samples: readonly SampleJob[] = [
  {
    prompt: 'A sea chart of the bay, with our lighthouse marked',
    content: createSeaChartShader(
      land,
      [
        [196, 224, 230],
        [92, 150, 184],
      ],
      3,
    ),
  },
  { prompt: 'Mountains behind the coast, first light', content: createMountainShader(morning), size: WIDE },
  { prompt: 'Logo: waves like an old print', content: createWaveShader(cream, deep, [206, 74, 54]) },
  {
    prompt: 'The same waves, at night',
    content: createWaveShader(
      [40, 44, 74],
      [
        [16, 30, 62],
        [30, 58, 98],
        [56, 84, 128],
      ],
      [244, 226, 170],
    ),
    parentIndex: 2,
  },
  {
    prompt: 'The great lens, seen from the front',
    content: createLighthouseLensShader(
      [
        [250, 244, 190],
        [70, 150, 170],
      ],
      [18, 40, 56],
    ),
  },
  {
    prompt: 'Poster for the open day',
    content: createLighthousePosterShader(
      [244, 232, 208],
      [
        [204, 66, 50],
        [240, 176, 70],
        [40, 92, 120],
      ],
    ),
    size: TALL,
  },
  { prompt: 'Hills in the fog, calm and green', content: createMountainShader(forest) },
  {
    prompt: 'Harbour at noon with three sails',
    content: createCoastShader({ ...noon, sails: true }),
    size: WIDE,
  },
  {
    prompt: 'A lens made of amber',
    content: createLighthouseLensShader(
      [
        [255, 236, 170],
        [206, 112, 40],
      ],
      [44, 24, 18],
    ),
  },
  { prompt: 'Morning comes over the ridge', content: 'morning.mp4' },
  {
    prompt: 'A chart of the northern islands',
    content: createSeaChartShader(
      [222, 228, 196],
      [
        [206, 232, 222],
        [70, 136, 150],
      ],
      11,
    ),
  },
  {
    prompt: 'Purple mountains for the night log’s cover',
    content: createMountainShader(evening),
    size: TALL,
  },
  { prompt: 'The lighthouse in winter', content: createCoastShader(winter) },
  {
    prompt: 'Poster in blue and white',
    content: createLighthousePosterShader([232, 238, 240], [blue, [150, 190, 216], [26, 54, 96]]),
    size: TALL,
    parentIndex: 5,
  },
  {
    prompt: 'Wallpaper: soft waves in green',
    content: createWaveShader(
      [236, 240, 224],
      [
        [40, 98, 88],
        [84, 142, 122],
        [146, 186, 160],
      ],
      [240, 180, 90],
    ),
  },
  { prompt: 'The tower under the stars', content: createCoastShader(night), size: WIDE },
  {
    prompt: 'Desert ridges, as on another planet',
    content: createMountainShader({
      ...evening,
      sky: [
        [214, 150, 104],
        [250, 222, 176],
      ],
      far: [214, 150, 110],
      near: [104, 46, 34],
      seed: 14,
    }),
  },
  {
    prompt: 'Chart in the dark, for the night watch',
    content: createSeaChartShader(
      [74, 70, 66],
      [
        [44, 66, 92],
        [14, 22, 44],
      ],
      7,
    ),
  },
  {
    prompt: 'An old photograph of the lighthouse',
    content: createCoastShader({
      sky: [
        [170, 150, 122],
        [226, 208, 176],
      ],
      sea: [
        [176, 156, 128],
        [96, 80, 62],
      ],
      sun: { ...noon.sun, color: [246, 232, 204] },
      rock: [84, 70, 56],
      paint: [104, 84, 66],
    }),
    size: WIDE,
  },
  {
    prompt: 'A lens of ice',
    content: createLighthouseLensShader(
      [
        [255, 255, 255],
        [120, 170, 220],
      ],
      [30, 44, 80],
    ),
  },
  { prompt: 'Night falls and the lamp goes on', content: 'nightfall.mp4' },
  {
    prompt: 'Misty hills for the website’s header',
    content: createMountainShader({ ...morning, seed: 21 }),
    size: WIDE,
  },
  {
    prompt: 'Sticker: red sun over the sea',
    content: createWaveShader(
      [250, 236, 214],
      [
        [180, 60, 54],
        [214, 106, 74],
        [238, 160, 104],
      ],
      [150, 34, 44],
    ),
  },
  { prompt: 'Three sails in the evening', content: createCoastShader({ ...dusk, sails: true }), size: WIDE },
  { prompt: 'The lighthouse at dusk', content: createCoastShader(dusk) },
  { prompt: 'Paint the tower blue', content: createCoastShader({ ...dusk, paint: blue }), parentIndex: 24 },
  {
    prompt: 'Now with snow on the rock',
    content: createCoastShader({ ...dusk, paint: blue, snow: true }),
    parentIndex: 25,
  },
  {
    prompt: 'Poster for the night tour',
    content: createLighthousePosterShader(
      [28, 34, 62],
      [
        [236, 196, 96],
        [64, 78, 130],
        [14, 60, 84],
      ],
    ),
    size: TALL,
  },
]

/**
 * With 28 samples, the newest is 7.3 hours old and the oldest 28 * 7.3 = 204.4 hours, about eight
 * and a half days.
 */
const HOURS_APART = 7.3

/**
 * Ids and parents follow from positions in `samples`. Index 25 becomes `tarn_sample-26` with the
 * parent `tarn_sample-25`, created 3 * 7.3 = 21.9 hours ago. Inserting a sample anywhere but at
 * the end shifts the ids after it, and each `parentIndex` pointing past that place must be
 * adjusted. The parent is compared with undefined because index 0 would be a valid parent.
 */
export function createSampleMediaJobs(now: number) {
  return samples.map(({ prompt, content, parentIndex }, index) => ({
    jobId: sampleJobId(index),
    conversationId: 'thread-stopped',
    prompt,
    kind: typeof content === 'string' ? ('video' as const) : ('image' as const),
    parentJobId: parentIndex === undefined ? null : sampleJobId(parentIndex),
    createdAt: now - (samples.length - index) * HOURS_APART * 3_600_000,
  }))
}

/**
 * Counts from one, so index 0 gives `tarn_sample-1`. The job list and `readSampleJobResult` both
 * use it, which keeps their ids equal.
 */
const sampleJobId = (index: number) => `tarn_sample-${index + 1}`

/**
 * Cache of painted pictures, by job id. All desktops in this process share it, because painting all pictures takes
 * seconds.
 */
const paintedPictures = new Map<string, Buffer>()

/**
 * Returns a sample's picture or video, or null if the job isn't a sample. Pictures are painted when they are first
 * requested.
 */
export function readSampleJobResult(jobId: string): Buffer | null {
  // Ids are rebuilt and compared instead of parsed, so only an exact match counts:
  // `tarn_sample-01` finds nothing.
  const sample = samples.find((_, index) => sampleJobId(index) === jobId)
  if (!sample) return null
  const { content, size = SQUARE } = sample
  // Videos lie next to this module and are read from the disk on each request, without the cache.
  // A missing file throws; null is only for unknown jobs.
  if (typeof content === 'string') return readFileSync(new URL(content, import.meta.url))
  // Painting is synchronous, so it blocks the process until the picture is done. Callers get the
  // cached buffer itself and must not change its bytes.
  const result = paintedPictures.get(jobId) ?? renderScene(content, size)
  paintedPictures.set(jobId, result)
  return result
}

function renderScene(shader: PixelShader, [width, height]: readonly [number, number]): Buffer {
  // Adding 0.5 samples each pixel at its centre. Both coordinates are divided by the height, so a
  // unit is equally long in both directions and shapes aren't stretched in wide pictures. At 720
  // by 480, y stays between 0 and 1, while x runs up to 719.5 / 480, just below the ratio of 1.5
  // that is passed along.
  return encodePng(
    paintPicture(width, height, (x, y) => shader((x + 0.5) / height, (y + 0.5) / height, width / height)),
  )
}

/**
 * `generatePng` picks by position, so reordering or extending this list changes which scene a
 * prompt gets.
 */
const GENERATED_SCENES: readonly CoastSceneOptions[] = [dusk, noon, night, winter]

/** Paints a picture for a prompt of the user. The same prompt always gives the same scene. */
export function generatePng(prompt: string, aspectRatio: number): Buffer {
  // A plain sum of character codes, so the order of letters doesn't matter: “ab” and “ba” both
  // give 97 + 98 = 195, and 195 % 4 = 3 picks `winter`. An empty prompt gives 0 and thus `dusk`.
  const hash = [...prompt].reduce((sum, each) => sum + each.charCodeAt(0), 0)
  // Keeps the area near 600 * 600 pixels for any ratio of width to height. A ratio of 1.5 gives a
  // height of 490 and a width of 735, or 360,150 pixels. The ratio must be positive and finite, as
  // 0 would make the height infinite.
  const height = Math.round(600 / Math.sqrt(aspectRatio))
  // The width is based on the rounded height, which keeps the ratio close to the requested one.
  // Unlike the samples, these pictures aren't cached, so each call paints again.
  return renderScene(createCoastShader(GENERATED_SCENES[hash % GENERATED_SCENES.length]!), [
    Math.round(height * aspectRatio),
    height,
  ])
}
