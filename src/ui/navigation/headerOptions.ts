// Options for the headers of the navigator. They are transparent, and content scrolls under them.
import type { NativeStackNavigationOptions } from 'expo-router'
import { WEB_FONT_FAMILY } from '../text/fonts'
import { type Palette, sizes, weights } from '../theme/theme'

/** Empty, because `HeaderBlur` draws the fade under headers. The platform must not add its own blur. */
export const HEADER_OWN_BLUR: NativeStackNavigationOptions = {}

/** Browsers need this spacing between the buttons, the title and the edges. Phones add it by themselves. */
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

/** For most pages, including those in the tab bar. */
export function modalStackOptions(colors: Palette): NativeStackNavigationOptions {
  return {
    ...transparentHeader(colors),
    headerBackButtonDisplayMode: 'minimal',
    headerTitleStyle: { fontWeight: weights.medium, fontFamily: WEB_FONT_FAMILY },
    ...HEADER_OWN_BLUR,
    contentStyle: { backgroundColor: colors.sheet },
  }
}

/** For pages that show files, changes, documents or images. They show their own back or close button. */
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

/** For pages in the tab bar, which have no previous page. */
export const TAB_PAGE_HEADER: NativeStackNavigationOptions = {
  headerLeft: () => null,
  headerBackVisible: false,
}
