// A picture drawn in code: the harbour at sunset.
import { mixColors, paintPicture, type RgbColor } from '../pictures/paint.ts'
import { encodePng } from '../pictures/png.ts'

/**
 * Computes a picture pixel by pixel and keeps the encoded PNG. The first call paints it, and later
 * calls return the same Buffer, so callers must not change its bytes. The colour function checks
 * tower and lamp before sky and water, as the first match wins.
 */
const WIDTH = 720
const HEIGHT = 480
const HORIZON = 300

let cachedPicture: Buffer | null = null

export function createSunsetPng(): Buffer {
  cachedPicture ??= encodePng(paintPicture(WIDTH, HEIGHT, colorAt))
  return cachedPicture
}

function colorAt(x: number, y: number): RgbColor {
  const lamp = Math.hypot(x - 560, y - 180)
  // Widens downwards: 16 pixels across at y 190, about 36 at 310, just below the horizon.
  const tower = x > 552 - (y - 190) / 12 && x < 568 + (y - 190) / 12 && y > 190 && y < HORIZON + 12
  if (tower) return Math.floor((y - 190) / 24) % 2 ? [214, 64, 56] : [246, 240, 230]
  if (lamp < 9) return [255, 246, 200]
  const sky = mixColors([38, 40, 84], [250, 150, 92], Math.min(1, y / HORIZON) ** 1.6)
  const sun = Math.hypot(x - 230, y - HORIZON + 18)
  const skyWithGlow = mixColors(
    sky,
    [255, 226, 170],
    Math.max(0, 1 - sun / 190) ** 2 + Math.max(0, 1 - lamp / 60) * 0.5,
  )
  if (y < HORIZON) return sun < 46 ? [255, 214, 140] : skyWithGlow
  const wave = Math.sin(y * 0.9 + Math.sin(x * 0.05) * 3) * 0.5 + 0.5
  const glint = Math.max(0, 1 - Math.abs(x - 230) / (30 + (y - HORIZON) * 0.6)) * wave
  return mixColors(
    mixColors([92, 70, 104], [22, 28, 58], (y - HORIZON) / (HEIGHT - HORIZON)),
    [255, 190, 120],
    glint * 0.8,
  )
}
