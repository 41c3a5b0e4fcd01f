// Opens a new tab. Browsers allow this only while they handle a click, so nothing may be loaded first.
import { linkingApi } from './linkingApi'

export function openInAppBrowser(url: string): Promise<void> {
  return linkingApi.open(url)
}
