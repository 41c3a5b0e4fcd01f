// The SVG elements that shapes consist of.
import { formatNumber } from '../text/formatNumber.ts'

/** Template tag for path data and attributes. Formats all numbers with `formatNumber`. */
export function formatSvgNumbers(parts: TemplateStringsArray, ...numbers: number[]): string {
  let text = parts[0]!
  for (let index = 0; index < numbers.length; index++)
    text += formatNumber(numbers[index]!) + parts[index + 1]!
  return text
}

export const pathElement = (pathData: string, attrs: string) => `<path d="${pathData}"${attrs}/>`
/** A path that has a stroke, but no fill. */
export const unfilledPathElement = (pathData: string, lineAttrs: string) =>
  `<path d="${pathData}" fill="none"${lineAttrs}/>`

export const circleOutline = (radius: number, attrs: string) =>
  `<circle r="${formatNumber(radius)}"${attrs}/>`

/** The corners are given as x and y in turn. */
export function polygonOutline(cornerCoordinates: readonly number[], attrs: string): string {
  let points = ''
  for (let at = 0; at < cornerCoordinates.length; at += 2)
    points += `${at ? ' ' : ''}${formatNumber(cornerCoordinates[at]!)},${formatNumber(cornerCoordinates[at + 1]!)}`
  return `<polygon points="${points}"${attrs}/>`
}

export function rectElement(x: number, y: number, w: number, h: number, svgAttributes: string): string {
  return `<rect ${formatSvgNumbers`x="${x}" y="${y}" width="${w}" height="${h}"`}${svgAttributes}/>`
}

export function rectOutline(w: number, h: number, svgAttributes: string, extraAttributes = ''): string {
  return rectElement(-w / 2, -h / 2, w, h, extraAttributes + svgAttributes)
}

/** For shapes without a visible outline. An invisible one gives the element the size of the shape. */
export const invisibleRect = (w: number, h: number) => rectOutline(w, h, ' fill="none" stroke="none"')

/** A curly brace whose tip points to the left for -1 and to the right for 1. */
export function braceOutline(x: number, h: number, tipDirectionX: -1 | 1, attrs: string): string {
  const [out, back] = [6 * tipDirectionX, -6 * tipDirectionX]
  const data = formatSvgNumbers`M${x},${-h / 2}q${out},0 ${out},6V-6q0,6 ${out},6q${back},0 ${back},6V${h / 2 - 6}q0,6 ${back},6`
  return unfilledPathElement(data, attrs)
}

const FOLD_SIZE = 8

/** A note with its top right corner folded, centered at (0, 0). `style` contains attributes from the user's style. */
export function foldedNote(
  w: number,
  h: number,
  fill: string,
  style = { shape: '', line: '' },
  foldSize = FOLD_SIZE,
): string {
  const [x, y] = [w / 2, h / 2]
  const outline = formatSvgNumbers`M${-x},${-y}H${x - foldSize}L${x},${foldSize - y}V${y}H${-x}Z`
  const fold = formatSvgNumbers`M${x - foldSize},${-y}V${foldSize - y}H${x}`
  const stroke = ' stroke="var(--_b)" stroke-linejoin="round"'
  return (
    pathElement(outline, ` fill="${fill}"${stroke}${style.shape}`) +
    unfilledPathElement(fold, stroke + style.line)
  )
}

/** A page whose bottom edge is a wave. Both ends of the wave are 10 above the bottom of the bounding box. */
export function documentOutline(w: number, h: number, attrs: string): string {
  const half = -w / 2
  const data = formatSvgNumbers`M${half},${-h / 2}H${w / 2}V${h / 2 - 10}q${-w / 4},-12 ${half},0t${half},0Z`
  return pathElement(data, attrs)
}
