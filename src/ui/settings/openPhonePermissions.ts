// Opens the phone's own page of this app's permissions.
import { t } from '@/i18n'
import { linkingApi } from '@/platform/platformLinks'
import { tell } from '@/ui/dialogs/dialogQueue'

export function openPhonePermissions(): void {
  // Platforms without such a page throw at once instead of rejecting.
  Promise.resolve()
    .then(linkingApi.openPhoneSettings)
    .catch(() => tell(t('Phone permissions'), t("Open your phone's settings to change Tarn permissions.")))
}
