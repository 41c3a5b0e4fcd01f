// A picture drawn in code: the harbour at sunset.
import { crc32, deflateSync } from 'node:zlib'

const WIDTH = 720
const HEIGHT = 480
const HORIZON = 300

/**
 * The picture is drawn on the first request and then kept. Callers share one buffer, so writing
 * into it would change the picture for all of them.
 */
let drawn: Buffer | null = null

export function sunsetPicture(): Buffer {
  drawn ??= png(WIDTH, HEIGHT, colourAt)
  return drawn
}

type Colour = [red: number, green: number, blue: number]

const mix = (from: Colour, to: Colour, share: number): Colour => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
]

function colourAt(x: number, y: number): Colour {
  const lamp = Math.hypot(x - 560, y - 180)
  // The tower gets one pixel wider on each side every 12 rows, and its foot reaches 12 pixels
  // below the horizon.
  const tower = x > 552 - (y - 190) / 12 && x < 568 + (y - 190) / 12 && y > 190 && y < HORIZON + 12
  if (tower) return Math.floor((y - 190) / 24) % 2 ? [214, 64, 56] : [246, 240, 230]
  if (lamp < 9) return [255, 246, 200]
  const sky = mix([38, 40, 84], [250, 150, 92], Math.min(1, y / HORIZON) ** 1.6)
  const sun = Math.hypot(x - 230, y - HORIZON + 18)
  // The glows of sun and lamp end before they meet, so their sum never exceeds 1.
  const lit = mix(sky, [255, 226, 170], Math.max(0, 1 - sun / 190) ** 2 + Math.max(0, 1 - lamp / 60) * 0.5)
  if (y < HORIZON) return sun < 46 ? [255, 214, 140] : lit
  const wave = Math.sin(y * 0.9 + Math.sin(x * 0.05) * 3) * 0.5 + 0.5
  const glint = Math.max(0, 1 - Math.abs(x - 230) / (30 + (y - HORIZON) * 0.6)) * wave
  return mix(
    mix([92, 70, 104], [22, 28, 58], (y - HORIZON) / (HEIGHT - HORIZON)),
    [255, 190, 120],
    glint * 0.8,
  )
}

export function png(width: number, height: number, colour: (x: number, y: number) => Colour): Buffer {
  const rows = Buffer.alloc(height * (width * 3 + 1))
  for (let y = 0, at = 0; y < height; y++) {
    // A PNG row starts with a filter byte. Skipping it leaves the 0 from `Buffer.alloc`, which
    // means no filter.
    at++
    for (let x = 0; x < width; x++)
      for (const part of colour(x, y)) rows[at++] = Math.min(255, Math.max(0, part))
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits per channel and color type 2, which is RGB without alpha. The last three bytes stay
  // 0: standard compression, standard filters, no interlacing.
  header.set([8, 2], 8)
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/**
 * The length counts the data alone, while the checksum covers the kind and the data.
 */
function chunk(kind: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(kind), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length, 0)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}
