// Shows a web page over the app, without leaving it.
import { markExternalPageClosed, markExternalPageOpen } from './externalPage'
import { requireWebUrl } from './externalUrl'

export async function openInAppBrowser(url: string): Promise<void> {
  const { openBrowserAsync } = await import('expo-web-browser')
  markExternalPageOpen()
  const { type } = await openBrowserAsync(requireWebUrl(url))
  if (type !== 'opened') markExternalPageClosed()
}
