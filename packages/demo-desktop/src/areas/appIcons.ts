// Icons of apps and plugins. They are drawn on this computer, so that phones don't have to load them from other
// servers.
import { paintPicture } from '../pictures/paint.ts'
import { encodePng } from '../pictures/png.ts'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'

const ICONS_PATH = '/api/app-icons/'
const ICON_SIZE_PX = 96
const MAX_NAME_LENGTH = 60

export const appIconUrl = ({ origin }: RequestingDevice, name: string) => `${origin}${ICONS_PATH}${name}.png`

/**
 * Each call creates its own cache, which all requests to the returned route share.
 */
export function appIconEndpoints(): ApiEndpoints {
  const icons = new Map<string, Buffer>()
  return {
    routes: [
      {
        pattern: `GET ${ICONS_PATH}*`,
        isPublic: true,
        respond({ url }) {
          // For /api/app-icons/gmail.png the name is gmail. A slash, a capital letter, a further
          // dot or another ending doesn't match and leads to a 404.
          const name = /^([a-z0-9_-]+)\.png$/.exec(url.pathname.slice(ICONS_PATH.length))?.[1]
          if (!name || name.length > MAX_NAME_LENGTH) return { status: 404 }
          const picture = icons.get(name) ?? drawIcon(name)
          // The number of valid names is practically unlimited, so the cache stops growing at 200
          // icons. Names beyond that are drawn again for each request.
          if (icons.size < 200) icons.set(name, picture)
          return { body: picture, headers: { 'content-type': 'image/png', 'cache-control': 'max-age=3600' } }
        },
      },
    ],
  }
}

type Shape = (x: number, y: number) => boolean

/**
 * The white shapes on icons. Each function returns whether a point is inside its shape. Coordinates range from -1 to 1.
 */
const shapes: readonly Shape[] = [
  (x, y) => Math.abs(Math.hypot(x, y) - 0.48) < 0.15,
  (x, y) => Math.abs(y - Math.sin(x * 5) * 0.2) < 0.13 && Math.abs(x) < 0.7,
  (x, y) => Math.abs(x) + Math.abs(y) < 0.62 && Math.abs(x) + Math.abs(y) > 0.28,
  (x, y) => [-0.42, 0, 0.42].some((bar, i) => Math.abs(x - bar) < 0.12 && y < 0.55 && y > 0.3 - i * 0.4),
  (x, y) => Math.hypot(x, y + 0.18) < 0.3 || (Math.abs(x) < 0.12 && y > 0 && y < 0.65),
  (x, y) => Math.abs(Math.abs(x) - 0.3) < 0.2 && Math.abs(Math.abs(y) - 0.3) < 0.2,
  (x, y) => y > Math.abs(x) * 1.3 - 0.55 && y < 0.5,
  (x, y) => Math.hypot(x - 0.2, y + 0.2) < 0.22 || Math.hypot(x + 0.25, y - 0.2) < 0.32,
]

const colors = [
  [38, 99, 235],
  [14, 133, 110],
  [201, 79, 46],
  [120, 70, 200],
  [190, 50, 100],
  [30, 110, 150],
  [160, 110, 20],
  [70, 80, 100],
] as const

function drawIcon(name: string): Buffer {
  // The icon depends on nothing but the name, so it stays the same after a restart. The shift by 0
  // keeps the sum an unsigned 32-bit number, so that no index is negative. "a" gives 7 * 31 + 97 =
  // 314.
  const hash = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 7)
  const isInShape = shapes[hash % shapes.length]!
  // Uses higher bits than the shape does, so that names with the same shape can differ in color.
  // 314 gets shape 314 % 8 = 2 and color 9 % 8 = 1. A new entry in either list changes the icons
  // of existing names.
  const [red, green, blue] = colors[(hash >>> 5) % colors.length]!
  const picture = paintPicture(ICON_SIZE_PX, ICON_SIZE_PX, (x, y) => {
    // Four samples per pixel keep the edges smooth.
    let light = 0
    for (const dx of [0.25, 0.75])
      for (const dy of [0.25, 0.75])
        if (isInShape(((x + dx) / ICON_SIZE_PX) * 2 - 1, ((y + dy) / ICON_SIZE_PX) * 2 - 1)) light += 0.25
    // Blends the color with white: if two of the four samples are inside, a red of 38 becomes 38 +
    // 217 * 0.5 = 146.5.
    return [red + (255 - red) * light, green + (255 - green) * light, blue + (255 - blue) * light]
  })
  return encodePng(picture)
}
