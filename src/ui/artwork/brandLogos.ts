// Finds the logo of a product or service by the names in its listing.
import type { IconSvgElement } from '../icons/iconDescriptor'
import { relativeLuminance } from '../theme/contrast'
import { TARN_BRAND_CORAL } from '../theme/logoAndTarnbotFaces'
import { SERVICE_LOGOS } from './serviceLogos'

export interface BrandArtwork {
  color: string
  viewBox: string
  elements: readonly IconSvgElement[]
  /** True if some elements have fill colors of their own in addition to the brand color. */
  multicolor?: boolean
}

function createArtwork(color: string, ...paths: string[]): BrandArtwork {
  const element = (d: string): IconSvgElement => ({ tag: 'path', attrs: { d, fill: 'currentColor' } })
  return { color, viewBox: '0 0 24 24', elements: paths.map(element) }
}

/**
 * Creates the artwork of one of Tarn's own products. With the "evenodd" fill rule, a shape inside another shape is a
 * hole.
 */
function createTarnArtwork(...paths: string[]): BrandArtwork {
  const { elements, ...rest } = createArtwork(TARN_BRAND_CORAL, ...paths)
  return {
    ...rest,
    elements: elements.map(({ tag, attrs }) => ({ tag, attrs: { ...attrs, fillRule: 'evenodd' } })),
  }
}

const dotPath = (x: number) => `M${x - 0.9} 7a.9.9 0 1 0 1.8 0a.9.9 0 1 0-1.8 0Z`

const IMAGES = createTarnArtwork(
  'M5 4H11.6A6.6 6.6 0 0 0 20 12.5V18a3 3 0 0 1-3 3H5a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3ZM5.2 18h11.9l-2.9-3.9a1 1 0 0 0-1.6 0l-1.2 1.6-2.1-2.9a1 1 0 0 0-1.6 0Z',
  'M18 1.2c.55 3.35 1.45 4.25 4.8 4.8-3.35.55-4.25 1.45-4.8 4.8-.55-3.35-1.45-4.25-4.8-4.8 3.35-.55 4.25-1.45 4.8-4.8Z',
)
const VIDEOS = createTarnArtwork(
  'M5 3.5h1.6L4.6 8H2V6.5a3 3 0 0 1 3-3Z',
  'M8.2 3.5h3.3L9.5 8H6.2Z',
  'M13.1 3.5h3.3L14.4 8h-3.3Z',
  'M18 3.5h1a3 3 0 0 1 3 3V8h-6Z',
  'M2 9.5h20v2.7A6.7 6.7 0 0 0 11.4 20.5H5a3 3 0 0 1-3-3Z',
  'M17.6 12.9c.55 3.25 1.45 4.15 4.7 4.7-3.25.55-4.15 1.45-4.7 4.7-.55-3.25-1.45-4.15-4.7-4.7 3.25-.55 4.15-1.45 4.7-4.7Z',
)
const CANVAS = createTarnArtwork(
  'M7 2.5h10a4.5 4.5 0 0 1 4.5 4.5v10a4.5 4.5 0 0 1-4.5 4.5H7A4.5 4.5 0 0 1 2.5 17V7A4.5 4.5 0 0 1 7 2.5ZM11.2 8.5v2.7H8.5v1.6h2.7v2.7h1.6v-2.7h2.7v-1.6h-2.7V8.5ZM11.2 4.5v1.6h1.6V4.5ZM11.2 17.9v1.6h1.6v-1.6ZM4.5 11.2v1.6h1.6v-1.6ZM17.9 11.2v1.6h1.6v-1.6Z',
)
const DEVELOPER = createTarnArtwork(
  'M5 3.5h14a3 3 0 0 1 3 3v11a3 3 0 0 1-3 3H5a3 3 0 0 1-3-3v-11a3 3 0 0 1 3-3ZM5 5.1A1.4 1.4 0 0 0 3.6 6.5v2.4h16.8V6.5A1.4 1.4 0 0 0 19 5.1ZM3.6 10.5v7A1.4 1.4 0 0 0 5 18.9h14a1.4 1.4 0 0 0 1.4-1.4v-7Z',
  dotPath(6),
  dotPath(8.8),
  dotPath(11.6),
)
const WEB = createTarnArtwork(
  'M2 12a10 10 0 1 0 20 0a10 10 0 1 0-20 0ZM3.6 12a8.4 8.4 0 1 1 16.8 0a8.4 8.4 0 1 1-16.8 0Z',
  'M7.2 12a4.8 10 0 1 0 9.6 0a4.8 10 0 1 0-9.6 0ZM8.8 12a3.2 8.4 0 1 1 6.4 0a3.2 8.4 0 1 1-6.4 0Z',
  'M3 11.2h5.1v1.6H3Z',
  'M8.1 11.2h7.8v1.6H8.1Z',
  'M15.9 11.2H21v1.6h-5.1Z',
  'M11.2 3h1.6v18h-1.6Z',
)

const TARN_ARTWORK: readonly (readonly [string, BrandArtwork])[] = [
  ['tarnimagegen', IMAGES],
  ['tarnvideogen', VIDEOS],
  ['tarncanvas', CANVAS],
  ['tarngptimage', IMAGES],
  ['tarnseedream', IMAGES],
  ['tarnnanobanana', IMAGES],
  ['tarngrokimage', IMAGES],
  ['tarnwanimage', IMAGES],
  ['tarnseedance', VIDEOS],
  ['tarnwanvideo', VIDEOS],
  ['tarnhappyhorse', VIDEOS],
  ['tarnkling', VIDEOS],
  ['tarnminimaxh3', VIDEOS],
  ['tarnnanobanana2', IMAGES],
  ['tarndeveloper', DEVELOPER],
  ['tarnwebbuilder', WEB],
]

export const KNOWN_BRAND_ARTWORK: ReadonlyMap<string, BrandArtwork> = new Map([
  ...TARN_ARTWORK,
  ...SERVICE_LOGOS.map(([key, color, path]) => [key, createArtwork(color, path)] as const),
])

/**
 * Brand keys that may also match the start or end of a longer name. Keys with fewer than five characters would match by
 * chance. The longest keys come first, because they are the most specific.
 */
const BRAND_AFFIX_KEYS = [...KNOWN_BRAND_ARTWORK.keys()]
  .filter(key => key.length >= 5)
  .sort((a, b) => b.length - a.length)

type BrandName = string | null | undefined

export function normalizeBrandKey(name: BrandName): string {
  return (name ?? '').toLowerCase().replace(/[^a-z0-9]/g, '')
}

/**
 * Finds the brand that matches best: by a complete name, then by a single word, and then by the start or end of a name.
 */
export function resolveBrandArtwork(names: readonly BrandName[]): BrandArtwork | undefined {
  const keys = names.map(normalizeBrandKey).filter(Boolean)
  const words = names.flatMap(name => (name ?? '').toLowerCase().split(/[^a-z0-9]+/))
  const exact = [...keys, ...words].find(key => KNOWN_BRAND_ARTWORK.has(key))
  if (exact) return KNOWN_BRAND_ARTWORK.get(exact)
  for (const key of keys) {
    const affix = BRAND_AFFIX_KEYS.find(brand => key.startsWith(brand) || key.endsWith(brand))
    if (affix) return KNOWN_BRAND_ARTWORK.get(affix)
  }
  return undefined
}

const MIN_LUMINANCE = 0.06

/** Returns the color unchanged, or undefined if it's too dark to be visible on every background. */
export function readableBrandColor(brandColor: string): string | undefined {
  const digits = /^#?([0-9a-f]{6})$/i.exec(brandColor.trim())?.[1]
  if (!digits) return undefined
  const channel = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16)
  const luminance = relativeLuminance([channel(0), channel(2), channel(4)])
  return luminance < MIN_LUMINANCE ? undefined : brandColor
}
