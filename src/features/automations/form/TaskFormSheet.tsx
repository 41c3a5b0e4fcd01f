// Sheet for creating or editing a scheduled task. It can open over any screen.
import { useState } from 'react'
import { useT } from '@/i18n'
import { Section } from '@/ui/choices/Section'
import { confirmDiscard, useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { DeferredChangeFormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { Choices } from './Choices'
import { RunSettingsRows } from './RunSettingsRows'
import {
  findTaskFormErrorExceptCron,
  type TaskFormSectionProps,
  TaskTriggerFields,
} from './TaskTriggerFields'
import { useOwnDraft } from './taskDraft'
import { TASK_FIELD_TITLES, type TaskOptionField } from './taskFields'
import { useSaveTask } from './useSaveTask'
import { useTaskFormChoices } from './useTaskFormChoices'
import { type UneditedTaskFormOptions, useUneditedTaskForm } from './useUneditedTaskForm'

/**
 * Holds the whole task form in one sheet, with its own small navigation between the main page, the
 * advanced settings and the lists of options. `TaskFormSheet` decides when a new form is mounted.
 * `TaskFormContent` owns the draft, the current page and saving, and the views inside it only read
 * the form and report changes. All changes go to the draft, so they survive a switch between
 * pages. The parent controls `open`, and each way out ends in `onClose`.
 */
interface TaskFormSheetProps extends UneditedTaskFormOptions {
  open: boolean
  onClose: () => void
}

export function TaskFormSheet(props: TaskFormSheetProps) {
  const { open } = props
  // Mount a new form each time the sheet opens, so that nothing carries over from the previous one.
  const [openState, setOpenState] = useState({ count: 0, open })
  // Setting state while rendering makes React render this component again before its children, so
  // they don't appear with an old key. The comparison ends the loop. The count rises only on
  // opening: starting closed it is 0, then 1 when opened, still 1 when closed and 2 when opened
  // again. The old form therefore stays mounted while the sheet closes.
  if (openState.open !== open) setOpenState({ count: openState.count + (open ? 1 : 0), open })
  return (
    <MountOnFirstOpen open={open}>
      {() => <TaskFormContent key={openState.count} {...props} />}
    </MountOnFirstOpen>
  )
}

/**
 * An option list can be opened from the main page or from the advanced settings, so it remembers
 * where to return. For example, `{ at: 'pick', field: 'model', from: { at: 'advanced' } }` goes
 * back to the advanced settings and from there to the main page.
 */
type FormPage = { at: 'main' } | { at: 'advanced' } | { at: 'pick'; field: TaskOptionField; from: FormPage }
const MAIN_PAGE: FormPage = { at: 'main' }

function TaskFormContent({ open, onClose, task, template, tarnbotId }: TaskFormSheetProps) {
  const t = useT()
  const fresh = useUneditedTaskForm({ task, template, tarnbotId })
  // Identifies the draft with the user's changes. Computed only once, because the task may be deleted while the form is
  // open.
  const [draftName] = useState(() => [task?.id, template?.id, tarnbotId].map(id => id ?? '').join(':'))
  // Each id keeps its position in the name, even if the others are missing: task "7" gives
  // `task:7::`, and template "7" gives `task::7:`. The two therefore don't share a draft.
  const { draft, form, hasEdits, isRestored } = useOwnDraft(`task:${draftName}`, fresh, open)
  const choices = useTaskFormChoices(form, task)
  // Belongs to the mounted form, so a sheet that is opened again starts on the main page.
  const [page, setPage] = useState<FormPage>(MAIN_PAGE)
  // Calls `onClose` and not `leave`, which could still see the form as unsaved at this moment and
  // ask about changes that have just been saved.
  const onSaved = () => {
    haptics.success()
    onClose()
  }
  const { saving, save } = useSaveTask(draft, t('Could not save scheduled task'), onSaved, task)
  // Don't ask about unsaved changes while the sheet is closing: it still shows the values that were just discarded.
  const hasUnsavedInput = open && (hasEdits || saving)
  // A running save counts as unsaved as well, because it can still fail and the input would then
  // be needed.
  useUnsavedInput(hasUnsavedInput)
  /** A tap outside the sheet must not discard the user's changes without asking. "Cancel" discards them right away. */
  const leave = async () => {
    // The sheet stays open while the question is shown, because only the parent can change `open`.
    if (await confirmDiscard(hasUnsavedInput)) onClose()
  }
  const title =
    page.at === 'pick'
      ? t(TASK_FIELD_TITLES[page.field])
      : page.at === 'advanced'
        ? t('Advanced settings')
        : form.id
          ? t('Edit scheduled task')
          : t('New scheduled task')
  // Kept separate from the visible label, which changes to "Saving…", so that the button keeps its
  // accessible name during a save.
  const saveLabel = form.id ? t('Save') : t('Create')
  const formPartProps: TaskFormSectionProps = {
    form,
    onChange: draft.change,
    // The current page is stored as `from`, so the back button and a choice both return to it.
    onPick: field => setPage({ at: 'pick', field, from: page }),
  }
  // The scroll view's key changes with the page, and for option lists with the field. Each page
  // therefore gets a new scroll view that starts at the top, instead of taking over the position
  // of the previous one.
  return (
    <BottomSheet
      open={open}
      onClose={() => void leave()}
      title={title}
      maxHeight="90%"
      // Fixed height, because the pages of the form differ in length and the sheet would jump.
      style={{ height: '90%' }}
      headerLeft={
        page.at === 'main' ? (
          <PillButton variant="link" label={t('Cancel')} onPress={onClose} />
        ) : (
          <BackOrCloseButton back onPress={() => setPage(page.at === 'pick' ? page.from : MAIN_PAGE)} />
        )
      }
      headerRight={
        page.at === 'main' && (
          <PillButton
            variant="strong"
            label={saving ? t('Saving…') : saveLabel}
            accessibilityLabel={saveLabel}
            disabled={saving}
            onPress={() => void save()}
          />
        )
      }
      testID="task-form-sheet"
    >
      <KeyboardAvoidScroll
        key={page.at === 'pick' ? page.field : page.at}
        style={sheetContentStyles.scroll}
        contentContainerStyle={sheetContentStyles.page}
      >
        {page.at === 'main' && (
          <MainView
            {...formPartProps}
            isRestored={isRestored}
            targetName={choices.targets.find(({ id }) => id === form.projectId)?.name ?? ''}
            onAdvanced={() => setPage({ at: 'advanced' })}
          />
        )}
        {page.at === 'advanced' && <RunSettingsRows {...formPartProps} choices={choices} showsTimezone />}
        {page.at === 'pick' && (
          <Choices
            field={page.field}
            form={form}
            choices={choices}
            onChoose={choice => {
              // The draft receives the choice before the page changes. A tap on the selected
              // option passes an empty change, which leaves the form as it is but still leads
              // back.
              draft.change(choice)
              setPage(page.from)
            }}
          />
        )}
      </KeyboardAvoidScroll>
    </BottomSheet>
  )
}

interface MainViewProps extends TaskFormSectionProps {
  /**
   * Empty if no target matches the form's project. The row for the advanced settings then shows no
   * name.
   */
  targetName: string
  /** True if the form of an existing task contains unsaved changes from before the app was restarted. */
  isRestored: boolean
  onAdvanced: () => void
}

/**
 * `part` holds the props shared by the sections of the form. They are passed on together to
 * `TaskTriggerFields`, while the other three are only for this page.
 */
function MainView({ targetName, isRestored, onAdvanced, ...part }: MainViewProps) {
  const t = useT()
  const { form, onChange } = part
  // Shown as a hint below the fields. It doesn't disable the save button in the header, and
  // problems with a cron expression appear in the editor's preview instead.
  const problem = findTaskFormErrorExceptCron(form)
  return (
    <>
      {isRestored && <SettingsNote>{t('Your last changes were not saved')}</SettingsNote>}
      <DeferredChangeFormField
        prose
        label={t('Name')}
        placeholder={t('e.g. Daily briefing')}
        maxLength={160}
        returnKeyType="done"
        value={form.name}
        onChangeText={name => onChange({ name })}
      />
      <DeferredChangeFormField
        prose
        lines={4}
        label={t('Instructions')}
        placeholder={t('Describe what this task should do on each run…')}
        value={form.prompt}
        onChangeText={prompt => onChange({ prompt })}
      />
      <Section title={t('Trigger')}>
        <TaskTriggerFields {...part} showsFieldTitles />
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
