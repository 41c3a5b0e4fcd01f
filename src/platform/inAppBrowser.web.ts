// Opens a new tab. Browsers allow this only while they handle a click, so nothing may be loaded first.
import { externalLinkApi } from './externalLinkApi'

export function openInAppBrowser(url: string): Promise<void> {
  return externalLinkApi.open(url)
}
