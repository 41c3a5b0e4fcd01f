// The browser opens a tab of its own, and only while it answers a click: nothing may load before.
import { links } from './links'

export function openInAppBrowser(url: string): Promise<void> {
  return links.open(url)
}
