// Saves a task's form after the user has confirmed its risks, including what the user changes in the meantime.
//
// An existing task only receives the changed fields. The request for a new task is stored with the form before it is
// sent, so that repeating it after a lost connection doesn't create a second task. What "Create" sends depends on what
// is stored:
// - Nothing: the request was never sent or was rejected. Send the current form.
// - A request: the task may exist. Repeat exactly the same request, then send the changes since.
// - A request and its task: the task exists. Send only the changes since.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { PERMISSION_MODES } from '@/features/sessions/choice/agentAccessModes'
import { saveUntilUnchanged } from '@/features/sessions/saveUntilUnchanged'
import { resolveConflicts } from '@/features/sessions/textConflicts'
import { type TextKey, t } from '@/i18n'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import type { TaskSaveInput } from '@/tarn/methods/automationMethods'
import { useFrozenValue } from '@/ui/consent/useFrozenValue'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { acceptDiscardDialogIfOpen } from '@/ui/forms/confirmDiscard'
import { useGuardFormNavigation } from '@/ui/navigation/useGuardFormNavigation'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { toPermissionMode } from '../task/taskTexts'
import type { TaskFormDraft } from './taskDraft'
import { type NewTaskRequest, TASK_TEXT_FIELD_TITLES } from './taskEdits'
import { formFromTask, type TaskForm } from './taskForm'
import {
  buildSaveInputForChanges,
  findRisksToConfirm,
  formProblem,
  type TaskPermissionRisk,
} from './taskSaveInput'

const QUESTION_BY_RISK: Readonly<Record<TaskPermissionRisk, { title: TextKey; message: TextKey }>> = {
  'full-access': {
    title: 'Run with full access?',
    message: 'Scheduled runs will make changes without asking first.',
  },
  'local-checkout': {
    title: 'Work in the project folder?',
    message: 'Scheduled runs may edit the files you are working on.',
  },
}

export async function confirmTaskRisks(form: TaskForm): Promise<boolean> {
  for (const risk of findRisksToConfirm(form)) {
    const { title, message } = QUESTION_BY_RISK[risk]
    if (!(await ask({ title: t(title), message: t(message), confirm: t('Allow') }))) return false
  }
  return true
}

/**
 * Returns the changes that revoke permissions. They are saved even if the user closes the form during a save, which
 * discards all other new changes.
 */
function revokedPermissions(saved: TaskForm, currentEdits: Partial<TaskForm>): Partial<TaskForm> | null {
  const { runtimeMode = saved.runtimeMode, worktreeMode = saved.worktreeMode } = currentEdits
  const permissionLevel = (mode: string) => PERMISSION_MODES.indexOf(toPermissionMode(mode))
  const revoked = {
    ...(permissionLevel(runtimeMode) < permissionLevel(saved.runtimeMode) && { runtimeMode }),
    ...(worktreeMode !== 'local' && saved.worktreeMode === 'local' && { worktreeMode }),
  }
  return Object.keys(revoked).length > 0 ? revoked : null
}

/**
 * `task` is the task that the form edits, or absent for a new one. A request that is still waiting for a connection is
 * cancelled when the form closes.
 */
export function useSaveTask(
  draft: TaskFormDraft,
  failureTitle: string,
  onSaved: () => void,
  task?: AutomationTask | null,
) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const guardPageNavigation = useGuardFormNavigation()
  const [rejectionCount, setRejectionCount] = useState(0)
  const shownTask = useFrozenValue(task ?? null, String(rejectionCount))

  const save = async () => {
    const currentEdits = () => draft.snapshot().edits.touched
    // A new task has no conflicts, because all its values come from this user.
    if (draft.snapshot().fresh.id)
      await resolveConflicts(draft, draft.snapshot().fresh, TASK_TEXT_FIELD_TITLES)
    const ifStillHere = guardPageNavigation()
    const { fresh } = draft.snapshot()
    const createdTask = draft.newTaskRequest?.made
    let baseForm = createdTask ? formFromTask(createdTask, '') : fresh
    let savedTask: AutomationTask | null = null
    const fieldsSetByUser = new Set<string>()

    /**
     * Adds the task as the user saw it, so that the computer rejects the change if the task is different by now. For a
     * change of permissions, this is the task as it was when the form opened, because the prompt may be out of view.
     */
    const addSeenTask = (input: TaskSaveInput): TaskSaveInput => {
      if (!input.id || !task) return input
      for (const name of Object.keys(input)) fieldsSetByUser.add(name === 'model' ? 'modelSelection' : name)
      const currentTask = savedTask ?? task
      if (!shownTask || !('runtimeMode' in input || 'worktreeMode' in input))
        return { ...input, seen: currentTask }
      const valuesSetByUser = Object.entries(currentTask).filter(([name]) => fieldsSetByUser.has(name))
      return { ...input, seen: { ...shownTask, ...Object.fromEntries(valuesSetByUser) } }
    }
    const send = async (input: TaskSaveInput, isNewest: () => boolean, askedAt?: number) => {
      const isWanted = () => isNewest() && (draft.isFormOpen || savedTask !== null)
      savedTask = await command('automations.save', { ...addSeenTask(input), isWanted, askedAt })
      baseForm = formFromTask(savedTask, '')
      if (draft.newTaskRequest) draft.storeNewTaskRequest({ ...draft.newTaskRequest, made: savedTask })
    }
    const sendNewTask = async (request: NewTaskRequest, isNewest: () => boolean) => {
      const isRepeated = request === draft.newTaskRequest
      draft.storeNewTaskRequest(request)
      try {
        await send(request.input, isNewest, isRepeated ? request.askedAt : undefined)
      } catch (failure) {
        const delivery = deliveryStatus(failure)
        if (delivery === 'refused' || (delivery === 'not sent' && !isRepeated))
          draft.storeNewTaskRequest(null)
        throw failure
      }
    }
    /**
     * Returns the complete form with these changes. For a new task, it starts from the defaults, so that a value that
     * was changed back to its default is sent, too.
     */
    const formWith = (touched: Partial<TaskForm>): TaskForm => {
      // The form has no switch for `enabled`, and the task may have been turned off at the computer since.
      const { acknowledgedRisks, originalWatch, enabled } = baseForm
      const initialForm = { ...fresh, acknowledgedRisks, originalWatch, enabled }
      return { ...baseForm, ...(!fresh.id && initialForm), ...touched }
    }
    const saveOnce = async (touched: Partial<TaskForm>, isNewest: () => boolean) => {
      const form = formWith(touched)
      const problem = formProblem(form)
      if (problem) tell(problem)
      if (problem || !(await confirmTaskRisks(form))) return false
      draft.setEditsInFlight(touched)
      const { newTaskRequest } = draft
      if (newTaskRequest && !newTaskRequest.made)
        await sendNewTask(newTaskRequest, isNewest).catch(failure => {
          // The rejected request created no task. Continue with a new request, because the form may contain other
          // values by now.
          if (deliveryStatus(failure) !== 'refused') throw failure
        })
      const input = buildSaveInputForChanges(formWith(touched), baseForm)
      if (input?.id) await send(input, isNewest)
      else if (input) await sendNewTask({ askedAt: Date.now(), input }, isNewest)
      draft.rebaseOnSavedEdits(touched)
      return true
    }
    const revokePermissions = async () => {
      const revoked = savedTask && !draft.isFormOpen && revokedPermissions(baseForm, currentEdits())
      if (!revoked) return
      await command('automations.save', { id: baseForm.id!, ...revoked }).catch(() =>
        tell(
          t('Some changes weren’t saved'),
          t('The task still has the permissions you removed. Open the task and remove them again.'),
        ),
      )
    }
    await run(
      failure => {
        if (!draft.isFormOpen && !savedTask && deliveryStatus(failure) === 'not sent') return
        if (failure instanceof ChangedOnComputerError) setRejectionCount(rejectionCount + 1)
        tell(failureTitle, failure)
      },
      async () => {
        try {
          const isSaved = await saveUntilUnchanged(() => (draft.isFormOpen ? currentEdits() : null), saveOnce)
          if (isSaved && !acceptDiscardDialogIfOpen()) ifStillHere(onSaved)
        } finally {
          draft.setEditsInFlight(null)
          await revokePermissions()
        }
      },
    )
  }
  return { saving: busy, save }
}
