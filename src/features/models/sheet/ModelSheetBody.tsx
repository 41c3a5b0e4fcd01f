// The content of the model sheet. Shows cached data of the computer immediately, then the current data.
import { type ReactNode, useEffect } from 'react'
import { ActivityIndicator, Pressable, StyleSheet, useWindowDimensions, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useOffline } from '@/features/connection/useConnectionLine'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useDefaultModel } from '@/features/sessions/choice/defaultModels'
import { useLanguage, useT } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import { serviceRows } from '@/tarn/usage/providerServices'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { SearchField } from '@/ui/search/SearchField'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useModelPickerAccountUsage } from '../accounts/useAccountUsage'
import { type AgentRow, agentRows } from '../agentRows'
import { latestModelCatalogOf } from '../catalog/useModelCatalog'
import { ModelPickerMainPanel } from '../panels/ModelPickerMainPanel'
import { ModelPickerSubPanel } from '../panels/ModelPickerSubPanel'
import {
  availablePanelOrMain,
  type ModelPickerPanelId,
  PICKER_PANEL_TITLES,
} from '../panels/modelPickerPanels'
import { modelMatchesQuery } from '../picker/ModelPickerView'
import { modelsForActiveAccount, splitPrimaryModels } from '../picker/modelRows'
import { type ModelPickerState, useModelPicker } from '../picker/useModelPicker'
import { useModelDiscovery, useModelPickerActions } from '../picker/useModelPickerActions'

interface ModelSheetBodyProps {
  /**
   * Whether the content is on show. While false, no models are requested through
   * `useModelDiscovery`.
   */
  active: boolean
  projectId: string
  sessionId?: string
  panel: ModelPickerPanelId
  setPanel: (panel: ModelPickerPanelId) => void
  query: string
  setQuery: (query: string) => void
  /** The content fills a page and needs its own back button. */
  embedded?: boolean
  /**
   * Called directly after a model row is pressed, even if that model was already selected.
   */
  onChosen: () => void
}

const TEST_ID_PREFIX = 'model-sheet'
/** Up to this number of models, the list has no search field. */
const MAX_MODELS_WITHOUT_SEARCH = 15

/**
 * All hooks run before the first early return, since React needs the same hooks in each render.
 * After them comes one of three results: a waiting or error notice, a sub panel, or the main page
 * with the model list.
 */
export function ModelSheetBody(props: ModelSheetBodyProps) {
  const { active, projectId, sessionId, panel: openPanel, setPanel, embedded = false, onChosen } = props
  const { query, setQuery } = props
  const language = useLanguage()
  const picker = useModelPicker(projectId, sessionId)
  const actions = useModelPickerActions(picker)
  // Takes the catalog from the picker, not the cached one, so discovery starts once this chat's
  // own catalog has arrived.
  useModelDiscovery({ ...picker, harness: picker.choice?.harness }, active)
  const { catalog, choice } = useDisplayedCatalog(picker)
  const usage = useModelPickerAccountUsage(picker)
  const agents = useAgents(catalog)
  const offline = useOffline()
  // `openPanel` is what the parent stores, `panel` is what can be shown now. Rendering uses
  // `panel`, so a page that lost its content disappears at once, before the effect below has
  // updated the parent.
  const panel = availablePanelOrMain(openPanel, picker)
  // The sheet's title and back button depend on the open page.
  useEffect(() => {
    if (panel !== openPanel) setPanel(panel)
  }, [panel, openPanel, setPanel])

  if (!catalog || !choice) {
    // Being offline takes precedence over an error, so the user sees that the computer can't be
    // reached instead of a retry button. With a cached catalog and a choice, neither notice
    // appears, even after an error.
    if (picker.error === null || offline) return <Waiting unreachable={offline} />
    return <MissingContentNotice reason={picker.error} onRetry={picker.refresh} />
  }
  const panelProps = { testIdPrefix: TEST_ID_PREFIX, picker, choice, agents }
  const back = () => {
    setQuery('')
    setPanel('main')
  }
  if (panel !== 'main') {
    // The key makes React mount a new scroll view for each panel, so a page doesn't inherit the
    // scroll position of the one before.
    return (
      <Page key={panel} embedded={embedded}>
        {embedded && <BackRow panel={panel} onBack={back} />}
        <ModelPickerSubPanel {...panelProps} panel={panel} actions={actions} usage={usage} onDone={back} />
      </Page>
    )
  }

  // A query of only spaces counts as no search, so the list stays split into primary and other
  // models.
  const normalizedQuery = query.trim().toLowerCase()
  const { accountId } = picker
  const models = modelsForActiveAccount({ catalog, harness: choice.harness, accountId, language })
  // The default row stands for a model that it points to, so it's left out of search results and
  // of the count below.
  const modelsWithoutDefaultRow = models.filter(row => !row.isDefaultRow)
  // Search results form one flat list, so that a match isn't hidden among the other models.
  const { primary, other } = normalizedQuery
    ? { primary: modelsWithoutDefaultRow.filter(row => modelMatchesQuery(row, normalizedQuery)), other: [] }
    : splitPrimaryModels(models)
  // With 15 models and a default row there is no search field, with 16 models there is. Text
  // already typed keeps the field visible even if the list shrinks to 10, because the user could
  // not clear it otherwise.
  const searchable = modelsWithoutDefaultRow.length > MAX_MODELS_WITHOUT_SEARCH || query !== ''
  return (
    <Page embedded={embedded} fullHeight={searchable} testID={`${TEST_ID_PREFIX}-main-scroll`}>
      {!picker.catalog && !offline && picker.error === null && <Syncing />}
      {searchable && <ModelSearch {...props} />}
      <ModelPickerMainPanel
        {...panelProps}
        searching={normalizedQuery !== ''}
        primary={primary}
        other={other}
        // Without `picker.choice`, the catalog comes from the cache. The user can't change anything until the computer
        // has responded.
        disabled={!picker.choice}
        onChoose={row => {
          // Must come before `onChosen`, which may close the sheet or leave the page.
          actions.chooseModel(row)
          onChosen()
        }}
        onOpen={setPanel}
      />
    </Page>
  )
}

/** Returns the computer's latest catalog until the one for this chat has arrived. */
function useDisplayedCatalog(picker: ModelPickerState) {
  const fingerprint = useConnection().computer?.id
  const defaultModel = useDefaultModel()
  // The cache is looked up by the id of the connected computer, so a catalog of another computer
  // isn't shown.
  const catalog = picker.catalog ?? latestModelCatalogOf(fingerprint)
  // The chat's own choice wins, then the current model of the catalog, then the stored default.
  // The default alone isn't enough to show the list: without a catalog, the body keeps waiting.
  return { catalog, choice: picker.choice ?? catalog?.current ?? defaultModel?.pick }
}

/** The agents of the catalog, followed by those that can't be used right now, each with the reason. */
function useAgents(catalog: ModelPickerState['catalog']): AgentRow[] {
  // Stays above the null check because hooks can't be called conditionally.
  const { data } = usePolledQuery('account.providers', {})
  if (!catalog) return []
  // Until the first response there is no data, so no agent is listed as missing. Services report a
  // provider, while agent rows are keyed by harness, hence the conversion.
  const missing = serviceRows(data?.providers ?? [])
    .filter(({ state }) => state !== 'ready')
    .map(({ provider, name, detail }) => ({ harness: harnessOf(provider), name, reason: detail }))
  return agentRows(catalog, missing)
}

interface PageProps {
  embedded: boolean
  /** Keeps the sheet at its full height, so that the search field doesn't move while the user types. */
  fullHeight?: boolean
  children: ReactNode
  testID?: string
}

function Page({ embedded, fullHeight = false, children, testID }: PageProps) {
  // As flex basis, the window height asks for more than the sheet's limit of 84%. In a window of
  // 1000, that is 1000 against 840, so the sheet stays at its limit however few rows match.
  const { height } = useWindowDimensions()
  return (
    <KeyboardAvoidScroll
      testID={testID}
      style={embedded ? { flex: 1 } : [sheetContentStyles.scroll, fullHeight && { flexBasis: height }]}
      contentContainerStyle={sheetContentStyles.page}
      showsVerticalScrollIndicator={false}
    >
      {children}
    </KeyboardAvoidScroll>
  )
}

/**
 * Shows the query as typed. Trimming and lowercasing happen only for matching, so spaces and
 * capitals don't vanish from the field.
 */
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

/**
 * Used when embedded, because then no sheet header provides a title and back button.
 */
function BackRow({ panel, onBack }: { panel: ModelPickerPanelId; onBack: () => void }) {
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
        {t(PICKER_PANEL_TITLES[panel])}
      </AppText>
    </Pressable>
  )
}

function Waiting({ unreachable }: { unreachable: boolean }) {
  const t = useT()
  if (!unreachable) return <Spinner label={t('Loading models…')} style={styles.waiting} />
  return (
    <AppText tone="inkSecondary" style={[styles.waiting, { textAlign: 'center' }]}>
      {t("Your computer can't be reached right now. Tarn keeps the agent and model you used last.")}
    </AppText>
  )
}

/**
 * Shown above a cached list while the chat's own catalog is still loading. The rows are visible
 * but disabled during that time.
 */
function Syncing() {
  const t = useT()
  return <Spinner label={t('Syncing models…')} testID={`${TEST_ID_PREFIX}-background-refresh`} />
}

/**
 * The polite live region lets screen readers announce the label without interrupting. `style`
 * comes last, so callers can add to or override the base layout.
 */
function Spinner({ label, style, testID }: { label: string; style?: object; testID?: string }) {
  const { inkSecondary } = useColors()
  return (
    <View style={[styles.spinner, style]} testID={testID} aria-live="polite">
      <ActivityIndicator size="small" color={inkSecondary} />
      <AppText variant="secondary" tone="inkSecondary">
        {label}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  back: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: sizes.touch },
  waiting: { paddingHorizontal: space.xxl, paddingTop: space.xl, paddingBottom: space.xxxl },
  spinner: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.md },
})
