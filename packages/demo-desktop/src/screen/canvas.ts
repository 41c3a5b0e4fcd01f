// Drawing functions for the demo computer's screen. The canvas library is loaded on first use.
import { createRequire } from 'node:module'
import type { Canvas, SKRSContext2D } from '@napi-rs/canvas'

export type CanvasContext = SKRSContext2D

type Library = typeof import('@napi-rs/canvas')

let library: Library | null | undefined

/**
 * Whether the canvas library could be loaded. It isn't available on all platforms, and without it, phones can't control
 * the screen.
 */
export function isCanvasAvailable(): boolean {
  if (library === undefined) {
    try {
      // Bundlers can't include this library, because it has a different build for each platform. So load it with Node's
      // own `require`.
      library = createRequire(import.meta.url)('@napi-rs/canvas') as Library
    } catch {
      library = null
    }
  }
  return library !== null
}

export function createCanvas(width: number, height: number): Canvas {
  if (!isCanvasAvailable()) throw new Error('The canvas library isn’t available on this platform.')
  return library!.createCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
}

const FONT =
  '"Noto Sans", "Liberation Sans", "Noto Sans CJK SC", "Noto Sans CJK JP", "PingFang SC", sans-serif'

export interface CanvasTextStyle {
  size?: number
  weight?: 400 | 600
  color?: string
}

/** Draws a single line of text. `x` is its left end, and `y` its vertical center. */
export function drawText(
  pen: CanvasContext,
  text: string,
  x: number,
  y: number,
  style: CanvasTextStyle = {},
): void {
  const { size = 17, weight = 400, color = '#26323d' } = style
  pen.font = `${weight} ${size}px ${FONT}`
  pen.textBaseline = 'middle'
  pen.fillStyle = color
  pen.fillText(text, x, y)
}

export function measureTextWidth(pen: CanvasContext, text: string, size = 17): number {
  pen.font = `400 ${size}px ${FONT}`
  return pen.measureText(text).width
}

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export function fillRect(pen: CanvasContext, { x, y, width, height }: Rect, color: string, radius = 0): void {
  pen.fillStyle = color
  pen.beginPath()
  pen.roundRect(x, y, width, height, radius)
  pen.fill()
}

export function strokeRect(
  pen: CanvasContext,
  { x, y, width, height }: Rect,
  color: string,
  radius = 0,
  lineWidth = 1.5,
): void {
  pen.strokeStyle = color
  pen.lineWidth = lineWidth
  pen.beginPath()
  pen.roundRect(x, y, width, height, radius)
  pen.stroke()
}

export const containsPoint = ({ x, y, width, height }: Rect, at: { x: number; y: number }): boolean =>
  at.x >= x && at.x < x + width && at.y >= y && at.y < y + height
