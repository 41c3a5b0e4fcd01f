// Opens links, receives links that open the app, and opens the phone's settings.
import { Linking, Platform } from 'react-native'
import { markExternalPageOpened } from './externalPage'
import { requireMailOrPhoneUrl, requireWebUrl } from './externalUrl'

export const linkingApi = {
  /** The origin from which the app was loaded. Null for an installed app. */
  appOrigin: null as string | null,
  /**
   * True if `launchLink` can return an old link. On Android, it may still return the link that once started the app.
   */
  repeatsLaunchLink: Platform.OS === 'android',
  /** The link that started the app, or null. */
  launchLink: async (): Promise<string | null> => (await Linking.getInitialURL()) ?? null,
  /**
   * The pairing link in the address of the browser's page. Null on phones. The router may not provide all parts of this
   * link.
   */
  pairingLinkOfPage: (): string | null => null,
  onOpen(listener: (url: string) => void): () => void {
    const subscription = Linking.addEventListener('url', event => listener(event.url))
    return () => subscription.remove()
  },
  /** Rejects if the URL isn't that of a web page. */
  async open(url: string): Promise<void> {
    const webUrl = requireWebUrl(url)
    markExternalPageOpened()
    await Linking.openURL(webUrl)
  },
  async openMailOrPhone(url: string): Promise<void> {
    await Linking.openURL(requireMailOrPhoneUrl(url))
  },
  openPhoneSettings: (): Promise<void> => Linking.openSettings(),
}
