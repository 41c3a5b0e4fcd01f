// The sheet that makes a scheduled task or changes one, over whatever screen asked for it.
import { useState } from 'react'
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
import { TASK_FIELD_TITLES, type TaskField } from './fields'
import { HowRows } from './HowRows'
import { useOwnDraft } from './taskDraft'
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
  const { draft, form, isWritten, isLeftOver } = useOwnDraft(`task:${about}`, fresh, open)
  const around = useFormSurroundings(form, task)
  const [view, setView] = useState<Page>(MAIN)
  const onSaved = () => {
    haptics.success()
    onClose()
  }
  const { saving, save } = useSaveTask(draft, t('Could not save scheduled task'), onSaved, task)
  // While it closes, it shows what is gone.
  const isAsked = open && (isWritten || saving)
  useWritten(isAsked)
  /** A touch beside the sheet must not cost what was written; "Cancel" says it plainly. */
  const leave = async () => {
    if (await mayDiscard(isAsked)) onClose()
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
    onChange: draft.change,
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
            onPress={() => void save()}
          />
        )
      }
      testID="task-form-sheet"
    >
      <KeyboardAvoidScroll
        key={view.at === 'pick' ? view.field : view.at}
        style={sheetContent.scroll}
        contentContainerStyle={sheetContent.page}
      >
        {view.at === 'main' && (
          <MainView
            {...part}
            isLeftOver={isLeftOver}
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
              draft.change(choice)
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
