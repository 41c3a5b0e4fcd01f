// Opens this app's permissions in the settings of the phone.
import { t } from '@/i18n'
import { linkingApi } from '@/platform/linkingApi'
import { tell } from '@/ui/dialogs/dialogQueue'

export function openPhonePermissions(): void {
  // Call this inside `then`, so that `catch` handles all errors. On some platforms, the function throws instead of
  // returning a rejected promise.
  Promise.resolve()
    .then(linkingApi.openPhoneSettings)
    .catch(() => tell(t('Phone permissions'), t("Open your phone's settings to change Tarn permissions.")))
}
