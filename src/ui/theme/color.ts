// Calculations with colors in the form "#rrggbb" or "rgba(r, g, b, a)".
type Channels = [red: number, green: number, blue: number]

function parseHex(hex: string): Channels {
  const value = Number.parseInt(hex.slice(1), 16)
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255]
}

const toHexPair = (channel: number) => Math.round(channel).toString(16).padStart(2, '0')
const toHex = (parts: Channels) => `#${parts.map(toHexPair).join('')}`

const RGB = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/

/** A color in another format is returned unchanged, so "transparent" stays transparent. */
export function withAlpha(color: string, alpha: number): string {
  const parts = color.startsWith('#') ? parseHex(color) : RGB.exec(color)?.slice(1)
  return parts ? `rgba(${parts.join(', ')}, ${alpha})` : color
}

/** Mixes two hex colors. A `toColorFraction` of 0 returns `fromColor`, and 1 returns `toColor`. */
export function mix(fromColor: string, toColor: string, toColorFraction: number): string {
  const from = parseHex(fromColor)
  const to = parseHex(toColor)
  const between = (i: 0 | 1 | 2) => from[i] + (to[i] - from[i]) * toColorFraction
  return toHex([between(0), between(1), between(2)])
}

export function hsl(hueDegrees: number, saturationPercent: number, lightnessPercent: number): string {
  const light = lightnessPercent / 100
  const spread = (saturationPercent / 100) * Math.min(light, 1 - light)
  const channel = (n: number) => {
    const k = (n + hueDegrees / 30) % 12
    return 255 * (light - spread * Math.max(-1, Math.min(k - 3, 9 - k, 1)))
  }
  return toHex([channel(0), channel(8), channel(4)])
}
