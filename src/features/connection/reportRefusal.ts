// What the computer refuses to change has often become another one there: it is read again, or every next try would be
// refused as well.
import { t } from '@/i18n'
import { deliveryAfter } from '@/tarn/link/failures'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'

interface Shown {
  /** As it was when the user began. While a prompt was open, the phone may have read what has changed. */
  seen: unknown
  /** The same as `seen` as long as it says the same. */
  read: () => unknown
  refresh: () => Promise<unknown>
}

/** Fails as before. With the link lost, reading would only keep the failure from the user. */
export async function failAfterReading(failure: unknown, refresh: () => Promise<unknown>): Promise<never> {
  if (deliveryAfter(failure) === 'refused') await refresh()
  throw failure
}

export async function reportRefusal(
  title: string,
  failure: unknown,
  { seen, read, refresh }: Shown,
): Promise<void> {
  if (deliveryAfter(failure) === 'refused') await refresh()
  if (read() === seen) reportFailure(title, failure)
  else
    tell(title, t('This has changed on your computer in the meantime. You’re now seeing the latest version.'))
}
