// Navigation options for each kind of screen, and the navigation theme for the current colors.
import { DarkTheme, DefaultTheme, type NativeStackNavigationOptions, type Theme } from 'expo-router'
import { codeScreenOptions, modalStackOptions } from '@/ui/navigation/headerOptions'
import { modalSheetOptions } from '@/ui/sheets/ModalSheet'
import { resolveMotionDuration, useReduceMotion } from '@/ui/theme/animationTimings'
import {
  type AccentChoice,
  motion,
  type Palette,
  paletteFor,
  type Scheme,
  type ThemeId,
  useAccent,
  useScheme,
  useTheme,
} from '@/ui/theme/theme'

/**
 * How the stack shows a screen. "page", "code" and "changes" are modals with a header of the stack, while the content
 * of a "modal" or "sheet" has its own. "viewer" and "window" cover the complete window.
 */
export type ScreenPresentation =
  'tab' | 'tabWithHeader' | 'sheet' | 'modal' | 'page' | 'code' | 'viewer' | 'window' | 'changes'

type ScreenOptions = Readonly<Record<ScreenPresentation, NativeStackNavigationOptions>>

export function buildScreenOptions(colors: Palette, reduceMotion = false): ScreenOptions {
  const tab: NativeStackNavigationOptions = {
    presentation: 'card',
    animation: 'none',
    animationDuration: resolveMotionDuration(motion.tabSwitch, reduceMotion),
    headerShown: false,
    contentStyle: { backgroundColor: colors.paper },
  }
  const modal: NativeStackNavigationOptions = {
    presentation: 'modal',
    animation: 'default',
    contentStyle: { backgroundColor: colors.sheet },
  }
  const code: NativeStackNavigationOptions = { ...codeScreenOptions(colors), ...modal }
  return {
    tab,
    tabWithHeader: { ...modalStackOptions(colors), ...tab, headerShown: true },
    sheet: modalSheetOptions(colors.sheet),
    modal,
    page: { ...modalStackOptions(colors), ...modal },
    code,
    viewer: {
      ...code,
      presentation: 'fullScreenModal',
      animation: 'fade',
      headerTintColor: '#ffffff',
      contentStyle: { backgroundColor: '#000000' },
    },
    window: { presentation: 'fullScreenModal' },
    changes: { ...code, contentStyle: { backgroundColor: colors.paper } },
  }
}

interface NavigationStyle {
  navigation: Theme
  screens: ScreenOptions
}

const cachedNavigationStyles = new Map<string, NavigationStyle>()

function navigationStyleFor(
  scheme: Scheme,
  theme: ThemeId,
  accent: AccentChoice,
  reduceMotion: boolean,
): NavigationStyle {
  const key = [theme, scheme, accent, reduceMotion ? 'rm' : 'full'].join('.')
  const cached = cachedNavigationStyles.get(key)
  if (cached) return cached
  const colors = paletteFor(scheme, theme, accent)
  const baseTheme = scheme === 'dark' ? DarkTheme : DefaultTheme
  const navigationStyle: NavigationStyle = {
    navigation: {
      ...baseTheme,
      colors: {
        ...baseTheme.colors,
        background: colors.paper,
        card: colors.paper,
        primary: colors.accent,
        text: colors.ink,
        border: colors.hairline,
      },
    },
    screens: buildScreenOptions(colors, reduceMotion),
  }
  cachedNavigationStyles.set(key, navigationStyle)
  return navigationStyle
}

/** Returns the same object for the same settings, so that the stack isn't rendered again unnecessarily. */
export function useNavigationLook(): NavigationStyle {
  return navigationStyleFor(useScheme(), useTheme(), useAccent(), useReduceMotion())
}
