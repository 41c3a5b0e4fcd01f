// Writes the root element of a drawing, and the title above the drawing.
import type { AccessibilityTitleAndDescription } from '../contract/diagramDefinition.ts'
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../drawing/escapeXml.ts'
import { currentPaletteStyle } from '../drawing/renderContext.ts'
import { rootFontStyle } from '../drawing/styleBits.ts'
import { formatNumber } from '../text/formatNumber.ts'
import { layoutTitleAbove } from '../text/layoutLabel.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'

/**
 * Defines the short CSS variables that drawings use, such as `--_bg`. Pages can set the long ones, such as `--kiva-bg`.
 */
const THEME_VARIABLES = [
  '--_bg:var(--kiva-bg,#fff)',
  '--_fg:var(--kiva-fg,#1f1f1f)',
  '--_m:var(--kiva-muted,#6e6e6e)',
  '--_l:var(--kiva-line,#1f1f1f)',
  '--_s:var(--kiva-surface,#f3f3f3)',
  '--_a:var(--kiva-surface-alt,#e6e6e6)',
  '--_b:var(--kiva-border,#8a8a8a)',
  '--_c:var(--kiva-accent,#5b7bd5)',
  'color:var(--_fg)',
].join(';')

/**
 * Variables that are declared only if the drawing uses them. Each entry has a text to search for, and the declaration.
 * Searching for the variable's complete name would take ten times as long.
 */
const OPTIONAL_VARIABLES = [
  ['_r)', '--_r:var(--kiva-radius,4px)'],
  ['_tw)', '--_tw:var(--kiva-title-weight,bold)'],
  ['_hw)', '--_hw:var(--kiva-heading-weight,bold)'],
  ['_w)', '--_w:var(--kiva-bold-weight,bold)'],
] as const

/**
 * Writes the complete SVG document around `content`. Pass a large drawing in several parts, because searching a single
 * large string takes ten times as long.
 */
export function writeSvgRoot(
  type: string,
  width: number,
  height: number,
  fontSize: number,
  options: RenderOptions,
  { accTitle, accDescr }: AccessibilityTitleAndDescription,
  ...content: readonly string[]
): string {
  const prefix = escapeXml(options.idPrefix ?? 'kiva')
  const usedVariables = OPTIONAL_VARIABLES.filter(([ending]) => content.some(part => part.includes(ending)))
  const style = [
    options.responsive === false ? '' : 'max-width:100%;height:auto;',
    THEME_VARIABLES,
    ...usedVariables.map(([, declaration]) => `;${declaration}`),
    escapeXml(rootFontStyle(fontSize, options.fontFamily, options.fontFamilyMono)),
    currentPaletteStyle(),
  ].join('')
  const attrs = [
    `xmlns="http://www.w3.org/2000/svg" class="kiva kiva-${type}" viewBox="0 0 ${width} ${height}"`,
    `width="${width}" height="${height}" style="${style}" fill="var(--_fg)"`,
    `role="graphics-document document" aria-roledescription="${type}"`,
    ...(accTitle ? [`aria-labelledby="${prefix}-title"`] : []),
    ...(accDescr ? [`aria-describedby="${prefix}-desc"`] : []),
  ]
  const title = accTitle ? `<title id="${prefix}-title">${decodeAndEscape(accTitle)}</title>` : ''
  const description = accDescr ? `<desc id="${prefix}-desc">${decodeAndEscape(accDescr)}</desc>` : ''
  let svg = `<svg ${attrs.join(' ')}>${title}${description}`
  for (const part of content) svg += part
  return `${svg}</svg>`
}

/** Centers the title on a point. */
export function renderDiagramTitle(title: LabelBlock, centerX: number, centerY: number): string {
  return writeLabelText(title, centerX, centerY, ' class="kiva-title" font-weight="var(--_tw)"')
}

export interface DiagramBoundsWithoutTitle {
  left: number
  top: number
  right: number
  bottom: number
}

export interface TitledDrawingLayout {
  /** Size of the complete drawing. */
  width: number
  height: number
  /** How far the content has to be moved to the right (`translateX`) and down (`translateY`). */
  translateX: number
  translateY: number
  titleSvg: string
}

/**
 * Calculates the size of a drawing with a title above the content, and centers the narrower of the two. `bounds` is the
 * area of the content.
 */
export function layoutTitledDrawing(
  title: LabelBlock,
  gap: number,
  padding: number,
  bounds: DiagramBoundsWithoutTitle,
): TitledDrawingLayout {
  const titleHeight = title.height > 0 ? title.height + gap : 0
  const contentWidth = bounds.right - bounds.left
  const innerWidth = Math.max(contentWidth, title.width)
  const width = Math.ceil(innerWidth + 2 * padding)
  return {
    width,
    height: Math.ceil(bounds.bottom - bounds.top + titleHeight + 2 * padding),
    translateX: padding - bounds.left + (innerWidth - contentWidth) / 2,
    translateY: padding + titleHeight - bounds.top,
    titleSvg: renderDiagramTitle(title, width / 2, padding + title.height / 2),
  }
}

const TITLE_GAP = 12

/** Adds a title above content that was drawn without space for a title. */
export function addTitleBlock(
  title: string | undefined,
  measurer: TextMeasurer,
  fontSize: number,
  padding: number,
  width: number,
  height: number,
  content: readonly string[],
): { width: number; height: number; content: readonly string[] } {
  const label = layoutTitleAbove(width - 2 * padding, title, measurer, fontSize)
  if (label.height === 0) return { width, height, content }
  const totalWidth = Math.max(width, Math.ceil(label.width + 2 * padding))
  const text = renderDiagramTitle(label, totalWidth / 2, padding + label.height / 2)
  const contentTop = label.height + TITLE_GAP
  const move = `translate(${formatNumber((totalWidth - width) / 2)},${formatNumber(contentTop)})`
  return {
    width: totalWidth,
    height: Math.ceil(height + contentTop),
    content: [`${text}<g transform="${move}">`, ...content, '</g>'],
  }
}

/** Wraps the content in a group element. Returns an empty string if there is no content. */
export function wrapInSvgGroup(classNameSuffix: string, attrs: string, content: string): string {
  return content && `<g class="kiva-${classNameSuffix}"${attrs}>${content}</g>`
}
