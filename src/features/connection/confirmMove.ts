// Asks before a link from outside takes the phone, and what is typed next, to another computer.
import { t } from '@/i18n'
import { computerTitle } from '@/tarn/pairing/connectionLine'
import type { Desktop } from '@/tarn/pairing/records'
import { ask } from '@/ui/dialogs/dialogQueue'

export function confirmMove(toHost: string, from: Desktop): Promise<boolean> {
  return ask({
    title: t('Move this phone to {host}?', { host: toHost }),
    message: t(
      'A link asks this phone to leave {name} and work with another computer. Go on only if the link is yours.',
      { name: computerTitle(null, from.name) ?? new URL(from.fingerprint).host },
    ),
    confirm: t('Move phone'),
  })
}
