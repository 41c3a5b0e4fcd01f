// Paints pictures in code, with a function that returns the color of each pixel.
import type { RgbaPicture } from './png.ts'

export type RgbColor = readonly [red: number, green: number, blue: number]

export function paintPicture(
  width: number,
  height: number,
  colorAt: (x: number, y: number) => RgbColor,
): RgbaPicture {
  const pixels = new Uint8Array(width * height * 4).fill(255)
  // Paint column by column, so that `colorAt` can reuse what it calculated for the same `x`.
  for (let x = 0; x < width; x++) {
    for (let y = 0, at = x * 4; y < height; y++, at += width * 4) {
      const color = colorAt(x, y)
      for (let channel = 0; channel < 3; channel++)
        pixels[at + channel] = Math.min(255, Math.max(0, color[channel]!))
    }
  }
  return { width, height, pixels }
}

export function mixColors(from: RgbColor, to: RgbColor, secondColorShare: number): RgbColor {
  return [
    from[0] + (to[0] - from[0]) * secondColorShare,
    from[1] + (to[1] - from[1]) * secondColorShare,
    from[2] + (to[2] - from[2]) * secondColorShare,
  ]
}

/** Returns 0 below `from` and 1 above `to`, with a smooth transition between them. */
export function smoothstep(from: number, to: number, value: number): number {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)))
  return share * share * (3 - 2 * share)
}
