// Lets the user choose the default for new chats: the computer's own default, or a model of one agent.

import { ActivityIndicator } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { agentRows } from '@/features/models/agentRows'
import { useDefaultModel, useDefaultModels } from '@/features/sessions/choice/defaultModels'
import { useT } from '@/i18n'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { space, useColors } from '@/ui/theme/theme'
import { useSettingsPageOpener } from '../useSettingsPageOpener'
import { useSettingsScreenModelCatalog } from './useSettingsScreenModelCatalog'

/**
 * Shows the computer's default and one row per agent, and marks the one that defaults.harness
 * points to. Only the first row changes the setting here; an agent row just opens its models page,
 * where choosing a model makes that agent the default. The computer's row is available even before
 * the catalog has loaded.
 */
export function ProvidersScreen() {
  const t = useT()
  const openPage = useSettingsPageOpener()
  const { muted } = useColors()
  // The project can be undefined although a catalog is there. The computer's row then shows no
  // model name, and the models page is opened without a projectId.
  const { project, catalog, error, refresh } = useSettingsScreenModelCatalog()
  // Used in two ways: without a catalog, the reason replaces the spinner and offers a retry; with
  // one, the rows stay usable and the reason appears as a note below them.
  const whyMissing = useMissingContentReason(catalog !== null, error)
  const { defaults, setProvider } = useDefaultModels()
  const defaultModel = useDefaultModel()
  const selectComputerDefault = () => {
    // A null harness stands for the computer's default, so a tap on the selected row neither
    // vibrates nor saves again.
    if (defaults.harness === null) return
    haptics.selection()
    setProvider(null)
  }
  return (
    <SettingsPage>
      <SettingsHeading first>{t('New sessions start with')}</SettingsHeading>
      <SettingsCard>
        <SettingsRow
          icon="computer"
          label={t('Use computer default')}
          value={project?.defaultModelName ?? project?.defaultModel}
          showChevron={false}
          selected={defaults.harness === null}
          onPress={selectComputerDefault}
        />
        {catalog &&
          agentRows(catalog).map(({ harness, name, line }) => {
            // The default agent's row shows the name of the chosen model, if there is one. The
            // other rows show the line that agentRows supplies.
            const isDefault = harness === defaults.harness
            return (
              <SettingsRow
                key={harness}
                icon={<ProviderLogo harness={harness} size={20} />}
                label={name}
                value={isDefault && defaultModel ? defaultModel.name : line}
                selected={isDefault}
                onPress={() =>
                  openPage('/settings/models', { harness, ...(project && { projectId: project.id }) })
                }
              />
            )
          })}
      </SettingsCard>
      {!catalog && !whyMissing && <ActivityIndicator color={muted} style={{ paddingVertical: space.xxl }} />}
      {!catalog && whyMissing && <MissingContentNotice reason={whyMissing} onRetry={refresh} />}
      {catalog && whyMissing && <SettingsNote tone="error">{whyMissing}</SettingsNote>}
    </SettingsPage>
  )
}
