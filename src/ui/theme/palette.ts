// One rule derives every role colour of a scheme from a short list of inputs.
import type { Scheme } from './appearance'
import { mix, withAlpha } from './color'

export interface PaletteBase {
  scheme: Scheme
  paper: string
  frame: string
  panel: string
  popover: string
  popoverSolid: string
  ink: string
  bubbleUser: string
  accent: string
  success: string
  warning: string
  danger: string
  brandCoral: string
  scrim: string
  edgeBlurShade: string
  secondary: number
  hint: number
  hairlineAlpha: number
  fillHoverAlpha: number
  fillSecondaryAlpha: number
  fillActiveAlpha: number
}

/** Never changed after it is made: style sheets are remembered by its identity. */
export interface Palette extends Readonly<ReturnType<typeof palette>> {}

export function palette(base: PaletteBase) {
  const { paper, frame, panel, popover, popoverSolid, ink, bubbleUser, accent } = base
  const { success, warning, danger, brandCoral, scrim, edgeBlurShade } = base
  // Translucent, for any ground.
  const over = (alpha: number) => withAlpha(ink, alpha)
  // What the same alpha gives on paper, opaque.
  const onPaper = (alpha: number) => mix(paper, ink, alpha)
  const hairline = over(base.hairlineAlpha)
  const fillHover = over(base.fillHoverAlpha)
  const fillSecondary = over(base.fillSecondaryAlpha)
  const fillActive = over(base.fillActiveAlpha)
  return {
    paper,
    frame,
    panel,
    popover,
    popoverSolid,
    ink,
    inkSecondary: over(base.secondary),
    inkHint: over(base.hint),
    hairline,
    fillHover,
    fillSecondary,
    fillActive,
    bubbleUser,
    accent,
    success,
    warning,
    danger,
    brandCoral,
    /** Text and icons on accent and status fills. */
    onColor: '#ffffff',
    scrim,
    edgeBlurShade,
    shadow: base.scheme === 'light' ? '#141413' : '#000000',

    hover: fillHover,
    pressed: fillActive,
    background: paper,
    drawer: frame,
    sheet: popoverSolid,
    surface: onPaper(base.fillSecondaryAlpha),
    surfaceRaised: onPaper(base.fillActiveAlpha),
    stroke: hairline,
    selection: fillSecondary,
    content: ink,
    muted: onPaper(base.secondary),
    faint: onPaper(base.hint),
    additions: success,
    deletions: danger,
    caution: warning,
    fileRef: accent,
    inverse: paper,
    inverseSurface: ink,
    fill: fillSecondary,
    thumb: fillActive,
    mark: ink,
    rail: onPaper(base.fillActiveAlpha),
    bubble: bubbleUser,
    listCard: panel,
    listDivider: onPaper(base.hairlineAlpha),
  }
}
