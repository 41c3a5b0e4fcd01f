// Details about the paired computer that a support person may ask for.
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import { addressOf } from '@/tarn/usage/authorizedDevices'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'

/**
 * Combines three sources into read-only rows: the connection for status and address, the remote
 * account overview for system and version, and a hook for the name. Values that are missing or
 * empty appear as “Unknown”, so the page can be shown in full while offline or before the overview
 * has loaded.
 */
export function AboutConnectionScreen() {
  const t = useT()
  const { connected, pairing } = useConnection()
  // The empty object lets the destructuring work without data; `os` and `version` are then
  // undefined and their rows fall back.
  const { os, version } = useRemote('account.overview').data?.computer ?? {}
  const name = useComputerName()
  return (
    <SettingsPage>
      <ChoiceCard>
        <SettingsRow label={t('Computer')} value={name || t('Unknown')} />
        <SettingsRow label={t('Status')} value={connected ? t('Online') : t('Offline')} />
        <SettingsRow
          showFullValue
          label={t('Address')}
          value={pairing ? addressOf(pairing.identity.origin) : t('Unknown')}
        />
        <SettingsRow label={t('Operating system')} value={os || t('Unknown')} />
        <SettingsRow label={t('Tarn version')} value={version || t('Unknown')} />
      </ChoiceCard>
      <SettingsNote>
        {t('Someone helping you set up Tarn may ask for these. They are not needed day to day.')}
      </SettingsNote>
    </SettingsPage>
  )
}
