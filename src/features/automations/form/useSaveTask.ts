// Saves a form, after the user agreed to what is risky about it, and what he changes in it meanwhile.
//
// A task that is there gets what was changed of it. What asks for a new one stays with the form from before it first leaves:
//
//   with the form            the task                   "Create" asks for
//   nothing                  never left, or refused     what stands in the form
//   a request                may be there               exactly the same again, then what was changed since
//   a request and its task   is there                   what was changed since
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { PERMISSION_MODES } from '@/features/sessions/choice/accessModes'
import { resolveConflicts } from '@/features/sessions/conflicts'
import { saveUntilUnchanged } from '@/features/sessions/saveUntilUnchanged'
import { type TextKey, t } from '@/i18n'
import { ChangedSinceSeenError } from '@/tarn/adapter/expectUnchanged'
import { deliveryStatus } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { useFrozenValue } from '@/ui/consent/useFrozenValue'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { confirmPendingDiscard } from '@/ui/forms/confirmDiscard'
import { useNavigationGuard } from '@/ui/navigation/useNavigationGuard'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { toPermissionMode } from '../task/taskWords'
import type { TaskFormDraft } from './taskDraft'
import { type NewTaskRequest, TASK_TEXT_FIELD_TITLES } from './taskEdits'
import { formFromTask, type TaskForm } from './taskForm'
import {
  changedFieldsToSaveRequest,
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
 * Whoever leaves a form while it is being saved discards what he changed since. Only rights that he took back must not
 * come with the task.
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

/** `task` is the one that the form is about; absent for a new one. What waits to leave goes with the form. */
export function useSaveTask(
  draft: TaskFormDraft,
  failureTitle: string,
  onSaved: () => void,
  task?: AutomationTask | null,
) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const guardPageNavigation = useNavigationGuard()
  const [rejectionCount, setRejectionCount] = useState(0)
  const shownTask = useFrozenValue(task ?? null, String(rejectionCount))

  const save = async () => {
    const touched = () => draft.snapshot().edits.touched
    // What was made of a new one while it stayed open is the user's own.
    if (draft.snapshot().fresh.id)
      await resolveConflicts(draft, draft.snapshot().fresh, TASK_TEXT_FIELD_TITLES)
    const ifStillHere = guardPageNavigation()
    const { fresh } = draft.snapshot()
    const createdTask = draft.request?.made
    let known = createdTask ? formFromTask(createdTask, '') : fresh
    let saved: AutomationTask | null = null
    const setByUser = new Set<string>()

    /** The form follows its task, whose order may be out of sight while its rights are set. */
    const addSeenTask = (input: TaskSaveInput): TaskSaveInput => {
      if (!input.id || !task) return input
      for (const name of Object.keys(input)) setByUser.add(name === 'model' ? 'modelSelection' : name)
      const currentTask = saved ?? task
      if (!shownTask || !('runtimeMode' in input || 'worktreeMode' in input))
        return { ...input, seen: currentTask }
      const valuesSetByUser = Object.entries(currentTask).filter(([name]) => setByUser.has(name))
      return { ...input, seen: { ...shownTask, ...Object.fromEntries(valuesSetByUser) } }
    }
    const send = async (input: TaskSaveInput, isNewest: () => boolean, askedAt?: number) => {
      const isWanted = () => isNewest() && (draft.isOpen || saved !== null)
      saved = await command('automations.save', { ...addSeenTask(input), isWanted, askedAt })
      known = formFromTask(saved, '')
      if (draft.request) draft.rememberNewTaskRequest({ ...draft.request, made: saved })
    }
    const sendNewTask = async (request: NewTaskRequest, isNewest: () => boolean) => {
      const isRepeated = request === draft.request
      draft.rememberNewTaskRequest(request)
      try {
        await send(request.input, isNewest, isRepeated ? request.askedAt : undefined)
      } catch (failure) {
        const delivery = deliveryStatus(failure)
        if (delivery === 'refused' || (delivery === 'not sent' && !isRepeated))
          draft.rememberNewTaskRequest(null)
        throw failure
      }
    }
    /** A new task may be there already: what was changed back to how its form began is a change of it, too. */
    const formWith = (touched: Partial<TaskForm>): TaskForm => {
      // The form has no switch: it may have been turned off at the computer since.
      const { acknowledgedRisks, originalWatch, enabled } = known
      const initialForm = { ...fresh, acknowledgedRisks, originalWatch, enabled }
      return { ...known, ...(!fresh.id && initialForm), ...touched }
    }
    const saveOnce = async (touched: Partial<TaskForm>, isNewest: () => boolean) => {
      const form = formWith(touched)
      const problem = formProblem(form)
      if (problem) tell(problem)
      if (problem || !(await confirmTaskRisks(form))) return false
      draft.setEditsInFlight(touched)
      const { request } = draft
      if (request && !request.made)
        await sendNewTask(request, isNewest).catch(failure => {
          // It was never made, and something else may stand in the form by now.
          if (deliveryStatus(failure) !== 'refused') throw failure
        })
      const input = changedFieldsToSaveRequest(formWith(touched), known)
      if (input?.id) await send(input, isNewest)
      else if (input) await sendNewTask({ askedAt: Date.now(), input }, isNewest)
      draft.removeSavedEdits(touched)
      return true
    }
    const revokePermissions = async () => {
      const revoked = saved && !draft.isOpen && revokedPermissions(known, touched())
      if (!revoked) return
      await command('automations.save', { id: known.id!, ...revoked }).catch(() =>
        tell(
          t('Some changes weren’t saved'),
          t('The task still has the permissions you removed. Open the task and remove them again.'),
        ),
      )
    }
    await run(
      failure => {
        if (!draft.isOpen && !saved && deliveryStatus(failure) === 'not sent') return
        if (failure instanceof ChangedSinceSeenError) setRejectionCount(rejectionCount + 1)
        tell(failureTitle, failure)
      },
      async () => {
        try {
          const isSaved = await saveUntilUnchanged(() => (draft.isOpen ? touched() : null), saveOnce)
          if (isSaved && !confirmPendingDiscard()) ifStillHere(onSaved)
        } finally {
          draft.setEditsInFlight(null)
          await revokePermissions()
        }
      },
    )
  }
  return { saving: busy, save }
}
