// Draws each kind of face, with the eyes separate from the parts that never move.
import type { ReactElement } from 'react'
import { Circle, G, Path } from '@/platform/svg'
import {
  TARNBOT_COMPANION_EYE,
  TARNBOT_COMPANION_LEAF_LEFT,
  TARNBOT_COMPANION_LEAF_RIGHT,
  TARNBOT_COMPANION_TONES,
} from '@/ui/theme/logoAndTarnbotFaces'
import {
  buildKidRuns,
  isEyeColumn,
  type KidRun,
  kidFormFromIcon,
  PIXEL_CREATURE_GRID_SIZE,
  type PixelCreatureName,
} from './pixelCreatures'

/**
 * TarnbotAvatar builds the key of its drawing cache from these four fields. A new field that
 * affects the drawing has to be added to that key, or faces that differ only in it would share one
 * drawing.
 */
export interface TarnbotFaceStyle {
  icon: string | undefined
  color: string
  /** Background color behind the face. */
  cutout: string
  hidePinwheel: boolean
}

/**
 * The avatar paints `staticParts` first and then one of the sets of eyes on top, so the eyes can
 * change while the rest stays as it is.
 */
export interface TarnbotFaceDrawing {
  viewBox: string
  /** How far the drawing extends above the avatar's square, as a fraction of the square's side. */
  overhang?: number
  staticParts: ReactElement
  openEyes: ReactElement
  closedEyes: ReactElement
  /** Default: the closed eyes. */
  sleepingEyes?: ReactElement
}

/**
 * Tries kid, pixel and blob faces in turn. An icon that is missing or unknown ends as the
 * companion face. Only kid faces use `hidePinwheel`, only pixel faces use `cutout`, and only
 * companion faces accept names of tones; the others use `color` as it is.
 */
export function drawTarnbotFace(faceStyle: TarnbotFaceStyle): TarnbotFaceDrawing {
  const { icon = '', color, cutout } = faceStyle
  const kid = kidFormFromIcon(icon)
  if (kid) return kidFace(kid, faceStyle)
  const pixels = PIXEL_FACE_PATHS.get(icon)
  if (pixels) return pixelFace(pixels, color, cutout)
  const blob = BLOB_FACE_PATHS.get(icon)
  return blob ? blobFace(blob, color) : companionFace(companionColor(color))
}

// ---- Kid faces

const runsPath = (runs: readonly KidRun[]) => runs.map(({ x, y, w }) => `M${x} ${y}h${w}v1h-${w}z`).join('')

/** Draws each color as one path. The upper half of the eyes is separate, because only this part changes in a blink. */
function kidFace(form: PixelCreatureName, { color, hidePinwheel }: TarnbotFaceStyle): TarnbotFaceDrawing {
  const creature = { form, bodyColor: color, includePinwheel: !hidePinwheel }
  // The figure with closed eyes is the base. It includes the lower half of each eye, and body
  // color where the upper half will be painted.
  const runsWithClosedEyes = buildKidRuns({ ...creature, blink: true })
  const byColor = new Map<string, KidRun[]>()
  // Collects the runs that share a color, so that each color needs just one path.
  for (const run of runsWithClosedEyes) byColor.set(run.fill, [...(byColor.get(run.fill) ?? []), run])
  const closedRunKeys = new Set(runsWithClosedEyes.map(({ x, y, w }) => `${x} ${y} ${w}`))
  // Keeps the runs that start in an eye column and exist only while the eyes are open. For the
  // block, these are the cells at x 12 and 18 in row 21. The lower cells in row 22 are the same in
  // both versions, so they drop out.
  const eyes = buildKidRuns(creature).filter(
    ({ x, y, w }) => isEyeColumn(form, x) && !closedRunKeys.has(`${x} ${y} ${w}`),
  )
  // `closedEyes` is empty because the static parts already show the eyes closed. Both eyes have
  // the same color, so the first run's fill serves for the whole path.
  return {
    viewBox: `0 0 ${PIXEL_CREATURE_GRID_SIZE} ${PIXEL_CREATURE_GRID_SIZE}`,
    staticParts: (
      <>
        {[...byColor].map(([fill, runs]) => (
          <Path key={fill} d={runsPath(runs)} fill={fill} />
        ))}
      </>
    ),
    openEyes: <Path d={runsPath(eyes)} fill={eyes[0]?.fill} />,
    closedEyes: <></>,
  }
}

// ---- Pixel faces

const PIXEL_FACE_PATHS: ReadonlyMap<string, string> = new Map([
  ['tarnbot-sprout', 'M3 1h3v1h2v3h1V2h2V1h3v3h-2v1h-2v2h3v2h1v4h-2v2H9v-1H7v1H4v-2H2V9h1V7h4V5H5V4H3Z'],
  [
    'tarnbot-orbit',
    'M6 2h4v1h2v2h1v1h2v2h-2v3h-2v2H5v-1H3v-2H1V8h2V5h1V3h2Zm-4 9H0v2h3v-1H2Zm11-9h3v2h-2V3h-1Z',
  ],
  ['tarnbot-bloom', 'M6 1h4v3h2V3h2v2h1v4h-3v2h1v3h-3v-2H8v3H5v-3H3v1H1v-3h3V8H1V5h3V2h2Z'],
  ['tarnbot-lantern', 'M6 1h4v2h2v2h2v7h-3v2H5v-2H2V5h2V3h2Zm0 4H5v1h6V5Zm1 9h2v2H7Z'],
  ['tarnbot-moth', 'M1 3h4v1h2V2h2v2h2V3h4v5h-2v2h1v3h-3v-2H9v3H7v-3H5v2H2v-3h1V8H1Z'],
  ['tarnbot-cloud', 'M6 2h4v1h2v3h2v2h1v4h-2v1H3v-1H1V8h1V6h3V3h1Zm-2 12h2v2H4Zm6 0h2v2h-2Z'],
  ['tarnbot-fox', 'M2 1h2v2h2v2h4V3h2V1h2v11h-2v2H4v-2H2Zm4 11v2h4v-2Z'],
])
/**
 * Two eyes of 2 by 2 cells. The bar in row 11 is part of both eye paths, so it stays in place
 * during a blink.
 */
const PIXEL_EYES_OPEN = 'M5 7h2v2H5Zm5 0h2v2h-2ZM7 11h3v1H7Z'
/**
 * Only the lower row of each eye is left.
 */
const PIXEL_EYES_CLOSED = 'M5 8h2v1H5Zm5 0h2v1h-2ZM7 11h3v1H7Z'

/**
 * The eyes are painted in the background color and look like holes in the face, so `cutout` has to
 * match what is really behind the avatar.
 */
function pixelFace(outline: string, color: string, cutout: string): TarnbotFaceDrawing {
  return {
    viewBox: '0 0 16 16',
    staticParts: <Path d={outline} fill={color} />,
    openEyes: <Path d={PIXEL_EYES_OPEN} fill={cutout} />,
    closedEyes: <Path d={PIXEL_EYES_CLOSED} fill={cutout} />,
  }
}

// ---- Blob faces

interface BlobShape {
  /**
   * Drawn in a square of 82 by 82.
   */
  outline: string
  /** Rotation of the eyes, in degrees. */
  eyeRotation: number
}

const BLOB_FACE_PATHS: ReadonlyMap<string, BlobShape> = new Map([
  [
    'tarnbot-spark',
    {
      outline: 'M22 9C8 9 6 21 8 34L10 55C11 68 20 73 34 71L57 69C70 68 75 57 72 45L68 22C66 10 55 5 43 8Z',
      eyeRotation: -9,
    },
  ],
  [
    'tarnbot-prism',
    {
      outline:
        'M35 5Q40 2 46 6L69 20Q75 24 74 32L72 57Q72 64 65 68L44 78Q39 80 33 76L12 63Q6 59 7 51L9 27Q9 19 16 15Z',
      eyeRotation: -9,
    },
  ],
  [
    'tarnbot-drop',
    {
      outline: 'M14 19C19 6 31 6 44 13L65 26C78 34 78 47 70 59C62 73 49 77 36 70L15 57C3 50 6 35 14 19Z',
      eyeRotation: 24,
    },
  ],
])

function blobFace({ outline, eyeRotation }: BlobShape, color: string): TarnbotFaceDrawing {
  // A bar 11 wide with round corners, whose top left corner is at x and y. The corners take up 7
  // of the height, so a height below 7 would make the straight sides run backwards.
  const bar = (x: number, y: number, height: number) =>
    `M${x + 3.5} ${y}h4a3.5 3.5 0 0 1 3.5 3.5v${height - 7}a3.5 3.5 0 0 1 -3.5 3.5h-4a3.5 3.5 0 0 1 -3.5 -3.5v${7 - height}a3.5 3.5 0 0 1 3.5 -3.5z`
  // The bars span 25 to 36 and 46 to 57, evenly around 41, the center of the rotation. Open eyes
  // reach from 27 to 52 and closed ones from 36 to 43. Both are centered on 39.5, so a blink
  // closes toward the middle.
  const eyes = (y: number, height: number) => (
    <Path
      d={bar(25, y, height) + bar(46, y, height)}
      fill="#092b25"
      transform={`rotate(${eyeRotation} 41 41)`}
    />
  )
  return {
    viewBox: '0 0 82 82',
    staticParts: (
      <>
        <Path d={outline} fill={color} />
        <Path
          d="M20 17Q30 10 42 14"
          fill="none"
          stroke="#c0ffe1"
          strokeOpacity={0.25}
          strokeWidth={3}
          strokeLinecap="round"
        />
      </>
    ),
    openEyes: eyes(27, 25),
    closedEyes: eyes(36, 7),
  }
}

// ---- Companion faces

const COMPANION_TONES: ReadonlyMap<string, { body: string }> = new Map(
  Object.entries(TARNBOT_COMPANION_TONES),
)
/**
 * Consulted only if no tone has the given name itself.
 */
const COMPANION_TONE_ALIASES: ReadonlyMap<string, keyof typeof TARNBOT_COMPANION_TONES> = new Map([
  ['default', 'tarn'],
  ['sage', 'tarn'],
  ['green', 'jade'],
  ['blue', 'slate'],
  ['cyan', 'lake'],
  ['violet', 'plum'],
  ['rose', 'clay'],
  ['amber', 'ochre'],
  ['orange', 'rust'],
])

/**
 * Ignores case and surrounding spaces when it looks up a tone. Text that starts with "#" or "rgb"
 * is returned trimmed but otherwise unchanged. Anything else, such as an empty string or "hsl(…)",
 * becomes the "tarn" tone.
 */
function companionColor(color: string): string {
  const trimmed = color.trim()
  const toneName = trimmed.toLowerCase()
  const tone =
    COMPANION_TONES.get(toneName) ?? COMPANION_TONES.get(COMPANION_TONE_ALIASES.get(toneName) ?? '')
  if (tone) return tone.body
  return /^(?:#|rgb)/.test(toneName) ? trimmed : TARNBOT_COMPANION_TONES.tarn.body
}

/** How far the leaves extend above the avatar's square. The square's side is 106. */
const LEAF_OVERHANG = 4

function companionFace(body: string): TarnbotFaceDrawing {
  // `half` is half the length of each vertical line, measured from y -1.46. The round ends add 6
  // above and below, so the open eyes are about 27 high and the closed ones about 16.
  const eyes = (half: number) => {
    const [from, to] = [-1.46 - half, -1.46 + half]
    return (
      <Path
        d={`M-13.6 ${from}V${to}M13.6 ${from}V${to}`}
        stroke={TARNBOT_COMPANION_EYE}
        strokeWidth={12}
        strokeLinecap="round"
      />
    )
  }
  // The view box is 106 wide and 110 high. At size 22, the avatar makes the drawing about 0.83
  // taller and moves it up by the same amount, so the leaves stick out at the top while the face
  // keeps its scale and place.
  return {
    viewBox: `-53 ${-62 - LEAF_OVERHANG} 106 ${106 + LEAF_OVERHANG}`,
    overhang: LEAF_OVERHANG / 106,
    staticParts: (
      <>
        <G fill={body} transform="translate(0 -42.8) scale(1.25)">
          <Path d="M0 0V-9.5" stroke={body} strokeWidth={3.4} strokeLinecap="round" />
          <G transform="translate(0 -9.5)">
            <Path d={TARNBOT_COMPANION_LEAF_LEFT} />
            <Path d={TARNBOT_COMPANION_LEAF_RIGHT} transform="rotate(6)" />
          </G>
        </G>
        <Circle r={44} fill={body} />
      </>
    ),
    openEyes: eyes(7.59),
    closedEyes: eyes(2.2),
    sleepingEyes: (
      <Path
        d="M-20 -1Q-13.6 4 -7.2 -1M7.2 -1Q13.6 4 20 -1"
        fill="none"
        stroke={TARNBOT_COMPANION_EYE}
        strokeWidth={5.2}
        strokeLinecap="round"
      />
    ),
  }
}
