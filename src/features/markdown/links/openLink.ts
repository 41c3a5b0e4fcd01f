// Opens web pages over the app, and mail and phone addresses in theirs.
import { t } from '@/i18n'
import { quotedName } from '@/i18n/names'
import { openInAppBrowser } from '@/platform/inAppBrowser'
import { links } from '@/platform/links'
import { ask } from '@/ui/dialogs/dialogQueue'
import { readsAsAnother } from './readsAsAnother'

/**
 * Never fails, and opens nothing but these four kinds of address. Where the `words` of the link are another one, the
 * user first sees where it leads.
 */
export async function openLink(address: string, words = ''): Promise<void> {
  const url = address.trim()
  if (readsAsAnother(words, url)) {
    const message = t('The link reads {words}, but leads to:', { words: quotedName(words) })
    const agreed = await ask({
      title: t('Open another address?'),
      message: `${message}\n\n${url.slice(0, LONGEST_SHOWN)}`,
      confirm: t('Open'),
    })
    if (!agreed) return
  }
  if (!/^http/i.test(url)) return links.openMailOrPhone(url).catch(() => {})
  try {
    await openInAppBrowser(url)
  } catch {
    // The phone's own browser is the next best place.
    await links.open(url).catch(() => {})
  }
}

const LONGEST_SHOWN = 300
