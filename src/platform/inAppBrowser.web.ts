// The browser opens a tab of its own, and only while it answers a click: nothing may load before.
import { linkingApi } from './platformLinks'

export function openInAppBrowser(url: string): Promise<void> {
  return linkingApi.open(url)
}
