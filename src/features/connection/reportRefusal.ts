// What the computer refuses to change has often become another one there: it is read again, or every next try would be
// refused as well.
import { t } from '@/i18n'
import { deliveryStatus } from '@/tarn/link/failures'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'

interface DisplayedValue {
  /** As it was when the user began. While a prompt was open, the phone may have read what has changed. */
  before: unknown
  /** The same as `before` as long as it says the same. */
  current: () => unknown
  refresh: () => Promise<unknown>
}

/** Fails as before. With the link lost, reading would only keep the failure from the user. */
export async function refreshIfRefusedAndRethrow(
  failure: unknown,
  refresh: () => Promise<unknown>,
): Promise<never> {
  if (deliveryStatus(failure) === 'refused') await refresh()
  throw failure
}

export async function reportRefusal(
  title: string,
  failure: unknown,
  { before, current, refresh }: DisplayedValue,
): Promise<void> {
  if (deliveryStatus(failure) === 'refused') await refresh()
  if (current() === before) reportFailure(title, failure)
  else
    tell(title, t('This has changed on your computer in the meantime. You’re now seeing the latest version.'))
}
