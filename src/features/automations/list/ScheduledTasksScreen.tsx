// Lists the computer's scheduled tasks, and templates for new ones.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { Stack, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import { latestRun, listedTasks, unreadRunCountOfTask } from '@/tarn/live/automationTasks'
import { taskDetail } from '@/tarn/words/formatScheduledTasks'
import { CardRow } from '@/ui/choices/CardRow'
import { Segments } from '@/ui/choices/Segments'
import { Icon } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { centeredSquareStyle, space, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useStableCallback } from '@/ui/useStableCallback'
import { TaskFormSheet } from '../form/TaskFormSheet'
import type { TaskTemplate } from '../templates'
import { useSetTaskEnabled } from '../useSetTaskEnabled'
import { useTarnbotScope } from '../useTarnbotScope'
import { useTasks } from '../useTasks'
import { usePolledTaskTargets } from '../useTaskTargets'
import { EmptyTaskList } from './EmptyTaskList'
import { ImportTasksBanner, ImportTasksSheet } from './ImportTasks'
import { TaskRow } from './TaskRow'
import { AutomationsLoadingSkeleton, TaskTemplateGrid } from './TaskTemplateGrid'
import { useImportableTasks } from './useImportableTasks'

/**
 * Shows one list for both tabs: the tabs, notices, import banner, templates and empty state are
 * its header, and the task rows are its data, which stays empty unless there are tasks to show.
 * Loading state, the Tarnbot scope and the selected tab together decide which of these parts
 * appear. Choosing a template leads to a chat or to the form sheet, depending on the template, and
 * the menu in the page header offers the same two ways plus the import. The form and import sheets
 * stay mounted beside the list and are opened through local state.
 */
const INITIAL_ROW_COUNT = 10

/** The user's own tasks, or templates for new ones. */
type ListTab = 'yours' | 'templates'

export function ScheduledTasksScreen() {
  const t = useT()
  const router = useRouter()
  const { tarnbotId } = useRouteParams<{ tarnbotId?: string }>()
  // `loaded` and `error` are independent. An error before the first load shows a notice with a
  // retry on the "Yours" tab. After a load, the tasks stay visible and the error appears below
  // them.
  const { snapshot, loaded, error, refresh } = useTasks()
  const targets = usePolledTaskTargets()
  const { scope, isScopeLoading } = useTarnbotScope(tarnbotId)
  const now = useComputerTime()
  const { tasks, runs } = snapshot
  // Memoized so that a render for another reason, such as a tab change or a new time, gives the
  // list the same array.
  const listed = useMemo(() => listedTasks({ tasks }, scope), [tasks, scope])

  // Null means that no tab has been selected yet, neither by the user nor by the loaded tasks.
  const [selectedTab, setSelectedTab] = useState<ListTab | null>(null)
  // An empty list isn't final while the scope is loading, because the scope decides which tasks
  // belong here. Selecting a tab already would lead to "Templates" even if tasks turn up a moment
  // later.
  const mayFindTasks = listed.length === 0 && isScopeLoading
  // Select the initial tab when the tasks have been loaded. After that, only the user changes the tab.
  if (!selectedTab && loaded && !error && !mayFindTasks)
    setSelectedTab(listed.length > 0 ? 'yours' : 'templates')
  // Until a tab is selected, "Yours" is shown. After a failed first load it stays that way, which
  // is what makes the error notice visible.
  const tab = selectedTab ?? 'yours'

  // Closing the sheet only resets `open`. The template stays, so the form doesn't change its
  // content while it closes; the next opening replaces it.
  const [form, setForm] = useState<{ open: boolean; template: TaskTemplate | null }>(CLOSED_FORM)
  const [importOpen, setImportOpen] = useState(false)
  const importableTasks = useImportableTasks({
    tarnbotId,
    targets,
    // Runs after an import. Selecting "Yours" shows the user the result, even if the import was
    // started from the templates tab.
    onImported: () => {
      setImportOpen(false)
      setSelectedTab('yours')
    },
  })

  // Without a template, the spread adds nothing and the chat only gets `setupAutomation`. Callers
  // without a template wrap this in an arrow function, so that an argument of a press handler
  // can't be mistaken for one.
  const openSetupChat = (template?: TaskTemplate) =>
    openNewChat({ setupAutomation: '1', ...(template && { setupTemplateId: template.id }) })
  // Null opens the form without a template and also clears one left over from an earlier opening.
  const openForm = (template: TaskTemplate | null) => setForm({ open: true, template })
  const openTask = useStableCallback(({ id }: AutomationTask) =>
    router.push({ pathname: '/automations/[automationId]', params: { automationId: id } }),
  )
  const setTaskEnabled = useSetTaskEnabled()

  // An error ends the loading state, so that the notice can replace the skeleton. A scope that is
  // still loading only matters on "Yours": with tasks loaded but none listed yet, that tab shows
  // the skeleton, while "Templates" already shows its grid.
  const isLoading = !error && (!loaded || (mayFindTasks && tab === 'yours'))
  // Decides between rows and empty state. Whenever rows are rendered, the data is `listed`, so its
  // length is right for finding the last row: of three tasks, index 0 gets the upper card edge and
  // index 2 the lower one.
  const showsTasks = !isLoading && tab === 'yours' && listed.length > 0
  // Returns undefined for a project or Tarnbot that isn't in the list, so callers must cope with a
  // missing name.
  const targetOf = (id: string) => targets.find(target => target.id === id)
  // Only set if the screen is limited to a Tarnbot that is among the targets. The rows leave out
  // their target's name in that case, because it would be the same everywhere.
  const tarnbotName = tarnbotId && targetOf(tarnbotId)?.name
  const title = t('Scheduled tasks')
  const newTaskMenu = (
    <NewTaskMenu
      onSetUpInChat={() => openSetupChat()}
      onOpenForm={() => openForm(null)}
      onImport={() => {
        // The search isn't awaited: the sheet opens at once with whatever has been found so far.
        // The banner skips this call, as it only appears when there are found tasks.
        void importableTasks.discover()
        setImportOpen(true)
      }}
    />
  )
  const { bottom } = useSafeAreaInsets()
  // The content starts at the top of the screen, behind the header, so this height is added to its
  // padding. Outside a header's context there is no value, and 0 keeps the sum a valid number.
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  return (
    <>
      <Stack.Screen options={{ title, ...androidBackHeader(title, newTaskMenu, true) }} />
      <List
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: headerHeight + space.lg,
          paddingBottom: bottom + 40,
        }}
        showsVerticalScrollIndicator={false}
        data={showsTasks ? listed : NO_TASKS}
        initialNumToRender={INITIAL_ROW_COUNT}
        windowSize={5}
        keyExtractor={task => task.id}
        ListHeaderComponent={
          <>
            {tarnbotName && <SettingsHeading first>{tarnbotName}</SettingsHeading>}
            <View style={{ marginBottom: space.xl }}>
              <Segments
                tabs
                options={[
                  {
                    value: 'yours',
                    label: listed.length > 0 ? `${t('Yours')} ${listed.length}` : t('Yours'),
                  },
                  { value: 'templates', label: t('Templates') },
                ]}
                value={tab}
                onChange={setSelectedTab}
              />
            </View>
            {isLoading && <AutomationsLoadingSkeleton />}
            {!isLoading && importableTasks.foundTasks.length > 0 && (
              <ImportTasksBanner
                count={importableTasks.foundTasks.length}
                onPress={() => setImportOpen(true)}
              />
            )}
            {!isLoading && tab === 'templates' && (
              <TaskTemplateGrid
                onChoose={template =>
                  template.preferGuidedChat ? openSetupChat(template) : openForm(template)
                }
              />
            )}
            {!loaded && error && tab === 'yours' && <MissingContentNotice reason={error} onRetry={refresh} />}
            {loaded && !isLoading && tab === 'yours' && !showsTasks && (
              <EmptyTaskList
                onBrowse={() => setSelectedTab('templates')}
                onSetUpInChat={() => openSetupChat()}
                onOpenForm={() => openForm(null)}
              />
            )}
          </>
        }
        ListFooterComponent={loaded && error ? <SettingsNote tone="error">{error}</SettingsNote> : undefined}
        renderItem={({ item: task, index }) => (
          <CardRow first={index === 0} last={index === listed.length - 1}>
            <TaskRow
              task={task}
              detail={taskDetail(task, now, targetOf(task.projectId))}
              latestRun={latestRun({ runs }, task.id)}
              hasUnreadRun={unreadRunCountOfTask({ runs }, task.id) > 0}
              targetName={tarnbotId ? undefined : targetOf(task.projectId)?.name}
              onOpen={openTask}
              onSwitch={setTaskEnabled}
            />
          </CardRow>
        )}
      />
      <TaskFormSheet
        open={form.open}
        onClose={() => setForm({ ...form, open: false })}
        template={form.template}
        tarnbotId={tarnbotId}
      />
      <ImportTasksSheet
        open={importOpen}
        onClose={() => setImportOpen(false)}
        importableTasks={importableTasks}
      />
    </>
  )
}

/**
 * The initial state only. It's a module constant, like `NO_TASKS` below, and may be declared after
 * the component because it's first read when the component renders.
 */
const CLOSED_FORM = { open: false, template: null }
/**
 * A shared constant, so that the list gets the same empty array on each render and doesn't see new
 * data.
 */
const NO_TASKS: AutomationTask[] = []

interface NewTaskMenuProps {
  onSetUpInChat: () => void
  onOpenForm: () => void
  onImport: () => void
}

/**
 * The plus button in the page header. It stays available in every state of the screen, also while
 * tasks are loading or after an error.
 */
function NewTaskMenu({ onSetUpInChat, onOpenForm, onImport }: NewTaskMenuProps) {
  const t = useT()
  const { content } = useColors()
  return (
    <ChoiceMenu
      label={t('New task')}
      presentation="sheet"
      actions={[
        { label: t('Tell Tarn what should happen'), icon: 'chat', onPress: onSetUpInChat },
        { label: t('Set up yourself'), icon: 'sliders', onPress: onOpenForm },
        { label: t('Import from CLI'), icon: 'folder', onPress: onImport },
      ]}
    >
      <View style={centeredSquareStyle(44)}>
        <Icon name="add" color={content} />
      </View>
    </ChoiceMenu>
  )
}
