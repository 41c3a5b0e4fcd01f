// Keeps colored text readable on its background.
import { mix } from './color'

/** Minimum contrast of ordinary text. */
const MIN_CONTRAST = 4.5
const STEPS = 8

type Rgb = readonly [number, number, number]

/** Supports "#rgb", "#rrggbb", "#rrggbbaa", rgb() and rgba(). Alpha is ignored. */
function parseRgb(text: string): Rgb | undefined {
  const color = text.trim()
  const digits = /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i.test(color) ? color.slice(1) : undefined
  if (digits) {
    const width = digits.length === 3 ? 1 : 2
    const channel = (i: number) =>
      Number.parseInt(digits.slice(i * width, (i + 1) * width).repeat(3 - width), 16)
    return [channel(0), channel(1), channel(2)]
  }
  const numbers = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/i.exec(color)
  return numbers ? [Number(numbers[1]), Number(numbers[2]), Number(numbers[3])] : undefined
}

/** Returns how bright a color appears, from 0 for black to 1 for white. */
export function relativeLuminance([red, green, blue]: Rgb): number {
  const linear = (value: number) => {
    const channel = value / 255
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

/** From 1 for equal colors to 21 for black on white. Also 1 if either color can't be parsed. */
export function contrastRatio(firstColor: string, secondColor: string): number {
  const [first, second] = [parseRgb(firstColor), parseRgb(secondColor)]
  if (!first || !second) return 1
  const [darker = 0, lighter = 0] = [relativeLuminance(first), relativeLuminance(second)].sort(
    (x, y) => x - y,
  )
  return (lighter + 0.05) / (darker + 0.05)
}

const FINE_STEPS = 64

/**
 * Makes a color readable by mixing it with `ink`. Mixes in only as much ink as is needed to reach `contrast` on the
 * background. All colors are in hex.
 */
export function adjustColorToContrast(
  color: string,
  background: string,
  ink: string,
  contrast: number,
): string {
  for (let step = 0; step < FINE_STEPS; step++) {
    const candidate = mix(color, ink, step / FINE_STEPS)
    if (contrastRatio(candidate, background) >= contrast) return candidate
  }
  return ink
}

/** Returns the color itself if it's readable on the background, otherwise the closest mix with `fallback` that is. */
export function readableSpeakerColor(speakerColor: string, background: string, fallback: string): string {
  const rgb = parseRgb(speakerColor)
  if (!rgb || !parseRgb(background)) return fallback
  if (contrastRatio(speakerColor, background) >= MIN_CONTRAST) return speakerColor
  if (!/^#[0-9a-f]{6}$/i.test(fallback)) return fallback
  const hex = `#${rgb.map(channel => Math.min(channel, 255).toString(16).padStart(2, '0')).join('')}`
  for (let step = 1; step <= STEPS; step++) {
    const candidate = mix(hex, fallback, step / STEPS)
    if (contrastRatio(candidate, background) >= MIN_CONTRAST) return candidate
  }
  return fallback
}
