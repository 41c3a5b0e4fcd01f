// Renders diagrams from their source text. Results are cached, also if the text can't be rendered.
import { render } from 'kiva'
import { PixelRatio, Platform } from 'react-native'
import { currentPhoneTimeText, DATE_STRING_LENGTH } from '@/ui/time/useComputerTime'

export interface RenderedDiagram {
  svg: string
  width: number
  height: number
}

interface CachedDiagram {
  diagram: RenderedDiagram | null
  /** The day or minute in which a Gantt chart was rendered, because Gantt charts can show the current time. */
  time?: string
}

const MAX_CACHED_DIAGRAMS = 100
const diagramCache = new Map<string, CachedDiagram>()

/**
 * Size limits for diagrams, because a phone would run out of memory while painting a larger one. Even a short text can
 * request any size.
 */
const MAX_SVG_LENGTH = 300_000
const MAX_BITMAP_BYTES = 64_000_000
/**
 * In physical pixels. Diagrams aren't painted larger than this only to be sharper, because some phones don't show
 * such pictures. A diagram that is longer at its normal size is painted anyway.
 */
const MAX_SIDE_PX = 4096
/** Width of a chat on a large phone. Wider diagrams are scaled down. */
const MAX_CHAT_WIDTH = 400

/**
 * Returns the cached result, or undefined if the text was never rendered. Renders a diagram again if it shows an old
 * time.
 */
export function cachedVurezadDiagram(
  source: string,
  now = currentPhoneTimeText(),
): RenderedDiagram | null | undefined {
  const cached = diagramCache.get(source)
  return !cached?.time || now.startsWith(cached.time) ? cached?.diagram : renderAndCache(source)
}

/** Returns null if the text can't be rendered. */
export function renderVurezad(diagramSource: string): RenderedDiagram | null {
  const cached = cachedVurezadDiagram(diagramSource)
  return cached === undefined ? renderAndCache(diagramSource) : cached
}

function renderAndCache(source: string): RenderedDiagram | null {
  const rendered = renderUncached(source)
  diagramCache.delete(source)
  if (diagramCache.size >= MAX_CACHED_DIAGRAMS) diagramCache.delete(diagramCache.keys().next().value ?? '')
  diagramCache.set(source, rendered)
  return rendered.diagram
}

/** Matches Gantt charts with times of day. Their line for the current time moves every minute. */
const SHOWS_TIME_OF_DAY = /^[ \t]*(?:dateFormat .*[HhXx]|axisFormat .*%[HIMs])/m

function renderUncached(source: string): CachedDiagram {
  try {
    const options = { links: false, images: false, autoDirection: false }
    const { type, svg, width, height } = render(trimKeepingIndent(source), options)
    const canBeShown = svg !== '' && width > 0 && height > 0 && fitsInMemory(svg, width, height)
    return {
      diagram: canBeShown ? { svg, width, height } : null,
      ...(type === 'gantt' && {
        time: SHOWS_TIME_OF_DAY.test(source)
          ? currentPhoneTimeText()
          : currentPhoneTimeText().slice(0, DATE_STRING_LENGTH),
      }),
    }
  } catch {
    // Whatever the reason for the error, the user sees the source text instead.
    return { diagram: null }
  }
}

/** Keeps the indentation of the first line, because both "---" lines of front matter need the same one. */
function trimKeepingIndent(source: string): string {
  const firstLineStart = source.lastIndexOf('\n', source.search(/\S/)) + 1
  return source.slice(firstLineStart).trimEnd()
}

function fitsInMemory(svg: string, width: number, height: number): boolean {
  const scale = Math.min(1, MAX_CHAT_WIDTH / width)
  return svg.length <= MAX_SVG_LENGTH && bitmapBytes(width * scale, height * scale) <= MAX_BITMAP_BYTES
}

function bitmapBytes(width: number, height: number): number {
  return width * height * PixelRatio.get() ** 2 * 4
}

/**
 * Returns how many times larger a diagram can be painted, so that it stays sharp when the user zooms in. Browsers don't
 * need this, because they paint again after zooming.
 */
export function maxDiagramRenderScale(width: number, height: number, maxZoom: number): number {
  if (Platform.OS === 'web') return 1
  const bySide = MAX_SIDE_PX / (Math.max(width, height) * PixelRatio.get())
  const byMemory = Math.sqrt(MAX_BITMAP_BYTES / 2 / bitmapBytes(width, height))
  return Math.max(1, Math.min(maxZoom, bySide, byMemory))
}
