// Shows a web page over the app, without leaving it.
import { webAddress } from './outsideAddress'

export async function openInAppBrowser(url: string): Promise<void> {
  const { openBrowserAsync } = await import('expo-web-browser')
  await openBrowserAsync(webAddress(url))
}
