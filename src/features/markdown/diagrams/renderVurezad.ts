// Draws the text of a diagram, once: drawings are kept, and so is what can't be drawn.
import { render } from 'kiva'
import { PixelRatio, Platform } from 'react-native'
import { clockText, DAY_LENGTH } from '@/ui/time/useMinute'

export interface RenderedDiagram {
  svg: string
  width: number
  height: number
}

interface Kept {
  diagram: RenderedDiagram | null
  /** For drawings that show what time it is: when they were made, by the day or by the minute. */
  time?: string
}

const MOST_KEPT = 100
const kept = new Map<string, Kept>()

/** Beyond these a phone runs out of memory while it paints, and a short text can ask for any size. */
const MOST_CHARACTERS = 300_000
const MOST_BYTES = 64_000_000
/** In dots: some phones show no picture that is longer. */
const LONGEST_SIDE = 4096
/** As wide as a chat gets on a phone; wider drawings are shown smaller. */
const SHOWN_WIDTH = 400

/** What is known of a text; undefined when it was never drawn. What shows another time than `now` is drawn anew. */
export function knownVurezad(source: string, now = clockText()): RenderedDiagram | null | undefined {
  const known = kept.get(source)
  return !known?.time || now.startsWith(known.time) ? known?.diagram : drawAndKeep(source)
}

/** Null for a text that can't be drawn. */
export function renderVurezad(source: string): RenderedDiagram | null {
  const known = knownVurezad(source)
  return known === undefined ? drawAndKeep(source) : known
}

function drawAndKeep(source: string): RenderedDiagram | null {
  const drawn = draw(source)
  kept.delete(source)
  if (kept.size >= MOST_KEPT) kept.delete(kept.keys().next().value ?? '')
  kept.set(source, drawn)
  return drawn.diagram
}

/** In such a plan the line for now moves while somebody looks. */
const PLANS_HOURS = /^[ \t]*(?:dateFormat .*[HhXx]|axisFormat .*%[HIMs])/m

function draw(source: string): Kept {
  try {
    const options = { links: false, images: false, autoDirection: false }
    const { type, svg, width, height } = render(source.trim(), options)
    const canBeShown = svg !== '' && width > 0 && height > 0 && fitsMemory(svg, width, height)
    return {
      diagram: canBeShown ? { svg, width, height } : null,
      ...(type === 'gantt' && {
        time: PLANS_HOURS.test(source) ? clockText() : clockText().slice(0, DAY_LENGTH),
      }),
    }
  } catch {
    // Whatever is wrong with the text, its reader gets to see it.
    return { diagram: null }
  }
}

function fitsMemory(svg: string, width: number, height: number): boolean {
  const scale = Math.min(1, SHOWN_WIDTH / width)
  return svg.length <= MOST_CHARACTERS && bytesToPaint(width * scale, height * scale) <= MOST_BYTES
}

function bytesToPaint(width: number, height: number): number {
  return width * height * PixelRatio.get() ** 2 * 4
}

/** How many times larger than shown a drawing may be painted, up to `most`. A browser paints anew as it enlarges. */
export function paintingScale(width: number, height: number, most: number): number {
  if (Platform.OS === 'web') return 1
  const bySide = LONGEST_SIDE / (Math.max(width, height) * PixelRatio.get())
  const byMemory = Math.sqrt(MOST_BYTES / 2 / bytesToPaint(width, height))
  return Math.max(1, Math.min(most, bySide, byMemory))
}
