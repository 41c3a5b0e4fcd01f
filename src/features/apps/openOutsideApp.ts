// Opens a web page outside the app. Shows a dialog if that fails.
import { isWebLink } from '@/features/markdown/links/markdownLinkTarget'
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { linkingApi } from '@/platform/linkingApi'
import { tell } from '@/ui/dialogs/dialogQueue'
import { failureText } from './appWording'

export async function openOutsideApp(url: string): Promise<void> {
  try {
    await openValidWebUrl(url, linkingApi.open)
  } catch (failure) {
    tell(t('Could not open link'), failureText(failure))
  }
}

/**
 * The URL comes from outside the app, so only http and https are allowed. Other URLs could open anything on the phone.
 */
export async function openValidWebUrl(url: string, openUrl: (url: string) => Promise<void>): Promise<void> {
  if (!isWebLink(url)) throw new UserFacingError(t("This isn't a valid web address."))
  await openUrl(url)
}
