// Asks the user before a link from outside the app pairs the phone with a computer, because everything that the user
// writes afterwards goes to that computer.
import { t } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import { computerTitle } from '@/tarn/pairing/connectionStatus'
import type { Desktop } from '@/tarn/pairing/pairedComputerRecords'
import { ask } from '@/ui/dialogs/dialogQueue'

export function confirmPairing(host: string, currentDesktop: Desktop | null): Promise<boolean> {
  if (!currentDesktop) {
    return ask({
      title: t('Pair this phone with {host}?', { host }),
      message: t(
        'This pairing request came from a link. Once paired, everything you write here is sent to that computer. Continue only if you got the link from your own computer.',
      ),
      confirm: t('Pair'),
      isUnsolicited: true,
    })
  }
  return ask({
    title: t('Switch this phone to {host}?', { host }),
    message: t(
      'This pairing request came from a link. This phone will disconnect from {name} and pair with the new computer. Continue only if you got the link from your own computer.',
      { name: computerTitle(null, currentDesktop.name) ?? siteNameOfUrl(currentDesktop.fingerprint) ?? '' },
    ),
    confirm: t('Switch'),
    isUnsolicited: true,
  })
}
