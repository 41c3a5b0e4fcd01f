// The six themes and seven accents that users can choose from, and their palettes.
import { type TextKey, t } from '@/i18n'
import { hsl, mix, withAlpha } from './color'
import type { Scheme } from './colorScheme'
import { TARN_BRAND_CORAL } from './logoAndTarnbotFaces'
import { type Palette, type PaletteBase, palette } from './palette'

export type ThemeId = 'classic' | 'ocean' | 'grove' | 'ember' | 'iris' | 'rose'
export type AccentId = 'blue' | 'teal' | 'green' | 'orange' | 'red' | 'pink' | 'violet'
/** "theme" stands for the accent of the theme itself. */
export type AccentChoice = AccentId | 'theme'

/**
 * A pair may be backed by getters, as in createPalettePair, so reading one scheme doesn't create
 * the palette of the other.
 */
type PalettePair = Readonly<Record<Scheme, Palette>>

/** Labels are translated on each read, so that they follow the language. */
export interface Theme {
  readonly id: ThemeId
  readonly label: string
  readonly palettes: PalettePair
}

export interface Accent extends Readonly<Record<Scheme, string>> {
  readonly id: AccentId
  readonly label: string
}

/** The colors of the desktop app, on which all palettes are based. */
export const DESKTOP_THEME = {
  light: {
    paper: '#fcfcfb',
    ink: '#141413',
    accent: '#2a78d6',
    success: '#00a240',
    danger: '#e02e2a',
    secondary: 0.598,
    hint: 0.398,
    hairlineAlpha: 0.069,
  },
  dark: {
    paper: '#1c1c1b',
    ink: '#f0efec',
    accent: '#3987e5',
    success: '#00a240',
    danger: '#e02e2a',
    secondary: 0.58,
    hint: 0.329,
    hairlineAlpha: 0.072,
  },
} as const

/** The colors that differ between themes. */
interface ThemeColors {
  paper: string
  frame: string
  panel: string
  popoverSolid: string
  accent: string
}

/**
 * The parts of a palette that don't depend on the theme. The paper and accent that come in through
 * DESKTOP_THEME are only placeholders here, because schemePalette overwrites them.
 */
const SHARED_BASE = {
  light: {
    ...DESKTOP_THEME.light,
    fillHoverAlpha: 0.035,
    fillSecondaryAlpha: 0.05,
    fillActiveAlpha: 0.09,
    warning: '#d97706',
    scrim: 'rgba(20, 20, 19, 0.32)',
  },
  dark: {
    ...DESKTOP_THEME.dark,
    fillHoverAlpha: 0.04,
    fillSecondaryAlpha: 0.07,
    fillActiveAlpha: 0.12,
    warning: '#f5b44a',
    scrim: 'rgba(0, 0, 0, 0.52)',
  },
}
const POPOVER_ALPHA = { light: 0.97, dark: 0.96 }
/**
 * With an alpha of 0, the light scheme gets a fully transparent edge shade.
 */
const EDGE_SHADE_ALPHA = { light: 0, dark: 0.38 }

/**
 * The order of the spreads matters: themeColors comes second, so its paper and accent replace
 * those of the desktop theme, while ink, success and danger stay the same in every theme.
 */
function schemePalette(scheme: Scheme, themeColors: ThemeColors): Palette {
  const base: PaletteBase = {
    ...SHARED_BASE[scheme],
    ...themeColors,
    scheme,
    popover: withAlpha(themeColors.popoverSolid, POPOVER_ALPHA[scheme]),
    bubbleUser: mix(themeColors.paper, SHARED_BASE[scheme].ink, 0.05),
    brandCoral: TARN_BRAND_CORAL,
    edgeBlurShade: withAlpha(themeColors.paper, EDGE_SHADE_ALPHA[scheme]),
  }
  return palette(base)
}

/** Creates each palette on first use, because most are never needed. */
function createPalettePair(themeColors: Record<Scheme, () => ThemeColors>): PalettePair {
  // Besides saving work, this keeps each palette a single object. replaceAccentColor and the style
  // sheets in theme.ts use palettes as WeakMap keys, so a new object on each read would defeat
  // both caches.
  const createdPalettes: Partial<Record<Scheme, Palette>> = {}
  const paletteOf = (scheme: Scheme) =>
    (createdPalettes[scheme] ??= schemePalette(scheme, themeColors[scheme]()))
  // These must stay getters. Spreading the pair into another object would run both and create both
  // palettes at once.
  return {
    get light() {
      return paletteOf('light')
    },
    get dark() {
      return paletteOf('dark')
    },
  }
}

export const palettes = createPalettePair({
  light: () => ({
    paper: DESKTOP_THEME.light.paper,
    frame: '#f5f4f0',
    panel: '#ffffff',
    popoverSolid: '#fffffe',
    accent: DESKTOP_THEME.light.accent,
  }),
  dark: () => ({
    paper: DESKTOP_THEME.dark.paper,
    frame: '#151514',
    panel: '#272725',
    popoverSolid: '#1e1e1c',
    accent: DESKTOP_THEME.dark.accent,
  }),
})

/**
 * Tinted themes differ only in hue and accent. In both schemes the frame is darker than the paper,
 * the panel is the lightest, and the popover lies between paper and panel: in the dark scheme, the
 * lightness values are 8.5, 10, 12 and 16.
 */
const createTintedPalettes = (hue: number, accent: Record<Scheme, string>) =>
  createPalettePair({
    light: () => ({
      paper: hsl(hue, 28, 98.5),
      frame: hsl(hue, 20, 95.5),
      panel: '#ffffff',
      popoverSolid: hsl(hue, 24, 99.5),
      accent: accent.light,
    }),
    dark: () => ({
      paper: hsl(hue, 10, 10),
      frame: hsl(hue, 10, 8.5),
      panel: hsl(hue, 10, 16),
      popoverSolid: hsl(hue, 9, 12),
      accent: accent.dark,
    }),
  })

function createTheme(id: ThemeId, labelKey: TextKey, pair: PalettePair): Theme {
  return {
    id,
    // THEMES is built once, when the module loads, so a plain property would keep the language of
    // that moment.
    get label() {
      return t(labelKey)
    },
    palettes: pair,
  }
}

/**
 * theme.ts accepts these ids as values of the stored preference, so they are saved data, while
 * labels can change freely. They needn't match: "ocean" is labeled with the key "Cobalt".
 */
export const THEMES: readonly Theme[] = [
  createTheme('classic', 'Classic', palettes),
  createTheme('ocean', 'Cobalt', createTintedPalettes(212, { dark: '#5aa9f7', light: '#1f6fc4' })),
  createTheme('grove', 'Jade', createTintedPalettes(150, { dark: '#4cc38a', light: '#13804f' })),
  createTheme('ember', 'Copper', createTintedPalettes(22, { dark: '#f0884a', light: '#c2531a' })),
  createTheme('iris', 'Violet', createTintedPalettes(262, { dark: '#9d87f5', light: '#6a4fd6' })),
  createTheme('rose', 'Blush', createTintedPalettes(338, { dark: '#ec6fa3', light: '#c42a6c' })),
]

/**
 * The dark color comes before the light one. Both are strings, so the compiler won't notice if
 * they are swapped.
 */
function createAccent(id: AccentId, labelKey: TextKey, dark: string, light: string): Accent {
  return {
    id,
    get label() {
      return t(labelKey)
    },
    dark,
    light,
  }
}

export const ACCENTS: readonly Accent[] = [
  createAccent('blue', 'Blue', '#3987e5', '#2a78d6'),
  createAccent('teal', 'Teal', '#3cc4c4', '#0f7f86'),
  createAccent('green', 'Green', '#4cc38a', '#13804f'),
  createAccent('orange', 'Orange', '#f0884a', '#c2531a'),
  createAccent('red', 'Red', '#f06a6a', '#c9302c'),
  createAccent('pink', 'Pink', '#ec6fa3', '#c42a6c'),
  createAccent('violet', 'Violet', '#9d87f5', '#6a4fd6'),
]

/** Full-screen viewers look the same in every theme. */
export const VIEWER_COLORS = { background: '#000000', content: '#ffffff' } as const

/** Gradient stops for a white highlight along an edge. */
export const GLASS_EDGE = [
  'rgba(255, 255, 255, 0.1)',
  'rgba(255, 255, 255, 0)',
  'rgba(255, 255, 255, 0)',
  'rgba(255, 255, 255, 0.09)',
] as const

/**
 * The outer key is the palette object, the inner key the exact color string. Two spellings of the
 * same color therefore get separate copies.
 */
const accentCopies = new WeakMap<Palette, Map<string, Palette>>()

/**
 * Returns the palette with another accent. Returns the same object for the same arguments, so that its cached style
 * sheets are reused.
 */
export function replaceAccentColor(originalPalette: Palette, accentColor: string): Palette {
  if (accentColor === originalPalette.accent) return originalPalette
  const copies = accentCopies.get(originalPalette) ?? new Map<string, Palette>()
  accentCopies.set(originalPalette, copies)
  // Only these two fields change. Everything else is carried over from the original palette as it
  // is.
  const copy = copies.get(accentColor) ?? { ...originalPalette, accent: accentColor, fileRef: accentColor }
  copies.set(accentColor, copy)
  return copy
}

/**
 * An unknown theme falls back to the classic palettes. For example, ('dark', 'grove', 'red') takes
 * the dark palette of "grove" and replaces its accent with #f06a6a.
 */
export function createThemePalette(scheme: Scheme, theme: ThemeId, accentChoice: AccentChoice): Palette {
  const themePalettes = THEMES.find(candidate => candidate.id === theme)?.palettes ?? palettes
  // The choice "theme" matches no accent, so the result is undefined and the palette keeps its own
  // accent.
  const accent = ACCENTS.find(candidate => candidate.id === accentChoice)
  return accent ? replaceAccentColor(themePalettes[scheme], accent[scheme]) : themePalettes[scheme]
}
