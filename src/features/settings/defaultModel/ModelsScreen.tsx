// The models of one agent: which of them new chats start with, and how.

import { Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { withModel } from '@/features/models/modelSettings'
import { ModelCard } from '@/features/models/panels/ModelCard'
import { matches } from '@/features/models/picker/ModelPickerView'
import { modelsOfAccount, selectedAccount, splitPrimaryModels } from '@/features/models/picker/modelRows'
import { useModelDiscovery } from '@/features/models/picker/usePickerActions'
import { type ModelPick, useDefaultModels } from '@/features/sessions/choice/defaultModels'
import { useT } from '@/i18n'
import type { ModelEntry } from '@/tarn/models/modelCatalog'
import { Section } from '@/ui/choices/Section'
import { haptics } from '@/ui/haptics'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SearchField } from '@/ui/search/SearchField'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { PAGE_COLUMN, SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { ModelOptionsCard } from './ModelOptionsCard'
import { useProjectCatalog } from './useProjectCatalog'

const NO_MODELS: ModelEntry[] = []

export function ModelsScreen() {
  const t = useT()
  const params = useAddressParams<{ harness?: string }>()
  const { catalog, error, refresh } = useProjectCatalog()
  const { defaults, setModel } = useDefaultModels()
  const [search, setSearch] = useState('')
  const query = search.trim().toLowerCase()

  const harness = params.harness ?? defaults.harness ?? catalog?.harnesses[0]?.id ?? 'codex'
  const accountId = selectedAccount(catalog, harness)
  useModelDiscovery({ catalog, harness, accountId })
  const models = catalog ? modelsOfAccount(catalog, harness, accountId) : NO_MODELS
  const { primary, other } = query
    ? { primary: models.filter(model => matches(model, query)), other: NO_MODELS }
    : splitPrimaryModels(models)

  const stored = Object.hasOwn(defaults.models, harness) ? defaults.models[harness]?.pick : undefined
  const checked = harness === defaults.harness ? stored : undefined
  const none = { harness, model: '', modelSettings: {} }
  const edited = stored ?? (models[0] && withModel(none, models[0]))
  const editedModel = models.find(({ id }) => id === edited?.model)

  const choose = (entry: ModelEntry) => {
    if (entry.id === checked?.model) return
    haptics.selection()
    save(withModel(stored ?? none, entry))
  }
  /** New chats then start with this agent. */
  const save = (pick: ModelPick) =>
    setModel({ pick, name: models.find(({ id }) => id === pick.model)?.name ?? pick.model })

  const title = catalog?.harnesses.find(({ id }) => id === harness)?.label ?? t('Models')
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen options={{ title, ...androidBackHeader(title) }} />
      <View style={[PAGE_COLUMN, { paddingTop: space.xs }]}>
        <SearchField value={search} onChangeText={setSearch} placeholder={t('Search models')} />
      </View>
      <SettingsPage>
        <View style={{ gap: space.xl }}>
          {primary.length > 0 ? (
            <ModelCard described label={title} rows={primary} choice={checked} onChoose={choose} />
          ) : (
            <NoModels isKnown={catalog !== null} searching={query !== ''} error={error} onRetry={refresh} />
          )}
          {!query && edited && editedModel && (
            <ModelOptionsCard model={editedModel} pick={edited} onChange={save} />
          )}
          {other.length > 0 && (
            <Section title={t('Other models')}>
              <ModelCard label={t('Other models')} rows={other} choice={checked} onChoose={choose} />
            </Section>
          )}
        </View>
      </SettingsPage>
    </View>
  )
}

interface NoModelsProps {
  isKnown: boolean
  searching: boolean
  error: string | null
  onRetry: () => void
}

function NoModels({ isKnown, searching, error, onRetry }: NoModelsProps) {
  const t = useT()
  const { muted } = useColors()
  const whyMissing = useWhyMissing(isKnown, error)
  if (!isKnown && whyMissing) return <Missing reason={whyMissing} onRetry={onRetry} />
  if (!isKnown) return <ActivityIndicator color={muted} style={{ paddingVertical: space.xxl }} />
  return (
    <AppText tone="inkSecondary" style={{ textAlign: 'center', paddingVertical: space.xl }}>
      {searching ? t('No models match.') : t('No models from this provider yet.')}
    </AppText>
  )
}
