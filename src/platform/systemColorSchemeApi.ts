// The color scheme of the phone itself: light or dark.
import { Appearance } from 'react-native'

export const systemColorSchemeApi = {
  get: (): string | null | undefined => Appearance.getColorScheme(),
  onChange(listener: () => void): () => void {
    const subscription = Appearance.addChangeListener(listener)
    return () => subscription.remove()
  },
  /** Also applies to everything that the system draws in the app, such as keyboards, menus and dialogs. */
  force: (scheme: 'light' | 'dark' | 'auto'): void => Appearance.setColorScheme(scheme),
}
