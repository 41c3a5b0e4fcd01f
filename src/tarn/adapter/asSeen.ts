// What acts on the computer carries what it was shown for, as `seen`. Few requests can tell the computer, so the phone
// looks just before: what is another one by then is shown first, and asked for again.
import { t } from '@/i18n'
import type { AskOptions } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { AT_ONCE_MS } from '../link/requestKinds'
import { structuralEqual } from '../structuralEqual'

/** For the look before it: as the act itself, it leaves at once or not at all. */
export const JUST_BEFORE: AskOptions = { leavesWithinMs: AT_ONCE_MS }

export class ChangedSince extends TarnRpcError {
  override name = 'ChangedSince'

  constructor() {
    super(t('This has changed on your computer since. You see it as it is now.'))
  }
}

/** Without `seen`, nothing was shown that could have changed. */
export function expectAsSeen<Seen>(seen: Seen | undefined, now: Seen | undefined): void {
  if (seen === undefined || structuralEqual(seen, now)) return
  throw new ChangedSince()
}
