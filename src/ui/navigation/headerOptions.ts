// What the screen router is told of a header's look. Headers are transparent: content runs beneath them.
import type { NativeStackNavigationOptions } from 'expo-router'
import { BROWSER_FONT } from '../text/fonts'
import { type Palette, sizes, weights } from '../theme/theme'

/** The headers draw their fade themselves (see HeaderBlur), so the platform adds none. */
export const HEADER_OWN_BLUR: NativeStackNavigationOptions = {}

/** Phones keep their header's buttons off the edge, and its title off them, by themselves; these are the browser's words. */
const BROWSER_HEADER_SPACING = {
  headerLeftContainerStyle: { paddingStart: sizes.screenPadding, minWidth: 'min-content' },
  headerTitleContainerStyle: { flexShrink: 1 },
  headerRightContainerStyle: { paddingEnd: sizes.screenPadding, minWidth: 'min-content' },
}

const transparentHeader = (colors: Palette): NativeStackNavigationOptions => ({
  ...BROWSER_HEADER_SPACING,
  headerShown: true,
  headerTransparent: true,
  headerShadowVisible: false,
  headerTintColor: colors.content,
})

export function modalStackOptions(colors: Palette): NativeStackNavigationOptions {
  return {
    ...transparentHeader(colors),
    headerBackButtonDisplayMode: 'minimal',
    headerTitleStyle: { fontWeight: weights.medium, fontFamily: BROWSER_FONT },
    ...HEADER_OWN_BLUR,
    contentStyle: { backgroundColor: colors.sheet },
  }
}

export function codeScreenOptions(colors: Palette): NativeStackNavigationOptions {
  return {
    ...transparentHeader(colors),
    headerBackVisible: false,
    presentation: 'modal',
    animation: 'default',
    ...HEADER_OWN_BLUR,
    contentStyle: { backgroundColor: colors.sheet },
  }
}

/** Spread by a page that is a tab: there is nothing to go back to. */
export const TAB_PAGE_HEADER: NativeStackNavigationOptions = {
  headerLeft: () => null,
  headerBackVisible: false,
}
