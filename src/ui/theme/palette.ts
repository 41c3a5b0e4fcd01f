// Derives all colors of a scheme from a few base values.

import { mix, withAlpha } from './color'
import type { Scheme } from './colorScheme'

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
  /** Opacity of secondary text. */
  secondary: number
  /** Opacity of hints, such as placeholders. */
  hint: number
  hairlineAlpha: number
  fillHoverAlpha: number
  fillSecondaryAlpha: number
  fillActiveAlpha: number
}

/** Palettes never change after their creation. Style sheets are cached per palette object. */
export interface Palette extends Readonly<ReturnType<typeof palette>> {}

export function palette(baseColors: PaletteBase) {
  const { paper, frame, panel, popover, popoverSolid, ink, bubbleUser, accent } = baseColors
  const { success, warning, danger, brandCoral, scrim, edgeBlurShade } = baseColors
  // Translucent, for any background.
  const translucentInk = (alpha: number) => withAlpha(ink, alpha)
  // Returns the opaque color that looks like `translucentInk(alpha)` on paper.
  const opaqueInk = (alpha: number) => mix(paper, ink, alpha)
  const hairline = translucentInk(baseColors.hairlineAlpha)
  const fillHover = translucentInk(baseColors.fillHoverAlpha)
  const fillSecondary = translucentInk(baseColors.fillSecondaryAlpha)
  const fillActive = translucentInk(baseColors.fillActiveAlpha)
  return {
    paper,
    frame,
    panel,
    popover,
    popoverSolid,
    ink,
    inkSecondary: translucentInk(baseColors.secondary),
    inkHint: translucentInk(baseColors.hint),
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
    /** For text and icons on accent and status colors. */
    onColor: '#ffffff',
    scrim,
    edgeBlurShade,
    shadow: baseColors.scheme === 'light' ? '#141413' : '#000000',

    // Other names for the colors above, and opaque versions of the translucent ones. For example, `muted` is the opaque
    // version of `inkSecondary`.
    hover: fillHover,
    pressed: fillActive,
    background: paper,
    drawer: frame,
    sheet: popoverSolid,
    surface: opaqueInk(baseColors.fillSecondaryAlpha),
    surfaceRaised: opaqueInk(baseColors.fillActiveAlpha),
    stroke: hairline,
    selection: fillSecondary,
    content: ink,
    muted: opaqueInk(baseColors.secondary),
    faint: opaqueInk(baseColors.hint),
    additions: success,
    deletions: danger,
    caution: warning,
    fileRef: accent,
    inverse: paper,
    inverseSurface: ink,
    fill: fillSecondary,
    thumb: fillActive,
    mark: ink,
    rail: opaqueInk(baseColors.fillActiveAlpha),
    bubble: bubbleUser,
    listCard: panel,
    listDivider: opaqueInk(baseColors.hairlineAlpha),
  }
}
