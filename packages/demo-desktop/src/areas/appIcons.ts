// Pictures of apps and plugins. They lie on this computer, so that no phone has to ask anybody else for them.
import { paint } from '../pictures/paint.ts'
import { writePng } from '../pictures/png.ts'
import type { Area, Caller } from '../service/area.ts'

const AT = '/api/app-icons/'
const SIDE = 96
const LONGEST_NAME = 60

export const iconAddress = ({ origin }: Caller, name: string) => `${origin}${AT}${name}.png`

export function appIconsArea(): Area {
  const drawn = new Map<string, Buffer>()
  return {
    routes: [
      {
        at: `GET ${AT}*`,
        open: true,
        answer({ url }) {
          const name = /^([a-z0-9_-]+)\.png$/.exec(url.pathname.slice(AT.length))?.[1]
          if (!name || name.length > LONGEST_NAME) return { status: 404 }
          const picture = drawn.get(name) ?? draw(name)
          if (drawn.size < 200) drawn.set(name, picture)
          return { body: picture, headers: { 'content-type': 'image/png', 'cache-control': 'max-age=3600' } }
        },
      },
    ],
  }
}

type Shape = (x: number, y: number) => boolean

/** Whether a point is light, from -1 to 1 each way. */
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

const colours = [
  [38, 99, 235],
  [14, 133, 110],
  [201, 79, 46],
  [120, 70, 200],
  [190, 50, 100],
  [30, 110, 150],
  [160, 110, 20],
  [70, 80, 100],
] as const

function draw(name: string): Buffer {
  const number = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 7)
  const isLight = shapes[number % shapes.length]!
  const [red, green, blue] = colours[(number >>> 5) % colours.length]!
  const picture = paint(SIDE, SIDE, (x, y) => {
    // Four samples a point keep the edges smooth.
    let light = 0
    for (const dx of [0.25, 0.75])
      for (const dy of [0.25, 0.75])
        if (isLight(((x + dx) / SIDE) * 2 - 1, ((y + dy) / SIDE) * 2 - 1)) light += 0.25
    return [red + (255 - red) * light, green + (255 - green) * light, blue + (255 - blue) * light]
  })
  return writePng(picture)
}
