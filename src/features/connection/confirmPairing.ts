// Asks before a link from outside takes the phone, and what is typed next, to a computer.
import { t } from '@/i18n'
import { siteName } from '@/i18n/names'
import { computerTitle } from '@/tarn/pairing/connectionLine'
import type { Desktop } from '@/tarn/pairing/records'
import { ask } from '@/ui/dialogs/dialogQueue'

/** `from` is the computer that the phone would leave. */
export function confirmPairing(host: string, from: Desktop | null): Promise<boolean> {
  if (!from) {
    return ask({
      title: t('Pair this phone with {host}?', { host }),
      message: t(
        'This pairing request came from a link. Once paired, everything you write here is sent to that computer. Continue only if you got the link from your own computer.',
      ),
      confirm: t('Pair'),
      unasked: true,
    })
  }
  return ask({
    title: t('Switch this phone to {host}?', { host }),
    message: t(
      'This pairing request came from a link. This phone will disconnect from {name} and pair with the new computer. Continue only if you got the link from your own computer.',
      { name: computerTitle(null, from.name) ?? siteName(from.fingerprint) ?? '' },
    ),
    confirm: t('Switch'),
    unasked: true,
  })
}
