// Lists the models of one agent. The user chooses the default model for new chats, and its options.

import { Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { withModel } from '@/features/models/modelSettings'
import { ModelChoiceCard } from '@/features/models/panels/ModelChoiceCard'
import { modelMatchesQuery } from '@/features/models/picker/ModelPickerView'
import { modelsForAccount, selectedAccountId, splitPrimaryModels } from '@/features/models/picker/modelRows'
import { useModelDiscovery } from '@/features/models/picker/useModelPickerActions'
import { type ModelPick, useDefaultModels } from '@/features/sessions/choice/defaultModels'
import { useT } from '@/i18n'
import type { ModelEntry } from '@/tarn/models/modelCatalog'
import { Section } from '@/ui/choices/Section'
import { haptics } from '@/ui/haptics'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SearchField } from '@/ui/search/SearchField'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SETTINGS_PAGE_COLUMN_STYLE, SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { ModelOptionsCard } from './ModelOptionsCard'
import { useSettingsScreenModelCatalog } from './useSettingsScreenModelCatalog'

/**
 * Works out which agent the page is about, lists that agent's models, and saves a choice through
 * setModel. Two views of the saved pick run through the screen: one decides which row is checked,
 * the other which options can be edited. They differ when the page shows an agent that is not the
 * current default. A search narrows the list and hides the options card. This empty array is
 * shared so that renders without a catalog reuse the same reference.
 */
const NO_MODELS: ModelEntry[] = []

export function ModelsScreen() {
  const t = useT()
  const params = useRouteParams<{ harness?: string }>()
  const { catalog, error, refresh } = useSettingsScreenModelCatalog()
  const { defaults, setModel } = useDefaultModels()
  const [search, setSearch] = useState('')
  // Text of only spaces counts as no search: '  ' becomes '', and ' Abc ' becomes 'abc'.
  const query = search.trim().toLowerCase()

  // The route decides first, then the saved default, then the first agent in the catalog. Without
  // the first two, this is 'codex' until the catalog has loaded and may then change to the
  // catalog's first agent.
  const harness = params.harness ?? defaults.harness ?? catalog?.harnesses[0]?.id ?? 'codex'
  const accountId = selectedAccountId(catalog, harness)
  useModelDiscovery({ catalog, harness, accountId })
  const models = catalog ? modelsForAccount(catalog, harness, accountId) : NO_MODELS
  // While searching, all matches go into one list and the section of other models disappears, so
  // no match is hidden further down.
  const { primary, other } = query
    ? { primary: models.filter(model => modelMatchesQuery(model, query)), other: NO_MODELS }
    : splitPrimaryModels(models)

  // The agent can come from the route, so only own keys count. A name such as 'constructor' would
  // otherwise find an inherited member.
  const storedPick = Object.hasOwn(defaults.models, harness) ? defaults.models[harness]?.pick : undefined
  // A pick is kept for each agent, but only the default agent's pick is in effect. For another
  // agent no row is checked, even if it has a saved pick.
  const checkedPick = harness === defaults.harness ? storedPick : undefined
  const emptyPick = { harness, model: '', modelSettings: {} }
  // Without a saved pick, the options card works on the first model. Changing an option there
  // saves that model as the default as well.
  const editedPick = storedPick ?? (models[0] && withModel(emptyPick, models[0]))
  // Undefined if the saved model is no longer in the list; the options card is then left out.
  const editedModel = models.find(({ id }) => id === editedPick?.model)

  const choose = (entry: ModelEntry) => {
    // Compares with the checked pick, not the stored one, so tapping the saved model of an agent
    // that isn't the default still saves it and makes that agent the default.
    if (entry.id === checkedPick?.model) return
    haptics.selection()
    save(withModel(storedPick ?? emptyPick, entry))
  }
  /** Saves the default model. This also makes its agent the default for new chats. */
  const save = (pick: ModelPick) =>
    setModel({ pick, name: models.find(({ id }) => id === pick.model)?.name ?? pick.model })

  const title = catalog?.harnesses.find(({ id }) => id === harness)?.label ?? t('Models')
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      <View style={[SETTINGS_PAGE_COLUMN_STYLE, { paddingTop: space.xs }]}>
        <SearchField value={search} onChangeText={setSearch} placeholder={t('Search models')} />
      </View>
      <SettingsPage searchText={search}>
        <View style={{ gap: space.xl }}>
          {primary.length > 0 ? (
            <ModelChoiceCard
              showsDescriptions
              label={title}
              rows={primary}
              choice={checkedPick}
              onChoose={choose}
            />
          ) : (
            <NoModels isLoaded={catalog !== null} searching={query !== ''} error={error} onRetry={refresh} />
          )}
          {!query && editedPick && editedModel && (
            <ModelOptionsCard model={editedModel} pick={editedPick} onChange={save} />
          )}
          {other.length > 0 && (
            <Section title={t('Other models')}>
              <ModelChoiceCard
                label={t('Other models')}
                rows={other}
                choice={checkedPick}
                onChoose={choose}
              />
            </Section>
          )}
        </View>
      </SettingsPage>
    </View>
  )
}

interface NoModelsProps {
  isLoaded: boolean
  searching: boolean
  error: string | null
  onRetry: () => void
}

/**
 * Picks one of three states. Before the catalog has loaded, it shows the reason with a retry if
 * there is one, or else a spinner. Once loaded, it shows a text that depends on whether a search
 * is active, and a reason no longer matters here.
 */
function NoModels({ isLoaded, searching, error, onRetry }: NoModelsProps) {
  const t = useT()
  const { muted } = useColors()
  const whyMissing = useMissingContentReason(isLoaded, error)
  if (!isLoaded && whyMissing) return <MissingContentNotice reason={whyMissing} onRetry={onRetry} />
  if (!isLoaded) return <ActivityIndicator color={muted} style={{ paddingVertical: space.xxl }} />
  return (
    <AppText tone="inkSecondary" style={{ textAlign: 'center', paddingVertical: space.xl }}>
      {searching ? t('No models match.') : t('No models from this provider yet.')}
    </AppText>
  )
}
