// Shows a web page over the app, without leaving it.
import { markExternalPageClosed, markExternalPageOpened } from './externalPage'
import { requireWebUrl } from './externalUrl'

export async function openInAppBrowser(url: string): Promise<void> {
  const { openBrowserAsync } = await import('expo-web-browser')
  markExternalPageOpened()
  const { type } = await openBrowserAsync(requireWebUrl(url))
  if (type !== 'opened') markExternalPageClosed()
}
