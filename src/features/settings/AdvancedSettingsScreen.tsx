// Advanced settings: defaults of new chats, what this phone shows of the computer, and the connection.
import { useConnection } from '@/features/connection/useConnection'
import { accessMode } from '@/features/sessions/choice/agentAccessModes'
import { useDefaultModel, useDefaultRuntimeMode } from '@/features/sessions/choice/defaultModels'
import { useLanguage, useT } from '@/i18n'
import { countHidden } from '@/tarn/pairing/hiddenWorkspaceItems'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { useSettingsPageOpener } from './useSettingsPageOpener'

/**
 * Lists settings as rows that show the current value and open the page where it is changed. Values
 * come from hooks on each render, so the screen keeps no state of its own. A default that isn't
 * set, for the model or the access mode, reads as "Computer default". The Reconnect row is the
 * exception: it opens no page but calls `refresh` of the connection, which is why it has no
 * chevron.
 */
export function AdvancedSettingsScreen() {
  const t = useT()
  const language = useLanguage()
  const openPage = useSettingsPageOpener()
  const { catalog, selection, refresh } = useConnection()
  const mode = useDefaultRuntimeMode()
  // Without a selection nothing is counted, and the row reads "Everything", just as it does when
  // the count is 0. A count of 3 reads "3 hidden".
  const hiddenCount = selection ? countHidden(catalog, selection) : 0
  return (
    <SettingsPage>
      <SettingsHeading first>{t('New chats start with')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="sparkle"
          label={t('Model')}
          value={useDefaultModel()?.name ?? t('Computer default')}
          onPress={() => openPage('/settings/providers')}
        />
        <SettingsRow
          icon="shield"
          label={t('Before Tarn acts')}
          value={mode ? accessMode(mode, language).label : t('Computer default')}
          onPress={() => openPage('/settings/permissions')}
        />
      </SettingsCard>
      <SettingsHeading>{t('This phone')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="folder"
          label={t('Shown on this phone')}
          value={hiddenCount > 0 ? t('{n} hidden', { n: hiddenCount }) : t('Everything')}
          onPress={() => openPage('/settings/workspace')}
        />
        <SettingsRow icon="file" label={t('Library')} onPress={() => openPage('/settings/library')} />
        <SettingsRow icon="folder" label={t('Projects')} onPress={() => openPage('/projects')} />
        <SettingsRow
          icon="info"
          label={t('About this connection')}
          onPress={() => openPage('/settings/connection')}
        />
        <SettingsRow
          icon="refresh"
          label={t('Reconnect')}
          showChevron={false}
          onPress={() => void refresh()}
        />
      </SettingsCard>
    </SettingsPage>
  )
}
