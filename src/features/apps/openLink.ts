// Opens a web page outside of the app, and tells when that fails.
import { t } from '@/i18n'
import { links } from '@/platform/links'
import { tell } from '@/ui/dialogs/dialogQueue'
import { openWebPage } from './appsStore'
import { failureText } from './appWording'

export async function openLink(url: string): Promise<void> {
  try {
    await openWebPage(url, links.open)
  } catch (failure) {
    tell(t('Could not open link'), failureText(failure))
  }
}
