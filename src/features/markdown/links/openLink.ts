// Opens web pages over the app, and mail and phone addresses in theirs.
import { t } from '@/i18n'
import { addressName, hostOf, quotedName } from '@/i18n/names'
import { openInAppBrowser } from '@/platform/inAppBrowser'
import { links } from '@/platform/links'
import { ask } from '@/ui/dialogs/dialogQueue'
import { type LinkWords, readsAsAnother } from './readsAsAnother'

/** Never fails, and opens nothing but these four kinds of address. */
export async function openLink(address: string): Promise<void> {
  const url = address.trim()
  if (!/^http/i.test(url)) return links.openMailOrPhone(url).catch(() => {})
  try {
    await openInAppBrowser(url)
  } catch {
    // The phone's own browser is the next best place.
    await links.open(url).catch(() => {})
  }
}

/** Where the words of a link are another address, the user first sees where it leads. */
export async function followLink(link: LinkWords, target: string, open: () => unknown): Promise<void> {
  const url = target.trim()
  const words = readsAsAnother(link, url)
  if (words !== null) {
    const host = hostOf(url) ?? url
    const address = addressName(url)
    const message = t('The link says {words}, but goes to {host}.', { words: quotedName(words), host })
    const agreed = await ask({
      title: t('This link goes somewhere else'),
      message: address === host ? message : `${message}\n\n${address}`,
      confirm: t('Open'),
    })
    if (!agreed) return
  }
  open()
}
