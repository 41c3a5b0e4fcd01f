// Converts oklch() colors in logos to hex. Phones can't render this newer CSS color format.
const OKLCH = /oklch\(\s*([\d.]+)(%?)\s+([\d.]+)\s+([\d.]+)(?:deg)?\s*(?:\/\s*[\d.]+%?\s*)?\)/gi

const clamp = (value: number) => Math.min(1, Math.max(0, value))

/**
 * Turns linear light into an sRGB byte in hex. For example, 0.5 is encoded as about 0.735, which
 * rounds to 188 and gives "bc". Values below 16 are padded, because each channel must fill two
 * digits.
 */
function toHexChannel(linear: number): string {
  const light = clamp(linear)
  const encoded = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
  return Math.round(clamp(encoded) * 255)
    .toString(16)
    .padStart(2, '0')
}

/** Channels outside the range of a screen are clipped. */
export function oklchToHex(lightnessFraction: number, chroma: number, hueDegrees: number): string {
  // Hue and chroma are polar coordinates, and `Math.cos` and `Math.sin` expect radians.
  const angle = (hueDegrees * Math.PI) / 180
  const a = chroma * Math.cos(angle)
  const b = chroma * Math.sin(angle)
  // With a chroma of 0, all three cubes are equal and the result is gray: a lightness of 0.5 gives
  // 0.125 per channel, hence #636363.
  const l = (lightnessFraction + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const m = (lightnessFraction - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const s = (lightnessFraction - 0.0894841775 * a - 1.291485548 * b) ** 3
  const red = 4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s
  const green = -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s
  const blue = -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s
  return `#${toHexChannel(red)}${toHexChannel(green)}${toHexChannel(blue)}`
}

/**
 * Text outside the matches stays unchanged. A lightness of "50%" and one of "0.5" give the same
 * color.
 */
export function drawableSvg(svgWithOklchColors: string): string {
  return svgWithOklchColors.replace(
    OKLCH,
    (_, lightness: string, percent: string, chroma: string, hue: string) =>
      oklchToHex(Number(lightness) / (percent ? 100 : 1), Number(chroma), Number(hue)),
  )
}
