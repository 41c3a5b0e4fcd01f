// What acts on the computer carries what it was shown for, as `seen`. Few requests can tell the computer, so the phone
// looks just before: what is another one by then is shown first, and asked for again.
import { t } from '@/i18n'
import { TarnRpcError } from '../link/failures'
import { structuralEqual } from '../structuralEqual'

/** Without `seen`, nothing was shown that could have changed. */
export function expectAsSeen<Seen>(seen: Seen | undefined, now: Seen | undefined): void {
  if (seen === undefined || structuralEqual(seen, now)) return
  throw new TarnRpcError(t('This has changed on your computer since. You see it as it is now.'))
}
