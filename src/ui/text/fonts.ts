// The two faces of the app, for places that need their names.
import { Platform } from 'react-native'

/** Code, commands, paths and the small figures of charts. */
export const MONO_FONT: string = Platform.select({
  ios: 'Menlo',
  android: 'monospace',
  default: 'Menlo, ui-monospace, Consolas, "DejaVu Sans Mono", monospace',
})

/** For text that is not an `AppText`, within drawings and the headers of screens: phones know their own face. */
export const BROWSER_FONT: string | undefined = Platform.select({
  web: '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif',
})
