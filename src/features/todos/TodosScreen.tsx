// The to-do list, which the user and the agents share. It also links to the scheduled tasks.
import type { Todo } from '@tarn/shared/automations/todo'
import { useFocusEffect, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useCallback, useContext, useMemo, useState } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useUnreadTaskRunCount } from '@/features/automations/unreadRuns'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useLiveState } from '@/features/connection/useLiveState'
import { OutboxCancel, outgoingMessageManager, useOutgoing } from '@/features/sessions/outgoingMessages'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { PendingLine } from '@/features/transcript/rows/PendingLine'
import { useT } from '@/i18n'
import { DONE_LABEL } from '@/i18n/localizedLabels'
import { NEW_TODO_FIELD_ID } from '@/tarn/outgoing/drafts'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import { todoDetail } from '@/tarn/words/todoDetailLabels'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { CardRow } from '@/ui/choices/CardRow'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { LazyRows } from '@/ui/lists/LazyRows'
import { List } from '@/ui/lists/List'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { SettingsHeading } from '@/ui/settings/SettingsKit'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredSquareStyle,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  typography,
  useColors,
} from '@/ui/theme/theme'
import { estimateComputerTime } from '@/ui/time/computerClock'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useStableCallback } from '@/ui/useStableCallback'
import { TodoRow } from './TodoRow'
import { TodoSheet } from './TodoSheet'
import { useNewTodoDraft } from './useNewTodoDraft'
import { useOptimisticTodos } from './useOptimisticTodos'

const MAX_TITLE_LENGTH = 500
/**
 * Rows rendered at first; the list adds others as the user scrolls.
 */
const INITIAL_ROWS = 16
const NO_TODOS: Todo[] = []

export function TodosScreen() {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const { command } = useConnection()
  const { data, error, refresh } = useLiveState('todos')
  const todos = data ?? NO_TODOS
  // Null means not loaded yet, while an empty array is a loaded list without to-dos. The header
  // relies on the difference to choose between spinner, error notice and the empty text.
  const isLoaded = data !== null
  const projects = useWorkspaceSelector(({ allProjects }) => allProjects)
  // The command asks for the opposite of the state in the to-do it is given: one without
  // `completedAt` is sent as `completed: true`.
  const { groups, tick } = useOptimisticTodos(todos, ({ id, completedAt }) =>
    command('todos.update', { id, completed: !completedAt }).catch(failure => {
      // The failure is reported here and then thrown again, so that `useOptimisticTodos` also sees
      // the promise reject instead of taking the change as accepted.
      reportFailure(t('Could not change the to-do'), failure)
      throw failure
    }),
  )
  // New to-dos stay at the top until the user leaves the screen. Otherwise they would seem to disappear among hundreds
  // of others.
  const [lastLeftAt, setLastLeftAt] = useState(() => estimateComputerTime())
  // Nothing happens on focus; the returned cleanup sets the time when the screen loses focus or
  // unmounts. `useCallback` is needed, because a new function at each render would run the cleanup
  // again each time, and its state update would cause the next render.
  useFocusEffect(useCallback(() => () => setLastLeftAt(estimateComputerTime()), []))
  const rows = useMemo(() => {
    // Compares with the estimated time of the computer rather than the device's own clock. After
    // leaving at 10:00, a to-do created at 10:05 is new. A date that can't be parsed gives NaN,
    // which is never greater, so that to-do counts as old.
    const isNew = ({ createdAt }: Todo) => Date.parse(createdAt) > lastLeftAt
    // Two filters instead of a sort keep the given order inside both parts. With B and D new, A,
    // B, C, D becomes B, D, A, C.
    const open = [...groups.open.filter(isNew), ...groups.open.filter(todo => !isNew(todo))]
    return [...toListRows(open, t('To do')), ...toListRows(groups.done, t(DONE_LABEL))]
  }, [groups, t, lastLeftAt])
  // Holds the id, not the to-do, so the open sheet shows the current data after each update.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const now = useComputerTime()
  const { bottom } = useSafeAreaInsets()
  // Outside of a navigator header the context has no value, and the list then starts at the top
  // with its own padding only.
  const headerHeight = useContext(HeaderHeightContext) ?? 0

  const detailOf = (todo: Todo) =>
    todoDetail(todo, id => projects.find(project => project.id === id)?.name, now)
  // Once the to-do is no longer among the rows, this becomes undefined and the sheet closes, even
  // though `selectedId` is still set.
  const selected = rows.find(({ todo }) => todo.id === selectedId)?.todo
  const toggle = useStableCallback((todo: Todo) => {
    haptics.selection()
    tick(todo)
  })
  // Sends nothing until the user confirms. The sheet is closed without waiting for the reply; if
  // the command fails, a dialog reports it.
  const deleteTodo = async (todo: Todo) => {
    const { id, title } = todo
    haptics.warning()
    const question = {
      title: t('Delete this to-do?'),
      message: title,
      confirm: t('Delete'),
      destructive: true,
    }
    if (!(await ask(question))) return
    // Looks at the selection as it is after the question was answered. If another to-do has been
    // selected by then, its sheet stays open.
    setSelectedId(now => (now === id ? null : now))
    // `seen` carries the to-do as it was when Delete was pressed, not as it may have become while
    // the question was open.
    command('todos.delete', { id, seen: todo }).catch(failure =>
      reportFailure(t('Could not delete the to-do'), failure),
    )
  }
  const select = useStableCallback(({ id }: Todo) => setSelectedId(id))

  return (
    <>
      <List
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: headerHeight + space.lg,
          paddingBottom: bottom + 40,
        }}
        showsVerticalScrollIndicator={false}
        // Without this, the keyboard would cover the text field in landscape.
        renderScrollComponent={scroller => <KeyboardAvoidScroll {...scroller} />}
        // Completed to-dos are never removed, so the list can get very long. Only the rows near the screen are
        // rendered.
        data={rows}
        initialNumToRender={INITIAL_ROWS}
        windowSize={5}
        keyExtractor={line => line.todo.id}
        ListHeaderComponent={
          <>
            <ScheduledTasksLink />
            <NewTodoField />
            <PendingTodos />
            {error && !isLoaded && <MissingContentNotice reason={error} onRetry={refresh} />}
            {!error && !isLoaded && <ActivityIndicator color={muted} style={styles.loading} />}
            {isLoaded && todos.length === 0 && (
              <View style={styles.empty}>
                <Icon name="check" size={32} color={muted} />
                <AppText tone="inkSecondary" style={CENTERED_TEXT}>
                  {t('Nothing to do yet.')}
                </AppText>
              </View>
            )}
          </>
        }
        renderItem={({ item: { todo, heading, last } }) => {
          const { text, late } = detailOf(todo)
          return (
            <>
              {heading && <SettingsHeading>{heading}</SettingsHeading>}
              <CardRow first={heading !== null} last={last} inset={sizes.touch + space.md}>
                <TodoRow todo={todo} detail={text} isOverdue={late} onToggle={toggle} onOpen={select} />
              </CardRow>
            </>
          )
        }}
      />
      <TodoSheet
        todo={selected}
        detail={selected ? detailOf(selected) : { text: '', late: false }}
        onClose={() => setSelectedId(null)}
        onToggle={toggle}
        onDelete={todo => void deleteTodo(todo)}
      />
    </>
  )
}

interface TodoListRow {
  todo: Todo
  /** Only the first to-do of each section has a heading. */
  heading: string | null
  /**
   * Ends the card of the section. In a section with a single to-do, the same row has the heading
   * and is the last.
   */
  last: boolean
}

/**
 * Flattens a section into rows, so that one list can render both sections lazily. An empty section
 * gives no rows and therefore no heading.
 */
const toListRows = (todos: readonly Todo[], heading: string): TodoListRow[] =>
  todos.map((todo, index) => ({
    todo,
    heading: index === 0 ? heading : null,
    last: index === todos.length - 1,
  }))

function ScheduledTasksLink() {
  const t = useT()
  const styles = useStyles()
  const router = useRouter()
  const { ink, inkHint } = useColors()
  // Zero leaves the label undefined, which hides the count and gives the accessibility hook no
  // value. With 3 unread runs the row shows “3 new”.
  const n = useUnreadTaskRunCount()
  const label = t('Scheduled tasks')
  const newRunsLabel = n > 0 ? t('{n} new', { n }) : undefined
  const accessibility = useAccessibilityValue(newRunsLabel)
  return (
    <ChoiceCard>
      <RowButton
        role="button"
        aria-label={label}
        {...accessibility.rowProps}
        onPress={() => router.push('/automations')}
        style={styles.link}
      >
        <Icon name="clock" size={18} color={ink} />
        <AppText tone="ink" numberOfLines={1} style={styles.linkLabel}>
          {label}
        </AppText>
        {newRunsLabel && (
          <AppText {...accessibility.valueProps} variant="secondary" tone="accent" style={tabularNums}>
            {newRunsLabel}
          </AppText>
        )}
        <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
      </RowButton>
    </ChoiceCard>
  )
}

/** A separate component, so that typing doesn't render the list again. */
function NewTodoField() {
  const t = useT()
  const styles = useStyles()
  const { onColor } = useColors()
  // The draft lives in this hook. Leaving the field calls `showRejectedTodo`, while the return key
  // and the button both call `add`.
  const { entry, write, add, showRejectedTodo } = useNewTodoDraft()
  // Blanks alone count as empty and disable the button.
  const isEmpty = !entry.trim()
  return (
    <View style={styles.entry}>
      <AppTextInput
        value={entry}
        onChangeText={write}
        onBlur={showRejectedTodo}
        accessibilityLabel={t('New to-do')}
        placeholder={t('Add a to-do')}
        returnKeyType="done"
        submitBehavior="submit"
        // The browser version of the text field ignores `submitBehavior` and needs this older prop.
        blurOnSubmit={false}
        maxLength={MAX_TITLE_LENGTH}
        onSubmitEditing={add}
        style={styles.field}
      />
      <Pressable
        role="button"
        aria-label={t('Add')}
        aria-disabled={isEmpty}
        disabled={isEmpty}
        hitSlop={space.md}
        onPress={add}
        style={({ pressed }) => [styles.add, isEmpty && styles.disabled, pressed && PRESSED_STYLE]}
      >
        <Icon name="add" size={18} color={onColor} />
      </Pressable>
    </View>
  )
}

/**
 * Defined outside of the component, so that `OutboxCancel` gets the same function at each render.
 */
const cancelPendingTodo = (id: string) => outgoingMessageManager.outbox.cancelOutgoing(id)

/** To-dos that the computer hasn't received yet. */
function PendingTodos() {
  const styles = useStyles()
  const { muted } = useColors()
  // New to-dos wait in the same outbox as outgoing messages, filed under the id of the entry
  // field. With none waiting, the component renders nothing, not even its margin.
  const todos = useOutgoing(NEW_TODO_FIELD_ID)
  if (todos.length === 0) return null
  return (
    <View aria-live="polite" style={styles.pendingTodos}>
      <LazyRows>
        {todos.map(({ id, text, state }) => (
          <View key={id}>
            <View style={styles.pendingTodo}>
              <Icon name="clock" size={18} color={muted} />
              <AppText tone="inkSecondary" numberOfLines={1} style={styles.linkLabel}>
                {text}
              </AppText>
            </View>
            <OutboxCancel value={cancelPendingTodo}>
              <PendingLine id={outboxTurnId(id)} state={state} />
            </OutboxCancel>
          </View>
        ))}
      </LazyRows>
    </View>
  )
}

/**
 * `linkLabel` serves both the link to the scheduled tasks and the text of pending to-dos, so a
 * change to it affects both. The add button is drawn at 32, and its `hitSlop` enlarges the area
 * that reacts.
 */
const useStyles = themedStyles(colors => ({
  pendingTodos: { marginTop: space.md },
  pendingTodo: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingTop: space.md,
    paddingHorizontal: space.xl,
  },
  loading: { paddingVertical: space.xxxl },
  empty: { alignItems: 'center', gap: space.lg, paddingVertical: space.xxxl * 2 },
  link: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
  },
  linkLabel: { flex: 1, minWidth: 0 },
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    marginTop: space.xl,
    paddingLeft: space.xl,
    paddingRight: space.md,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  field: {
    ...typography.reply,
    flex: 1,
    minWidth: 0,
    height: sizes.row,
    color: colors.ink,
    // No focus outline: the rounded background already frames the field.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  add: { ...centeredSquareStyle(32), borderRadius: radii.pill, backgroundColor: colors.accent },
  disabled: { opacity: 0.35 },
}))
