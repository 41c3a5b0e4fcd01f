// Shows a web page over the app, without leaving it.
import { cover, uncover } from './cover'
import { webAddress } from './outsideAddress'

export async function openInAppBrowser(url: string): Promise<void> {
  const { openBrowserAsync } = await import('expo-web-browser')
  cover()
  const { type } = await openBrowserAsync(webAddress(url))
  if (type !== 'opened') uncover()
}
