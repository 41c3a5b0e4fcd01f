// The one import through which screens get colours, style sheets and tokens.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { StyleSheet, type ViewStyle } from 'react-native'
import { keptChoice, oneOf, useKept } from '@/platform/keptChoice'
import { createListeners } from '../listeners'
import { currentScheme, type Scheme, subscribeScheme, useScheme } from './appearance'
import type { Palette } from './palette'
import { ACCENTS, type AccentChoice, THEMES, type ThemeId, themePalette, withAccent } from './themes'
import { type ElevationLevel, elevation } from './tokens'

export { type Scheme, useScheme } from './appearance'
export { mix, withAlpha } from './color'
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
export {
  disc,
  type ElevationLevel,
  elevation,
  inMiddle,
  MAX_FONT_SCALE,
  motion,
  panel,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  square,
  tabularNums,
  typography,
  weights,
  widths,
} from './tokens'

const chosenTheme = keptChoice('theme', oneOf(...THEMES.map(({ id }) => id)), 'classic')
const chosenAccent = keptChoice<AccentChoice>(
  'accent',
  oneOf('theme', ...ACCENTS.map(({ id }) => id)),
  'theme',
)

export const setTheme = chosenTheme.set
export const setAccent = chosenAccent.set
export const useTheme = () => useKept(chosenTheme)[0]
export const useAccent = () => useKept(chosenAccent)[0]

/** The same choices always give the same object. */
export function paletteFor(
  scheme: Scheme,
  theme: ThemeId = chosenTheme.get(),
  accent: AccentChoice = chosenAccent.get(),
): Palette {
  return themePalette(scheme, theme, accent)
}

/** Worked out once for each change: every text and row asks for it, and a browser looks for its scheme each time. */
let current: Palette | undefined
const currentPalette = () => current ?? followPalette()
const paletteListeners = createListeners()

function followPalette(): Palette {
  const change = () => {
    current = paletteFor(currentScheme())
    paletteListeners.notify()
  }
  for (const subscribe of [chosenTheme.subscribe, chosenAccent.subscribe, subscribeScheme]) subscribe(change)
  current = paletteFor(currentScheme())
  return current
}

/** Recolours the accent of a subtree, as a companion's chat takes the companion's colour. */
export const AccentOverride = createContext<string | undefined>(undefined)

/** What stands over pictures is dark in every scheme. */
export const OnDarkGround = createContext(false)

const darkPalette = () => paletteFor('dark')

/** The palette of this place in the tree: the same object until the theme changes. */
export function useColors(): Palette {
  const read = useContext(OnDarkGround) ? darkPalette : currentPalette
  const colors = useSyncExternalStore(paletteListeners.subscribe, read, read)
  const override = useContext(AccentOverride)
  return override ? withAccent(colors, override) : colors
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
