// What failed, as the computer said it, where that helps more than one plain sentence. A browser's own words never do.
import { isKnownText, tMaybe } from '../translate'
import { plainFailure, rawFailure } from './plainFailure'
import { COMPUTER_UNREACHABLE, isNetworkFailure, mentions } from './signs'

export function saidFailure(failure: unknown, otherwise?: string): string {
  const raw = rawFailure(failure)
  if (isNetworkFailure(raw) || mentions(raw, COMPUTER_UNREACHABLE)) return plainFailure(raw)
  if (raw === '') return otherwise ?? plainFailure(raw)
  return isKnownText(raw) ? tMaybe(raw) : raw
}
