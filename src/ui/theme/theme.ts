// Screens import colors, style sheets and design tokens from this module.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { StyleSheet, type ViewStyle } from 'react-native'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'
import { createListeners } from '../listeners'
import { currentColorScheme, type Scheme, subscribeToColorScheme, useScheme } from './colorScheme'
import { type ElevationLevel, elevation } from './designTokens'
import type { Palette } from './palette'
import {
  ACCENTS,
  type AccentChoice,
  createThemePalette,
  replaceAccentColor,
  THEMES,
  type ThemeId,
} from './themeColors'

export { mix, withAlpha } from './color'
export { type Scheme, useScheme } from './colorScheme'
export {
  centeredCircleStyle,
  centeredColumnStyle,
  centeredSquareStyle,
  type ElevationLevel,
  elevation,
  MAX_FONT_SCALE,
  maxContentWidths,
  motion,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  typography,
  weights,
} from './designTokens'
export { type Palette, type PaletteBase, palette } from './palette'
export {
  ACCENTS,
  type Accent,
  type AccentChoice,
  type AccentId,
  DESKTOP_THEME,
  GLASS_EDGE,
  palettes,
  THEMES,
  type Theme,
  type ThemeId,
  VIEWER_COLORS,
} from './themeColors'

const themeIdPreference = storedPreference('theme', parseOneOf(...THEMES.map(({ id }) => id)), 'classic')
const accentIdPreference = storedPreference<AccentChoice>(
  'accent',
  parseOneOf('theme', ...ACCENTS.map(({ id }) => id)),
  'theme',
)

export const setTheme = themeIdPreference.set
export const setAccent = accentIdPreference.set
export const useTheme = () => usePreference(themeIdPreference)[0]
export const useAccent = () => usePreference(accentIdPreference)[0]

/** Returns the same object for the same arguments. */
export function paletteFor(
  scheme: Scheme,
  theme: ThemeId = themeIdPreference.get(),
  accent: AccentChoice = accentIdPreference.get(),
): Palette {
  return createThemePalette(scheme, theme, accent)
}

/**
 * The current palette, cached until it changes. Every text and row needs the palette, and browsers look up the color
 * scheme on every access.
 */
let cachedPalette: Palette | undefined
const currentPalette = () => cachedPalette ?? followPalette()
const paletteListeners = createListeners()

function followPalette(): Palette {
  const update = () => {
    cachedPalette = paletteFor(currentColorScheme())
    paletteListeners.notify()
  }
  for (const subscribe of [themeIdPreference.subscribe, accentIdPreference.subscribe, subscribeToColorScheme])
    subscribe(update)
  cachedPalette = paletteFor(currentColorScheme())
  return cachedPalette
}

/** Replaces the accent color in a subtree. For example, the chat with a Tarnbot has the Tarnbot's color. */
export const AccentOverride = createContext<string | undefined>(undefined)

/** True for controls over images. They have the dark palette in every color scheme. */
export const DarkBackgroundContext = createContext(false)

const darkPalette = () => paletteFor('dark')

/** The palette for this part of the component tree. The object stays the same until the theme changes. */
export function useColors(): Palette {
  const getPalette = useContext(DarkBackgroundContext) ? darkPalette : currentPalette
  const colors = useSyncExternalStore(paletteListeners.subscribe, getPalette, getPalette)
  const override = useContext(AccentOverride)
  return override ? replaceAccentColor(colors, override) : colors
}

type NamedStyles = Parameters<typeof StyleSheet.create>[0]

/**
 * Creates a hook for a style sheet. Use it outside of components: `const useStyles = themedStyles(colors => ({ … }))`.
 * The factory runs once for each palette, so it must not depend on anything else.
 */
export function themedStyles<Styles extends NamedStyles>(
  factory: (colors: Palette) => Styles & NamedStyles,
): () => Readonly<Styles> {
  const sheets = new WeakMap<Palette, Readonly<Styles>>()
  // biome-ignore lint/correctness/noComponentHookFactories: called once per module, never during a render
  return function useStyles() {
    const colors = useColors()
    const cachedSheet = sheets.get(colors)
    if (cachedSheet) return cachedSheet
    const sheet = StyleSheet.create<Styles>(factory(colors))
    sheets.set(colors, sheet)
    return sheet
  }
}

export function elevationFor(scheme: Scheme): Record<ElevationLevel, ViewStyle> {
  return elevation[scheme]
}

export function useElevation(): Record<ElevationLevel, ViewStyle> {
  return elevationFor(useScheme())
}
