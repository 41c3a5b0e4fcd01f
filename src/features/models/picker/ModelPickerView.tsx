// The page on which the user chooses a chat's model, agent, effort, access mode, account and other model settings.
import { useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { useLanguage, useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { useModelPickerAccountUsage } from '../accounts/useAccountUsage'
import { agentRows } from '../agentRows'
import { ModelPickerMainPanel } from '../panels/ModelPickerMainPanel'
import { ModelPickerSubPanel } from '../panels/ModelPickerSubPanel'
import {
  availablePanelOrMain,
  type ModelPickerPanelId,
  PICKER_PANEL_TITLES,
} from '../panels/modelPickerPanels'
import { type ModelRow, modelsForActiveAccount, splitPrimaryModels } from './modelRows'
import { useModelPicker } from './useModelPicker'
import { useModelDiscovery, useModelPickerActions } from './useModelPickerActions'

/** The open subpage. The surrounding screen shows its title and back button in the header. */
export interface ModelPickerSubpage {
  title: string
  onBack: () => void
}

interface ModelPickerViewProps {
  projectId?: string
  /** Missing for a chat that hasn't started yet. */
  sessionId?: string
  /** Search text. If it isn't empty, the matching models of all agents are shown. */
  query?: string
  /** Also called if the user taps the current model. */
  onChosen?: () => void
  /**
   * Gets `undefined` for the main page and when the picker unmounts. If this is missing, the
   * picker draws the subpage header itself.
   */
  onSubpageChange?: (subpage: ModelPickerSubpage | undefined) => void
}

const TEST_ID_PREFIX = 'model-picker'

/**
 * Shows one of three views: loading or error, a subpage, or the main page with the models. All
 * hooks come before the first return, because their order has to stay the same when the catalog
 * arrives or a subpage opens.
 */
export function ModelPickerView(props: ModelPickerViewProps) {
  const { projectId, sessionId, query = '', onChosen, onSubpageChange } = props
  const language = useLanguage()
  const picker = useModelPicker(projectId, sessionId)
  const actions = useModelPickerActions(picker)
  useModelDiscovery({ ...picker, harness: picker.choice?.harness })
  const usage = useModelPickerAccountUsage(picker)
  const [openPanel, setOpenPanel] = useState<ModelPickerPanelId>('main')
  // Needs a stable identity, because the effect in `useReportSubpage` depends on it. A new
  // function for each render would trigger a new report each time, and a parent that stores the
  // report in its state would render again.
  const back = useStableCallback(() => setOpenPanel('main'))
  // `openPanel` is the page that the user opened, `panel` the one that can be shown. If the last
  // account disappears while "accounts" is open, `panel` becomes "main" although `openPanel` is
  // unchanged. The code below therefore uses `panel`.
  const panel = availablePanelOrMain(openPanel, picker)
  useReportSubpage(panel, back, onSubpageChange)
  // Going back leads from a subpage to the main page first. On the main page nothing is
  // intercepted.
  useInterceptBack(panel !== 'main', back)

  const { catalog, choice, error, refresh } = picker
  if (!catalog || !choice) return <LoadingOrError error={error} onRetry={refresh} />
  const panelProps = { testIdPrefix: TEST_ID_PREFIX, picker, choice, agents: agentRows(catalog) }
  // An open subpage takes precedence over a search: the query isn't used until the page is closed.
  if (panel !== 'main') {
    return (
      <SettingsPage key={panel}>
        {!onSubpageChange && <SubpageHeader panel={panel} onBack={back} />}
        <ModelPickerSubPanel {...panelProps} panel={panel} actions={actions} usage={usage} onDone={back} />
      </SettingsPage>
    )
  }

  // A query of spaces alone doesn't count as a search. " Mini " becomes "mini", in the lower case
  // that `modelMatchesQuery` needs.
  const normalizedQuery = query.trim().toLowerCase()
  const models: ModelRow[] = normalizedQuery
    ? catalog.models.filter(model => modelMatchesQuery(model, normalizedQuery))
    : modelsForActiveAccount({ catalog, harness: choice.harness, accountId: picker.accountId, language })
  // Search results stay in one list, so that no match ends up under "Other models".
  const { primary, other } = normalizedQuery ? { primary: models, other: [] } : splitPrimaryModels(models)
  return (
    <SettingsPage searchText={query}>
      <View style={{ gap: space.xl }} testID={`${TEST_ID_PREFIX}-root`}>
        <ModelPickerMainPanel
          {...panelProps}
          searching={normalizedQuery !== ''}
          primary={primary}
          other={other}
          onChoose={row => {
            // The choice is passed on first, since the parent may remove the picker in `onChosen`.
            actions.chooseModel(row)
            onChosen?.()
          }}
          onOpen={setOpenPanel}
        />
      </View>
    </SettingsPage>
  )
}

/** Whether the name, id or provider of the model contains the text, which has to be in lower case. */
export function modelMatchesQuery({ name, id, provider = '' }: ModelRow, normalizedQuery: string): boolean {
  // One matching field is enough: "mini" finds a model by its ID even if the name doesn't contain
  // it.
  return [name, id, provider].some(text => text.toLowerCase().includes(normalizedQuery))
}

function useReportSubpage(
  panel: ModelPickerPanelId,
  onBack: () => void,
  report: ModelPickerViewProps['onSubpageChange'],
): void {
  const t = useT()
  useEffect(() => {
    report?.(panel === 'main' ? undefined : { title: t(PICKER_PANEL_TITLES[panel]), onBack })
  }, [panel, t, onBack, report])
  // Separate from the effect above, so that it runs only on unmount or when `report` changes. As a
  // cleanup of that effect, it would also report `undefined` on each switch between pages.
  useEffect(() => () => report?.(undefined), [report])
}

function LoadingOrError({ error, onRetry }: { error: string | null; onRetry: () => void }) {
  const { inkSecondary } = useColors()
  // Null means that there is nothing to explain yet, so the spinner is shown instead of the notice
  // with its retry button.
  const missingReason = useMissingContentReason(false, error)
  return (
    <SettingsPage>
      {missingReason === null ? (
        <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xxxl }} />
      ) : (
        <MissingContentNotice reason={missingReason} onRetry={onRetry} />
      )}
    </SettingsPage>
  )
}

/**
 * The empty view at the end takes up room opposite the back button, so that the title is centred
 * in the whole row and not just in the space beside the button.
 */
function SubpageHeader({ panel, onBack }: { panel: ModelPickerPanelId; onBack: () => void }) {
  const t = useT()
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', marginBottom: space.xl }}>
      <BackOrCloseButton back onPress={onBack} />
      <AppText variant="heading" tone="ink" role="heading" style={{ flex: 1, textAlign: 'center' }}>
        {t(PICKER_PANEL_TITLES[panel])}
      </AppText>
      <View style={{ width: sizes.iconButtonVisual }} />
    </View>
  )
}

/** The model picker for a page that stays open after the user has chosen a model. */
export function ModelList(props: Omit<ModelPickerViewProps, 'onChosen'>) {
  // Without `onChosen`, a tap on a model only runs `chooseModel`.
  return <ModelPickerView {...props} />
}
