// What the computer does by itself, and templates for more of it.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { Stack, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { Missing } from '@/features/connection/Missing'
import { openNewChat } from '@/features/shell/navigate'
import { useT } from '@/i18n'
import { latestRun, listedTasks, unreadRunsOf } from '@/tarn/live/tasks'
import { taskDetail } from '@/tarn/words/tasks'
import { CardRow } from '@/ui/choices/CardRow'
import { Segments } from '@/ui/choices/Segments'
import { Icon } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { space, square, useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { useStableCallback } from '@/ui/useStableCallback'
import { TaskFormSheet } from '../form/TaskFormSheet'
import type { TaskTemplate } from '../templates'
import { useTarnbotScope } from '../useTarnbotScope'
import { useTaskSwitch } from '../useTaskSwitch'
import { useTasks } from '../useTasks'
import { useTaskTargetsNow } from '../useTaskTargets'
import { ImportBanner, ImportSheet } from './ImportTasks'
import { NoTasks } from './NoTasks'
import { TaskRow } from './TaskRow'
import { AutomationsLoadingSkeleton, Templates } from './Templates'
import { useExternalTasks } from './useExternalTasks'

const ROWS_AT_ONCE = 10

/** The user's own tasks, or templates for new ones. */
type ListTab = 'yours' | 'templates'

export function ScheduledTasksScreen() {
  const t = useT()
  const router = useRouter()
  const { tarnbotId } = useAddressParams<{ tarnbotId?: string }>()
  const { snapshot, loaded, error, refresh } = useTasks()
  const targets = useTaskTargetsNow()
  const scope = useTarnbotScope(tarnbotId)
  const now = useMinute()
  const { tasks, runs } = snapshot
  const listed = useMemo(() => listedTasks({ tasks }, scope), [tasks, scope])

  const [chosen, setChosen] = useState<ListTab | null>(null)
  // Once the list was seen, its becoming empty or full turns no page.
  if (!chosen && loaded && !error) setChosen(listed.length > 0 ? 'yours' : 'templates')
  const tab = chosen ?? 'yours'

  const [form, setForm] = useState<{ open: boolean; template: TaskTemplate | null }>(CLOSED)
  const [importOpen, setImportOpen] = useState(false)
  const external = useExternalTasks({
    tarnbotId,
    targets,
    onImported: () => {
      setImportOpen(false)
      setChosen('yours')
    },
  })

  const tellTarn = (template?: TaskTemplate) =>
    openNewChat({ setupAutomation: '1', ...(template && { setupTemplateId: template.id }) })
  const setUp = (template: TaskTemplate | null) => setForm({ open: true, template })
  const open = useStableCallback(({ id }: AutomationTask) =>
    router.push({ pathname: '/automations/[automationId]', params: { automationId: id } }),
  )
  const turn = useTaskSwitch()

  const isWaiting = !loaded && !error
  const isList = !isWaiting && tab === 'yours' && listed.length > 0
  const targetOf = (id: string) => targets.find(target => target.id === id)
  const tarnbot = tarnbotId && targetOf(tarnbotId)?.name
  const title = t('Scheduled tasks')
  const newTask = (
    <NewTaskMenu
      onTell={() => tellTarn()}
      onSetUp={() => setUp(null)}
      onImport={() => {
        void external.discover()
        setImportOpen(true)
      }}
    />
  )
  const { bottom } = useSafeAreaInsets()
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  return (
    <>
      <Stack.Screen options={{ title, ...androidBackHeader(title, newTask, true) }} />
      <List
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          paddingTop: headerHeight + space.lg,
          paddingBottom: bottom + 40,
        }}
        showsVerticalScrollIndicator={false}
        data={isList ? listed : NONE}
        initialNumToRender={ROWS_AT_ONCE}
        windowSize={5}
        keyExtractor={task => task.id}
        ListHeaderComponent={
          <>
            {tarnbot && <SettingsHeading first>{tarnbot}</SettingsHeading>}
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
                onChange={setChosen}
              />
            </View>
            {isWaiting && <AutomationsLoadingSkeleton />}
            {!isWaiting && external.found.length > 0 && (
              <ImportBanner count={external.found.length} onPress={() => setImportOpen(true)} />
            )}
            {!isWaiting && tab === 'templates' && (
              <Templates
                onChoose={template => (template.preferGuidedChat ? tellTarn(template) : setUp(template))}
              />
            )}
            {!loaded && error && tab === 'yours' && <Missing reason={error} onRetry={refresh} />}
            {loaded && tab === 'yours' && !isList && (
              <NoTasks
                onBrowse={() => setChosen('templates')}
                onTell={() => tellTarn()}
                onSetUp={() => setUp(null)}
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
              latest={latestRun({ runs }, task.id)}
              unread={unreadRunsOf({ runs }, task.id) > 0}
              target={tarnbotId ? undefined : targetOf(task.projectId)?.name}
              onOpen={open}
              onSwitch={turn}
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
      <ImportSheet open={importOpen} onClose={() => setImportOpen(false)} external={external} />
    </>
  )
}

const CLOSED = { open: false, template: null }
const NONE: AutomationTask[] = []

interface NewTaskMenuProps {
  onTell: () => void
  onSetUp: () => void
  onImport: () => void
}

function NewTaskMenu({ onTell, onSetUp, onImport }: NewTaskMenuProps) {
  const t = useT()
  const { content } = useColors()
  return (
    <ChoiceMenu
      label={t('New task')}
      presentation="sheet"
      actions={[
        { label: t('Tell Tarn what should happen'), icon: 'chat', onPress: onTell },
        { label: t('Set up yourself'), icon: 'sliders', onPress: onSetUp },
        { label: t('Import from CLI'), icon: 'folder', onPress: onImport },
      ]}
    >
      <View style={square(44)}>
        <Icon name="add" color={content} />
      </View>
    </ChoiceMenu>
  )
}
