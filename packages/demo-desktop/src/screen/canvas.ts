// What the demo computer draws its screen with. It is loaded when somebody first looks.
import { createRequire } from 'node:module'
import type { Canvas, SKRSContext2D } from '@napi-rs/canvas'

export type Pen = SKRSContext2D

type Library = typeof import('@napi-rs/canvas')

let library: Library | null | undefined

/** Some platforms have no build of it: a computer without a screen control, as real ones can be. */
export function canDraw(): boolean {
  if (library === undefined) {
    try {
      // Taken through Node itself: bundlers can't follow a library that is made for each platform.
      library = createRequire(import.meta.url)('@napi-rs/canvas') as Library
    } catch {
      library = null
    }
  }
  return library !== null
}

export function newCanvas(width: number, height: number): Canvas {
  if (!canDraw()) throw new Error('The canvas library isn’t available on this platform.')
  return library!.createCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
}

const FONT =
  '"Noto Sans", "Liberation Sans", "Noto Sans CJK SC", "Noto Sans CJK JP", "PingFang SC", sans-serif'

export interface Lettering {
  size?: number
  weight?: 400 | 600
  colour?: string
}

export function write(pen: Pen, text: string, x: number, y: number, look: Lettering = {}): void {
  const { size = 17, weight = 400, colour = '#26323d' } = look
  pen.font = `${weight} ${size}px ${FONT}`
  pen.textBaseline = 'middle'
  pen.fillStyle = colour
  pen.fillText(text, x, y)
}

export function widthOf(pen: Pen, text: string, size = 17): number {
  pen.font = `400 ${size}px ${FONT}`
  return pen.measureText(text).width
}

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export function fill(pen: Pen, { x, y, width, height }: Box, colour: string, round = 0): void {
  pen.fillStyle = colour
  pen.beginPath()
  pen.roundRect(x, y, width, height, round)
  pen.fill()
}

export function outline(
  pen: Pen,
  { x, y, width, height }: Box,
  colour: string,
  round = 0,
  thick = 1.5,
): void {
  pen.strokeStyle = colour
  pen.lineWidth = thick
  pen.beginPath()
  pen.roundRect(x, y, width, height, round)
  pen.stroke()
}

export const holds = ({ x, y, width, height }: Box, at: { x: number; y: number }): boolean =>
  at.x >= x && at.x < x + width && at.y >= y && at.y < y + height
