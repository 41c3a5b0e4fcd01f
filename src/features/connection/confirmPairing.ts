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
        'A link asks this phone to work with this computer. All that you write then goes there. Go on only if the link is yours.',
      ),
      confirm: t('Pair'),
      unasked: true,
    })
  }
  return ask({
    title: t('Move this phone to {host}?', { host }),
    message: t(
      'A link asks this phone to leave {name} and work with another computer. Go on only if the link is yours.',
      { name: computerTitle(null, from.name) ?? siteName(from.fingerprint) ?? '' },
    ),
    confirm: t('Move phone'),
    unasked: true,
  })
}
