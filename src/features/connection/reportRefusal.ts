// Handles changes that the computer has refused, often because the item has changed there. Loads the item again,
// because every retry would otherwise be refused, too.
import { t } from '@/i18n'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'

interface DisplayedValue {
  /** The value when the user started. The phone may have loaded a newer one while a prompt was open. */
  before: unknown
  /** Returns the current value. Identical to `before` unless the item has changed. */
  current: () => unknown
  refresh: () => Promise<unknown>
}

/**
 * Refreshes if the computer has refused the change, then rethrows the failure. Without a connection, a refresh would
 * only delay the error message.
 */
export async function refreshIfRefusedAndRethrow(
  failure: unknown,
  refresh: () => Promise<unknown>,
): Promise<never> {
  if (deliveryStatus(failure) === 'refused') await refresh()
  throw failure
}

/**
 * Shows why a change failed. If the computer has refused it and the value has changed since the user started, the dialog
 * says so instead.
 */
export async function reportRefusal(
  title: string,
  failure: unknown,
  { before, current, refresh }: DisplayedValue,
): Promise<void> {
  const isRefused = deliveryStatus(failure) === 'refused'
  if (isRefused) await refresh()
  if (!isRefused || current() === before) reportFailure(title, failure)
  else
    tell(
      title,
      t('This has changed on your computer in the meantime. Check the latest version, then try again.'),
    )
}
