// Draws the text of a diagram, once: drawings are kept, and so is what can't be drawn.
import { render } from 'kiva'
import { PixelRatio, Platform } from 'react-native'
import { PHONE_DATE_LENGTH, phoneDateTime } from '@/ui/time/useComputerTime'

export interface RenderedDiagram {
  svg: string
  width: number
  height: number
}

interface CachedDiagram {
  diagram: RenderedDiagram | null
  /** For drawings that show what time it is: when they were made, by the day or by the minute. */
  time?: string
}

const MAX_CACHED_DIAGRAMS = 100
const diagramCache = new Map<string, CachedDiagram>()

/** Beyond these a phone runs out of memory while it paints, and a short text can ask for any size. */
const MAX_SVG_LENGTH = 300_000
const MAX_BITMAP_BYTES = 64_000_000
/** In dots: some phones show no picture that is longer. */
const MAX_SIDE_PX = 4096
/** As wide as a chat gets on a phone; wider drawings are shown smaller. */
const MAX_CHAT_WIDTH = 400

/** What is known of a text; undefined when it was never drawn. What shows another time than `now` is drawn anew. */
export function cachedVurezadDiagram(
  source: string,
  now = phoneDateTime(),
): RenderedDiagram | null | undefined {
  const cached = diagramCache.get(source)
  return !cached?.time || now.startsWith(cached.time) ? cached?.diagram : renderAndCache(source)
}

/** Null for a text that can't be drawn. */
export function renderVurezad(source: string): RenderedDiagram | null {
  const cached = cachedVurezadDiagram(source)
  return cached === undefined ? renderAndCache(source) : cached
}

function renderAndCache(source: string): RenderedDiagram | null {
  const drawn = renderUncached(source)
  diagramCache.delete(source)
  if (diagramCache.size >= MAX_CACHED_DIAGRAMS) diagramCache.delete(diagramCache.keys().next().value ?? '')
  diagramCache.set(source, drawn)
  return drawn.diagram
}

/** In such a plan the line for now moves while somebody looks. */
const SHOWS_TIME_OF_DAY = /^[ \t]*(?:dateFormat .*[HhXx]|axisFormat .*%[HIMs])/m

function renderUncached(source: string): CachedDiagram {
  try {
    const options = { links: false, images: false, autoDirection: false }
    const { type, svg, width, height } = render(source.trim(), options)
    const canBeShown = svg !== '' && width > 0 && height > 0 && fitsInMemory(svg, width, height)
    return {
      diagram: canBeShown ? { svg, width, height } : null,
      ...(type === 'gantt' && {
        time: SHOWS_TIME_OF_DAY.test(source) ? phoneDateTime() : phoneDateTime().slice(0, PHONE_DATE_LENGTH),
      }),
    }
  } catch {
    // Whatever is wrong with the text, its reader gets to see it.
    return { diagram: null }
  }
}

function fitsInMemory(svg: string, width: number, height: number): boolean {
  const scale = Math.min(1, MAX_CHAT_WIDTH / width)
  return svg.length <= MAX_SVG_LENGTH && bitmapBytes(width * scale, height * scale) <= MAX_BITMAP_BYTES
}

function bitmapBytes(width: number, height: number): number {
  return width * height * PixelRatio.get() ** 2 * 4
}

/** How many times larger than shown a drawing may be painted, up to `maxZoom`. A browser paints anew as it enlarges. */
export function maxDiagramRenderScale(width: number, height: number, maxZoom: number): number {
  if (Platform.OS === 'web') return 1
  const bySide = MAX_SIDE_PX / (Math.max(width, height) * PixelRatio.get())
  const byMemory = Math.sqrt(MAX_BITMAP_BYTES / 2 / bitmapBytes(width, height))
  return Math.max(1, Math.min(maxZoom, bySide, byMemory))
}
