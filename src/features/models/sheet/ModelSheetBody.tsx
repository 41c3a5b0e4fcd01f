// What the model sheet shows: at once from what this phone remembers of the computer, then from the computer itself.
import type { ReactNode } from 'react'
import { ActivityIndicator, Pressable, StyleSheet, useWindowDimensions, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { useReading } from '@/features/connection/useReading'
import { useDefaultModel } from '@/features/sessions/choice/defaultModels'
import { useLanguage, useT } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import { serviceRows } from '@/tarn/usage/services'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { SearchField } from '@/ui/search/SearchField'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { usePickerUsage } from '../accounts/useAccountUsage'
import { type AgentRow, agentRows } from '../agentRows'
import { lastCatalogOf } from '../catalog/useModelCatalog'
import { MainPanel } from '../panels/MainPanel'
import { PANEL_TITLES, type Panel, panelToShow } from '../panels/panels'
import { SubPanelContent } from '../panels/SubPanelContent'
import { matches } from '../picker/ModelPickerView'
import { modelsForActiveAccount, splitPrimaryModels } from '../picker/modelRows'
import { type ModelPickerState, useModelPicker } from '../picker/useModelPicker'
import { useModelDiscovery, usePickerActions } from '../picker/usePickerActions'

interface ModelSheetBodyProps {
  active: boolean
  projectId: string
  sessionId?: string
  panel: Panel
  setPanel: (panel: Panel) => void
  query: string
  setQuery: (query: string) => void
  /** It fills a page, and brings its own way back. */
  embedded?: boolean
  onChosen: () => void
}

const NAME = 'model-sheet'
/** Fewer models than this are found faster by eye. */
const SEARCH_ABOVE = 15

export function ModelSheetBody(props: ModelSheetBodyProps) {
  const { active, projectId, sessionId, setPanel, query, setQuery, embedded = false, onChosen } = props
  const language = useLanguage()
  const picker = useModelPicker(projectId, sessionId)
  const actions = usePickerActions(picker)
  useModelDiscovery({ ...picker, harness: picker.choice?.harness }, active)
  const { catalog, choice } = useShown(picker)
  const usage = usePickerUsage(picker)
  const agents = useAgents(catalog)
  const offline = useOffline()

  if (!catalog || !choice) {
    if (picker.error === null || offline) return <Waiting unreachable={offline} />
    return <Missing reason={picker.error} onRetry={picker.refresh} />
  }
  const shared = { name: NAME, picker, choice, agents }
  const back = () => {
    setQuery('')
    setPanel('main')
  }
  const panel = panelToShow(props.panel, picker)
  if (panel !== 'main') {
    return (
      <Page key={panel} embedded={embedded}>
        {embedded && <BackRow panel={panel} onBack={back} />}
        <SubPanelContent {...shared} panel={panel} actions={actions} usage={usage} onDone={back} />
      </Page>
    )
  }

  const searched = query.trim().toLowerCase()
  const { accountId } = picker
  const models = modelsForActiveAccount({ catalog, harness: choice.harness, accountId, language })
  const ownModels = models.filter(row => !row.isDefaultRow)
  const { primary, other } = searched
    ? { primary: ownModels.filter(row => matches(row, searched)), other: [] }
    : splitPrimaryModels(models)
  const searchable = ownModels.length > SEARCH_ABOVE || query !== ''
  return (
    <Page embedded={embedded} tall={searchable} testID={`${NAME}-main-scroll`}>
      {!picker.catalog && !offline && picker.error === null && <Syncing />}
      {searchable && <ModelSearch {...props} />}
      <MainPanel
        {...shared}
        searching={searched !== ''}
        primary={primary}
        other={other}
        // What is shown is only remembered; a tap could not change anything yet.
        disabled={!picker.choice}
        onChoose={row => {
          actions.chooseModel(row)
          onChosen()
        }}
        onOpen={setPanel}
      />
    </Page>
  )
}

/** Until the computer has answered for this chat, what it said last, whatever it was asked for. */
function useShown(picker: ModelPickerState) {
  const fingerprint = useConnection().computer?.id
  const startsWith = useDefaultModel()
  const catalog = picker.catalog ?? lastCatalogOf(fingerprint)
  return { catalog, choice: picker.choice ?? catalog?.current ?? startsWith?.pick }
}

/** The agents of the catalog, then those that can't be used right now, each with the reason. */
function useAgents(catalog: ModelPickerState['catalog']): AgentRow[] {
  const { data } = useReading('account.providers', {})
  if (!catalog) return []
  const missing = serviceRows(data?.providers ?? [])
    .filter(({ state }) => state !== 'ready')
    .map(({ provider, name, detail }) => ({ harness: harnessOf(provider), name, reason: detail }))
  return agentRows(catalog, missing)
}

interface PageProps {
  embedded: boolean
  /** Keeps the sheet as high as it gets: a search field must not run away from the thumb that types. */
  tall?: boolean
  children: ReactNode
  testID?: string
}

function Page({ embedded, tall = false, children, testID }: PageProps) {
  const { height } = useWindowDimensions()
  return (
    <KeyboardAvoidScroll
      testID={testID}
      style={embedded ? { flex: 1 } : [sheetContent.scroll, tall && { flexBasis: height }]}
      contentContainerStyle={sheetContent.page}
      showsVerticalScrollIndicator={false}
    >
      {children}
    </KeyboardAvoidScroll>
  )
}

function ModelSearch({ query, setQuery }: ModelSheetBodyProps) {
  const t = useT()
  return (
    <SearchField
      value={query}
      onChangeText={setQuery}
      placeholder={t('Search models')}
      clearLabel={t('Clear')}
    />
  )
}

function BackRow({ panel, onBack }: { panel: Panel; onBack: () => void }) {
  const t = useT()
  const { ink } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={t('Back')}
      onPress={() => {
        haptics.selection()
        onBack()
      }}
      style={styles.back}
    >
      <Icon name="back" size={sizes.icon} color={ink} />
      <AppText variant="heading" tone="ink" numberOfLines={1}>
        {t(PANEL_TITLES[panel])}
      </AppText>
    </Pressable>
  )
}

function Waiting({ unreachable }: { unreachable: boolean }) {
  const t = useT()
  if (!unreachable) return <Spinner words={t('Loading models…')} style={styles.waiting} />
  return (
    <AppText tone="inkSecondary" style={[styles.waiting, { textAlign: 'center' }]}>
      {t("Your computer can't be reached right now. Tarn keeps the agent and model you used last.")}
    </AppText>
  )
}

function Syncing() {
  const t = useT()
  return <Spinner words={t('Syncing models…')} testID={`${NAME}-background-refresh`} />
}

function Spinner({ words, style, testID }: { words: string; style?: object; testID?: string }) {
  const { inkSecondary } = useColors()
  return (
    <View style={[styles.spinner, style]} testID={testID} aria-live="polite">
      <ActivityIndicator size="small" color={inkSecondary} />
      <AppText variant="secondary" tone="inkSecondary">
        {words}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  back: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: sizes.touch },
  waiting: { paddingHorizontal: space.xxl, paddingTop: space.xl, paddingBottom: space.xxxl },
  spinner: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.md },
})
