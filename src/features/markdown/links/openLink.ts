// Opens web pages over the app, and mail and phone addresses in theirs.
import { t } from '@/i18n'
import { hostOf, quotedName, readableUrl } from '@/i18n/names'
import { openInAppBrowser } from '@/platform/inAppBrowser'
import { linkingApi } from '@/platform/platformLinks'
import { ask } from '@/ui/dialogs/dialogQueue'
import { findMisleadingAddress, type LinkWithSurroundingText } from './findMisleadingAddress'

/** Never fails, and opens nothing but these four kinds of address. */
export async function openLink(address: string): Promise<void> {
  const url = address.trim()
  if (!/^http/i.test(url)) return linkingApi.openMailOrPhone(url).catch(() => {})
  try {
    await openInAppBrowser(url)
  } catch {
    // The phone's own browser is the next best place.
    await linkingApi.open(url).catch(() => {})
  }
}

/** Where the words of a link are another address, the user first sees where it leads. */
export async function openLinkAfterCheck(
  link: LinkWithSurroundingText,
  target: string,
  open: () => unknown,
): Promise<void> {
  const url = target.trim()
  const misleadingText = findMisleadingAddress(link, url)
  if (misleadingText !== null) {
    const host = hostOf(url) ?? url
    const address = readableUrl(url)
    const message = t('The link says {words}, but goes to {host}.', {
      words: quotedName(misleadingText),
      host,
    })
    const isConfirmed = await ask({
      title: t('This link goes somewhere else'),
      message: address === host ? message : `${message}\n\n${address}`,
      confirm: t('Open'),
    })
    if (!isConfirmed) return
  }
  open()
}
