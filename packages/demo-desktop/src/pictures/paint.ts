// Paints pictures in code, with a function that returns the colour of each pixel.
import type { RgbaPicture } from './png.ts'

export type Colour = readonly [red: number, green: number, blue: number]

export function paintPicture(
  width: number,
  height: number,
  colour: (x: number, y: number) => Colour,
): RgbaPicture {
  const pixels = new Uint8Array(width * height * 4).fill(255)
  // Paint column by column, so that `colour` can reuse what it calculated for the same `x`.
  for (let x = 0; x < width; x++) {
    for (let y = 0, at = x * 4; y < height; y++, at += width * 4) {
      const parts = colour(x, y)
      for (let part = 0; part < 3; part++) pixels[at + part] = Math.min(255, Math.max(0, parts[part]!))
    }
  }
  return { width, height, pixels }
}

export function mixColours(from: Colour, to: Colour, secondColourShare: number): Colour {
  return [
    from[0] + (to[0] - from[0]) * secondColourShare,
    from[1] + (to[1] - from[1]) * secondColourShare,
    from[2] + (to[2] - from[2]) * secondColourShare,
  ]
}

/** Returns 0 below `from` and 1 above `to`, with a smooth transition between them. */
export function smoothstep(from: number, to: number, value: number): number {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)))
  return share * share * (3 - 2 * share)
}
