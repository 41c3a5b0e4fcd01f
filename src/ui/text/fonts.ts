// The app's two fonts, for code that needs their names.
import { Platform } from 'react-native'

/** For code, commands, paths and the small numbers in charts. */
export const MONO_FONT: string = Platform.select({
  ios: 'Menlo',
  android: 'monospace',
  default: 'Menlo, ui-monospace, Consolas, "DejaVu Sans Mono", monospace',
})

/** For text that isn't an `AppText`, in drawings and screen headers. Phones use their system font there. */
export const WEB_FONT_FAMILY: string | undefined = Platform.select({
  web: '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif',
})
