// Picture edits of the media service: repaint a region, remove the background, and change the aspect ratio.
import { mixColors, type RgbColor } from './paint.ts'
import type { RgbaPicture } from './png.ts'

/** Whether a pixel may change. `pixel` is the index of the pixel, counted row by row. */
export type IsPixelInRegion = (pixel: number) => boolean

const NAMED_COLORS: readonly [pattern: RegExp, color: RgbColor][] = [
  [/\bred\b|红/i, [214, 48, 42]],
  [/\borange\b|橙/i, [240, 138, 40]],
  [/\byellow\b|\bgold(en)?\b|黄|金/i, [246, 204, 54]],
  [/\bgreen\b|绿/i, [58, 158, 84]],
  [/\bblue\b|蓝/i, [48, 104, 214]],
  [/\bpurple\b|\bviolet\b|紫/i, [136, 72, 196]],
  [/\bpink\b|粉/i, [240, 120, 176]],
  [/\bblack\b|黑/i, [34, 34, 40]],
  [/\bwhite\b|\bsnow(y)?\b|白|雪/i, [246, 248, 252]],
]

const REMOVAL_PATTERN = /\b(remove|erase|delete|without|take away)\b|去掉|删|移除|擦除/i

/**
 * Removes what the region shows, or repaints the region in the color that the instruction names. If it names none, any
 * color is used, but always the same one for the same instruction. A region that covers the complete picture is always
 * repainted.
 */
export function editPictureRegion(
  picture: RgbaPicture,
  isInRegion: IsPixelInRegion,
  instruction: string,
): RgbaPicture {
  const hasPixelsOutside = picture.pixels.some((_, at) => !isInRegion(at >> 2))
  if (hasPixelsOutside && REMOVAL_PATTERN.test(instruction)) return fillFromSides(picture, isInRegion)
  // The last color is the new one: "Make the red roof blue".
  const named = NAMED_COLORS.filter(([pattern]) => pattern.test(instruction))
    .toSorted(([one], [other]) => instruction.search(one) - instruction.search(other))
    .at(-1)
  const color =
    named?.[1] ?? NAMED_COLORS[[...instruction].reduce((sum, each) => sum + each.charCodeAt(0), 0) % 7]![1]
  const pixels = picture.pixels.slice()
  for (let at = 0; at < pixels.length; at += 4) {
    if (!isInRegion(at / 4)) continue
    const brightness = (pixels[at]! * 0.3 + pixels[at + 1]! * 0.59 + pixels[at + 2]! * 0.11) / 255
    const shaded =
      brightness < 0.5
        ? mixColors([10, 12, 24], color, 0.35 + brightness * 1.3)
        : mixColors(color, [255, 255, 255], brightness - 0.5)
    for (let channel = 0; channel < 3; channel++)
      pixels[at + channel] = pixels[at + channel]! * 0.15 + shaded[channel]! * 0.85
  }
  return { ...picture, pixels }
}

/** Fills each row of the region with a gradient between the pixels to its left and right. */
function fillFromSides(
  { width, height, pixels: before }: RgbaPicture,
  isInRegion: IsPixelInRegion,
): RgbaPicture {
  const pixels = before.slice()
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isInRegion(y * width + x)) continue
      const from = x
      while (x < width && isInRegion(y * width + x)) x++
      const left = (y * width + (from > 0 ? from - 1 : Math.min(x, width - 1))) * 4
      const right = (y * width + (x < width ? x : Math.max(from - 1, 0))) * 4
      for (let at = from; at < x; at++) {
        const share = (at - from + 1) / (x - from + 1)
        for (let channel = 0; channel < 4; channel++)
          pixels[(y * width + at) * 4 + channel] =
            before[left + channel]! * (1 - share) + before[right + channel]! * share
      }
    }
  }
  return { width, height, pixels }
}

/** Maximum color difference between neighboring pixels of the background. */
const MAX_BACKGROUND_DIFFERENCE = 26

/** Makes the background transparent: all pixels that are connected to the picture's border by similar colors. */
export function removeBackground({ width, height, pixels: before }: RgbaPicture): RgbaPicture {
  const pixels = before.slice()
  const visited = new Uint8Array(width * height)
  const backgroundPixels = new Uint32Array(width * height)
  let backgroundPixelCount = 0
  const addBackgroundPixel = (pixel: number) => {
    if (visited[pixel]) return
    visited[pixel] = 1
    backgroundPixels[backgroundPixelCount++] = pixel
  }
  for (let x = 0; x < width; x++) addBackgroundPixel(x)
  for (let y = 0; y < height; y++) {
    addBackgroundPixel(y * width)
    addBackgroundPixel(y * width + width - 1)
  }
  const colorDifference = (one: number, other: number) =>
    Math.abs(before[one * 4]! - before[other * 4]!) +
    Math.abs(before[one * 4 + 1]! - before[other * 4 + 1]!) +
    Math.abs(before[one * 4 + 2]! - before[other * 4 + 2]!)
  for (let next = 0; next < backgroundPixelCount; next++) {
    const pixel = backgroundPixels[next]!
    pixels[pixel * 4 + 3] = 0
    const x = pixel % width
    const neighbors = [x > 0 ? pixel - 1 : -1, x < width - 1 ? pixel + 1 : -1, pixel - width, pixel + width]
    for (const neighbor of neighbors) {
      if (
        neighbor >= 0 &&
        neighbor < visited.length &&
        colorDifference(pixel, neighbor) < MAX_BACKGROUND_DIFFERENCE
      )
        addBackgroundPixel(neighbor)
    }
  }
  return { width, height, pixels }
}

/**
 * Changes the aspect ratio but not the number of pixels. Crops the picture in one direction, and fills the new space in
 * the other with mirrored or repeated pixels.
 */
export function changeAspectRatio(
  { width, height, pixels: before }: RgbaPicture,
  ratio: number,
): RgbaPicture {
  const newWidth = Math.max(1, Math.round(Math.sqrt(width * height * ratio)))
  const newHeight = Math.max(1, Math.round(newWidth / ratio))
  const pixels = new Uint8Array(newWidth * newHeight * 4)
  const [offsetX, offsetY] = [Math.round((width - newWidth) / 2), Math.round((height - newHeight) / 2)]
  // Above the picture, repeat its first row, which is usually sky. Mirror the picture on the other sides.
  const mirrorIntoRange = (at: number, size: number) => {
    const last = size - 1
    return Math.min(last, Math.max(0, at > last ? 2 * last - at : at))
  }
  for (let y = 0, to = 0; y < newHeight; y++) {
    const row = mirrorIntoRange(y + offsetY, height) * width
    for (let x = 0; x < newWidth; x++, to += 4) {
      const from = (row + mirrorIntoRange(Math.abs(x + offsetX), width)) * 4
      for (let channel = 0; channel < 4; channel++) pixels[to + channel] = before[from + channel]!
    }
  }
  return { width: newWidth, height: newHeight, pixels }
}
