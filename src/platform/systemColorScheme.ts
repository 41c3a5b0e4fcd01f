// Whether the phone itself is light or dark.
import { Appearance } from 'react-native'

export const systemColorScheme = {
  get: (): string | null | undefined => Appearance.getColorScheme(),
  onChange(listener: () => void): () => void {
    const listening = Appearance.addChangeListener(listener)
    return () => listening.remove()
  },
  /** What the system draws in the app follows it, too: keyboards, menus, dialogs. */
  force: (scheme: 'light' | 'dark' | 'auto'): void => Appearance.setColorScheme(scheme),
}
