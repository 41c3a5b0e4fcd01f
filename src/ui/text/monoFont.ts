// The face for code, commands, paths and the small figures of charts.
import { Platform } from 'react-native'

export const MONO_FONT: string = Platform.select({
  ios: 'Menlo',
  android: 'monospace',
  default: 'Menlo, ui-monospace, Consolas, "DejaVu Sans Mono", monospace',
})
