// The one import through which screens get colours, style sheets and tokens.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { StyleSheet, type ViewStyle } from 'react-native'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'
import { createListeners } from '../listeners'
import { currentColorScheme, type Scheme, subscribeColorScheme, useScheme } from './appearance'
import { type ElevationLevel, elevation } from './designTokens'
import type { Palette } from './palette'
import {
  ACCENTS,
  type AccentChoice,
  createThemePalette,
  replaceAccentColor,
  THEMES,
  type ThemeId,
} from './themes'

export { type Scheme, useScheme } from './appearance'
export { mix, withAlpha } from './color'
export {
  centeredCircleStyle,
  centeredColumnStyle,
  centeredSquareStyle,
  type ElevationLevel,
  elevation,
  MAX_FONT_SCALE,
  motion,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  typography,
  weights,
  widths,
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
} from './themes'

const chosenTheme = storedPreference('theme', parseOneOf(...THEMES.map(({ id }) => id)), 'classic')
const chosenAccent = storedPreference<AccentChoice>(
  'accent',
  parseOneOf('theme', ...ACCENTS.map(({ id }) => id)),
  'theme',
)

export const setTheme = chosenTheme.set
export const setAccent = chosenAccent.set
export const useTheme = () => usePreference(chosenTheme)[0]
export const useAccent = () => usePreference(chosenAccent)[0]

/** The same choices always give the same object. */
export function paletteFor(
  scheme: Scheme,
  theme: ThemeId = chosenTheme.get(),
  accent: AccentChoice = chosenAccent.get(),
): Palette {
  return createThemePalette(scheme, theme, accent)
}

/** Worked out once for each change: every text and row asks for it, and a browser looks for its scheme each time. */
let cachedPalette: Palette | undefined
const currentPalette = () => cachedPalette ?? followPalette()
const paletteListeners = createListeners()

function followPalette(): Palette {
  const update = () => {
    cachedPalette = paletteFor(currentColorScheme())
    paletteListeners.notify()
  }
  for (const subscribe of [chosenTheme.subscribe, chosenAccent.subscribe, subscribeColorScheme])
    subscribe(update)
  cachedPalette = paletteFor(currentColorScheme())
  return cachedPalette
}

/** Recolours the accent of a subtree, as a companion's chat takes the companion's colour. */
export const AccentOverride = createContext<string | undefined>(undefined)

/** What stands over pictures is dark in every scheme. */
export const DarkBackgroundContext = createContext(false)

const darkPalette = () => paletteFor('dark')

/** The palette of this place in the tree: the same object until the theme changes. */
export function useColors(): Palette {
  const read = useContext(DarkBackgroundContext) ? darkPalette : currentPalette
  const colors = useSyncExternalStore(paletteListeners.subscribe, read, read)
  const override = useContext(AccentOverride)
  return override ? replaceAccentColor(colors, override) : colors
}

type NamedStyles = Parameters<typeof StyleSheet.create>[0]

/**
 * `const useStyles = themedStyles(colors => ({ … }))`, outside the component.
 * The factory runs once for each palette, so it may depend on nothing else.
 */
export function themedStyles<Styles extends NamedStyles>(
  factory: (colors: Palette) => Styles & NamedStyles,
): () => Readonly<Styles> {
  const sheets = new WeakMap<Palette, Readonly<Styles>>()
  // biome-ignore lint/correctness/noComponentHookFactories: made once per module, never while drawing
  return function useStyles() {
    const colors = useColors()
    const known = sheets.get(colors)
    if (known) return known
    const made = StyleSheet.create<Styles>(factory(colors))
    sheets.set(colors, made)
    return made
  }
}

export function elevationFor(scheme: Scheme): Record<ElevationLevel, ViewStyle> {
  return elevation[scheme]
}

export function useElevation(): Record<ElevationLevel, ViewStyle> {
  return elevationFor(useScheme())
}
