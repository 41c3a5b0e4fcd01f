// The sheet that makes a scheduled task or changes one, over whatever screen asked for it.
import { useLayoutEffect, useRef, useState } from 'react'
import { arrived, chosen, NO_EDITS, overtaken } from '@/features/sessions/edits'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { untilChosen } from '@/features/sessions/overtaken'
import { useT } from '@/i18n'
import { Section } from '@/ui/choices/Section'
import { TypedField } from '@/ui/forms/FormField'
import { mayDiscard, useWritten } from '@/ui/forms/mayDiscard'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { Choices } from './Choices'
import { changedForm, type FormChanges, leftOver, TYPED_TITLES, taskEdits, toKeep } from './changesShape'
import { TASK_FIELD_TITLES, type TaskField } from './fields'
import { HowRows } from './HowRows'
import type { TaskForm } from './taskForm'
import { useFormSurroundings } from './useFormSurroundings'
import { type FormStart, useFreshForm } from './useFreshForm'
import { useSaveTask } from './useSaveTask'
import { type FormPartProps, unsaidProblem, WhenFields } from './WhenFields'

interface TaskFormSheetProps extends FormStart {
  open: boolean
  onClose: () => void
}

export function TaskFormSheet(props: TaskFormSheetProps) {
  const { open } = props
  // Every opening begins anew, and nothing of one reaches the next.
  const [opening, setOpening] = useState({ count: 0, open })
  if (opening.open !== open) setOpening({ count: opening.count + (open ? 1 : 0), open })
  return (
    <FromFirstOpening open={open}>{() => <OpenedForm key={opening.count} {...props} />}</FromFirstOpening>
  )
}

type Page = { at: 'main' } | { at: 'advanced' } | { at: 'pick'; field: TaskField; from: Page }
const MAIN: Page = { at: 'main' }

function OpenedForm({ open, onClose, task, template, tarnbotId }: TaskFormSheetProps) {
  const t = useT()
  const fresh = useFreshForm({ task, template, tarnbotId })
  // A task that is deleted meanwhile leaves what was typed where it is.
  const [about] = useState(() => [task?.id, template?.id, tarnbotId].map(id => id ?? '').join(':'))
  const name = `task:${about}`
  const [edits, kept] = useKeptWhileOpen(name, taskEdits, open)
  const [isLeftOver] = useState(edits !== null)
  const [isUntouched, setUntouched] = useState(isLeftOver)
  useLayoutEffect(() => {
    const left = kept.read()
    if (isUntouched && left) kept.write(toKeep(leftOver(left, fresh)))
  }, [isUntouched, kept, fresh])
  const form = { ...fresh, ...edits?.touched }
  const now = () => kept.read() ?? NO_EDITS
  const leaving = useRef<Partial<TaskForm>>(null)
  const change = (more: Partial<TaskForm>) => {
    setUntouched(false)
    kept.write(toKeep(changedForm(now(), more, fresh, leaving.current)))
  }
  const around = useFormSurroundings(form, task)
  const [view, setView] = useState<Page>(MAIN)
  const onSaved = () => {
    haptics.success()
    onClose()
  }
  const { saving, save } = useSaveTask(name, t('Could not save scheduled task'), onSaved, task, open)
  const submit = async () => {
    const choices = {
      overtaken: () => overtaken(now(), fresh),
      choose: (field: keyof TaskForm, isOwn: boolean) => kept.write(chosen(now(), fresh, field, isOwn)),
    }
    // What was made of a new one while it stayed open is the user's own.
    if (fresh.id) await untilChosen(choices, fresh, TYPED_TITLES)
    const changes: FormChanges = {
      touched: () => now().touched,
      leave: touched => {
        leaving.current = touched
      },
      arrive: sent => kept.write(toKeep(arrived(now(), sent))),
    }
    await save(changes, fresh)
  }
  // While it closes, it shows what is gone.
  const isWritten = open && (edits !== null || saving)
  useWritten(isWritten)
  /** A touch beside the sheet must not cost what was written; "Cancel" says it plainly. */
  const leave = async () => {
    if (await mayDiscard(isWritten)) onClose()
  }
  const title =
    view.at === 'pick'
      ? t(TASK_FIELD_TITLES[view.field])
      : view.at === 'advanced'
        ? t('Advanced settings')
        : form.id
          ? t('Edit scheduled task')
          : t('New scheduled task')
  const saveLabel = form.id ? t('Save') : t('Create')
  const part: FormPartProps = {
    form,
    onChange: change,
    onPick: field => setView({ at: 'pick', field, from: view }),
  }
  return (
    <BottomSheet
      open={open}
      onClose={() => void leave()}
      title={title}
      maxHeight="90%"
      // Lists and pages of the form differ in length: it stays where it is.
      style={{ height: '90%' }}
      headerLeft={
        view.at === 'main' ? (
          <PillButton look="link" label={t('Cancel')} onPress={onClose} />
        ) : (
          <LeaveButton back onPress={() => setView(view.at === 'pick' ? view.from : MAIN)} />
        )
      }
      headerRight={
        view.at === 'main' && (
          <PillButton
            look="strong"
            label={saving ? t('Saving…') : saveLabel}
            spoken={saveLabel}
            disabled={saving}
            onPress={() => void submit()}
          />
        )
      }
      testID="task-form-sheet"
    >
      <KeyboardAvoidScroll
        key={view.at === 'pick' ? view.field : view.at}
        style={sheetContent.scroll}
        contentContainerStyle={sheetContent.page}
        keyboardShouldPersistTaps="handled"
      >
        {view.at === 'main' && (
          <MainView
            {...part}
            isLeftOver={isLeftOver && edits !== null && fresh.id !== undefined}
            targetName={around.targets.find(({ id }) => id === form.projectId)?.name ?? ''}
            onAdvanced={() => setView({ at: 'advanced' })}
          />
        )}
        {view.at === 'advanced' && <HowRows {...part} around={around} hasZone />}
        {view.at === 'pick' && (
          <Choices
            field={view.field}
            form={form}
            around={around}
            onChoose={choice => {
              change(choice)
              setView(view.from)
            }}
          />
        )}
      </KeyboardAvoidScroll>
    </BottomSheet>
  )
}

interface MainViewProps extends FormPartProps {
  targetName: string
  /** What it shows was changed before the app ended, and never saved. */
  isLeftOver: boolean
  onAdvanced: () => void
}

function MainView({ targetName, isLeftOver, onAdvanced, ...part }: MainViewProps) {
  const t = useT()
  const { form, onChange } = part
  const problem = unsaidProblem(form)
  return (
    <>
      {isLeftOver && <SettingsNote>{t('Your last changes were not saved')}</SettingsNote>}
      <TypedField
        prose
        label={t('Name')}
        placeholder={t('e.g. Daily briefing')}
        maxLength={160}
        returnKeyType="done"
        value={form.name}
        onChangeText={name => onChange({ name })}
      />
      <TypedField
        prose
        lines={4}
        label={t('Instructions')}
        placeholder={t('Describe what this task should do on each run…')}
        value={form.prompt}
        onChangeText={prompt => onChange({ prompt })}
      />
      <Section title={t('Trigger')}>
        <WhenFields {...part} hasTitles />
      </Section>
      <SettingsCard>
        <SettingsRow
          label={t('Advanced settings')}
          value={targetName}
          onPress={() => {
            haptics.selection()
            onAdvanced()
          }}
        />
      </SettingsCard>
      {problem && <SettingsNote>{problem}</SettingsNote>}
    </>
  )
}
