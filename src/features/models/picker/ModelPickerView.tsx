// The page on which a chat's model is chosen, and everything that belongs to it: agent, effort, access, account and
// the model's other settings.
import { useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useWayBack } from '@/features/shell/useWayBack'
import { useLanguage, useT } from '@/i18n'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { usePickerUsage } from '../accounts/useAccountUsage'
import { agentRows } from '../agentRows'
import { MainPanel } from '../panels/MainPanel'
import { PANEL_TITLES, type Panel, panelToShow } from '../panels/panels'
import { SubPanelContent } from '../panels/SubPanelContent'
import { type ModelRow, modelsForActiveAccount, splitPrimaryModels } from './modelRows'
import { useModelPicker } from './useModelPicker'
import { useModelDiscovery, usePickerActions } from './usePickerActions'

/** A page that lies over the main one, for a host that shows its title and way back in a header of its own. */
export interface PickerSubpage {
  title: string
  onBack: () => void
}

interface ModelPickerViewProps {
  projectId?: string
  /** Absent for a chat that is about to start. */
  sessionId?: string
  /** Models of every agent that contain it. */
  query?: string
  /** Also called for the model that is in use. */
  onChosen?: () => void
  onSubpageChange?: (subpage: PickerSubpage | undefined) => void
}

const NAME = 'model-picker'

export function ModelPickerView(props: ModelPickerViewProps) {
  const { projectId, sessionId, query = '', onChosen, onSubpageChange } = props
  const language = useLanguage()
  const picker = useModelPicker(projectId, sessionId)
  const actions = usePickerActions(picker)
  useModelDiscovery({ ...picker, harness: picker.choice?.harness })
  const usage = usePickerUsage(picker)
  const [open, setOpen] = useState<Panel>('main')
  const back = useStableCallback(() => setOpen('main'))
  const panel = panelToShow(open, picker)
  useReportedSubpage(panel, back, onSubpageChange)
  useWayBack(panel !== 'main', back)

  const { catalog, choice, error, refresh } = picker
  if (!catalog || !choice) return <Waiting error={error} onRetry={refresh} />
  const shared = { name: NAME, picker, choice, agents: agentRows(catalog) }
  if (panel !== 'main') {
    return (
      <SettingsPage key={panel}>
        {!onSubpageChange && <SubpageHeader panel={panel} onBack={back} />}
        <SubPanelContent {...shared} panel={panel} actions={actions} usage={usage} onDone={back} />
      </SettingsPage>
    )
  }

  const searched = query.trim().toLowerCase()
  const models: ModelRow[] = searched
    ? catalog.models.filter(model => matches(model, searched))
    : modelsForActiveAccount({ catalog, harness: choice.harness, accountId: picker.accountId, language })
  const { primary, other } = searched ? { primary: models, other: [] } : splitPrimaryModels(models)
  return (
    <SettingsPage>
      <View style={{ gap: space.xl }} testID={`${NAME}-root`}>
        <MainPanel
          {...shared}
          searching={searched !== ''}
          primary={primary}
          other={other}
          onChoose={row => {
            actions.chooseModel(row)
            onChosen?.()
          }}
          onOpen={setOpen}
        />
      </View>
    </SettingsPage>
  )
}

/** Its name, id or maker contains the text, which is in lower case. */
export function matches({ name, id, provider = '' }: ModelRow, searched: string): boolean {
  return [name, id, provider].some(text => text.toLowerCase().includes(searched))
}

function useReportedSubpage(
  panel: Panel,
  onBack: () => void,
  report: ModelPickerViewProps['onSubpageChange'],
): void {
  const t = useT()
  useEffect(() => {
    report?.(panel === 'main' ? undefined : { title: t(PANEL_TITLES[panel]), onBack })
  }, [panel, t, onBack, report])
  useEffect(() => () => report?.(undefined), [report])
}

function Waiting({ error, onRetry }: { error: string | null; onRetry: () => void }) {
  const { inkSecondary } = useColors()
  const whyMissing = useWhyMissing(false, error)
  return (
    <SettingsPage>
      {whyMissing === null ? (
        <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xxxl }} />
      ) : (
        <Missing reason={whyMissing} onRetry={onRetry} />
      )}
    </SettingsPage>
  )
}

function SubpageHeader({ panel, onBack }: { panel: Panel; onBack: () => void }) {
  const t = useT()
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', marginBottom: space.xl }}>
      <LeaveButton back onPress={onBack} />
      <AppText variant="heading" tone="ink" role="heading" style={{ flex: 1, textAlign: 'center' }}>
        {t(PANEL_TITLES[panel])}
      </AppText>
      <View style={{ width: sizes.iconButtonVisual }} />
    </View>
  )
}

/** The picker for a page that stays open once a model is chosen. */
export function ModelList(props: Omit<ModelPickerViewProps, 'onChosen'>) {
  return <ModelPickerView {...props} />
}
