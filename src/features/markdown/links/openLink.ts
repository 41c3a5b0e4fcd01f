// Opens web pages over the app, and mail and phone addresses in theirs.
import { openInAppBrowser } from '@/platform/inAppBrowser'
import { links } from '@/platform/links'

/** Never fails, and opens nothing but these four kinds of address. */
export async function openLink(address: string): Promise<void> {
  const url = address.trim()
  if (!/^(?:https?|mailto|tel):/i.test(url)) return
  try {
    if (/^http/i.test(url)) return await openInAppBrowser(url)
  } catch {
    // The phone's own browser is the next best place.
  }
  await links.open(url).catch(() => {})
}
