// Links into the app, out of it, and to the phone's own settings.
import { Linking, Platform } from 'react-native'
import { markExternalPageOpen } from './externalPage'
import { requireMailOrPhoneUrl, requireWebUrl } from './externalUrl'

export const linkingApi = {
  /** Where the app was loaded from; an installed one came from nowhere. */
  appOrigin: null as string | null,
  /** Android hands over the link that once started the app at later starts, too. */
  repeatsLaunchLink: Platform.OS === 'android',
  /** The link that started the app, or null. */
  launchLink: async (): Promise<string | null> => (await Linking.getInitialURL()) ?? null,
  /** The link that a browser's page was opened with, whatever the router made of it. A phone has no page. */
  pairingLinkOfPage: (): string | null => null,
  onOpen(listener: (url: string) => void): () => void {
    const subscription = Linking.addEventListener('url', event => listener(event.url))
    return () => subscription.remove()
  },
  /** A web page, and nothing else. */
  async open(url: string): Promise<void> {
    const page = requireWebUrl(url)
    markExternalPageOpen()
    await Linking.openURL(page)
  },
  async openMailOrPhone(url: string): Promise<void> {
    await Linking.openURL(requireMailOrPhoneUrl(url))
  },
  openPhoneSettings: (): Promise<void> => Linking.openSettings(),
}
