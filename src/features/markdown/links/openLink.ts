// Opens web pages inside the app, and email addresses and phone numbers in their own apps.
import { t } from '@/i18n'
import { formatUrlForDisplay, quotedName, siteNameOfUrl } from '@/i18n/names'
import { openInAppBrowser } from '@/platform/inAppBrowser'
import { linkingApi } from '@/platform/linkingApi'
import { ask } from '@/ui/dialogs/dialogQueue'
import { findMisleadingAddress, type LinkWithSurroundingText } from './findMisleadingAddress'

/** Never throws an error. Opens only http, https, mailto and tel addresses. */
export async function openLink(address: string): Promise<void> {
  const url = address.trim()
  if (!/^http/i.test(url)) return linkingApi.openMailOrPhone(url).catch(() => {})
  try {
    await openInAppBrowser(url)
  } catch {
    // Try the phone's default browser instead.
    await linkingApi.open(url).catch(() => {})
  }
}

/** Opens a link. If its text looks like a different address, the user sees the real target and has to confirm first. */
export async function openLinkAfterCheck(
  link: LinkWithSurroundingText,
  target: string,
  open: () => unknown,
): Promise<void> {
  const url = target.trim()
  const misleadingText = findMisleadingAddress(link, url)
  if (misleadingText !== null) {
    const host = siteNameOfUrl(url) ?? url
    const address = formatUrlForDisplay(url)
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
