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
import { untilChosen } from '@/features/sessions/overtaken'
import { saveNewest } from '@/features/sessions/saveNewest'
import { type TextKey, t } from '@/i18n'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import { deliveryAfter } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { useAsShown } from '@/ui/consent/useAsShown'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { leaveIfAsked } from '@/ui/forms/mayDiscard'
import { useFromPage } from '@/ui/navigation/useFromPage'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { accessOf } from '../task/taskWords'
import { type TaskRequest, TYPED_TITLES } from './changesShape'
import { changesOf, formProblem, newRisks, type TaskRisk } from './savedTask'
import type { TaskDraft } from './taskDraft'
import { formFromTask, type TaskForm } from './taskForm'

const QUESTIONS: Readonly<Record<TaskRisk, { title: TextKey; message: TextKey }>> = {
  'full-access': {
    title: 'Run with full access?',
    message: 'Scheduled runs will make changes without asking first.',
  },
  'local-checkout': {
    title: 'Work in the project folder?',
    message: 'Scheduled runs may edit the files you are working on.',
  },
}

export async function userAgrees(form: TaskForm): Promise<boolean> {
  for (const risk of newRisks(form)) {
    const { title, message } = QUESTIONS[risk]
    if (!(await ask({ title: t(title), message: t(message), confirm: t('Allow') }))) return false
  }
  return true
}

/**
 * Whoever leaves a form while it is being saved discards what he changed since. Only rights that he took back must not
 * come with the task.
 */
function takenBack(saved: TaskForm, left: Partial<TaskForm>): Partial<TaskForm> | null {
  const { runtimeMode = saved.runtimeMode, worktreeMode = saved.worktreeMode } = left
  const power = (mode: string) => PERMISSION_MODES.indexOf(accessOf(mode))
  const rights = {
    ...(power(runtimeMode) < power(saved.runtimeMode) && { runtimeMode }),
    ...(worktreeMode !== 'local' && saved.worktreeMode === 'local' && { worktreeMode }),
  }
  return Object.keys(rights).length > 0 ? rights : null
}

/** `task` is the one that the form is about; absent for a new one. What waits to leave goes with the form. */
export function useSaveTask(
  draft: TaskDraft,
  failureTitle: string,
  onSaved: () => void,
  task?: AutomationTask | null,
) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const fromPage = useFromPage()
  const [refusals, setRefusals] = useState(0)
  const shown = useAsShown(task ?? null, String(refusals))

  const save = async () => {
    const touched = () => draft.snapshot().edits.touched
    // What was made of a new one while it stayed open is the user's own.
    if (draft.snapshot().fresh.id) await untilChosen(draft, draft.snapshot().fresh, TYPED_TITLES)
    const goOn = fromPage()
    const { fresh } = draft.snapshot()
    const made = draft.request?.made
    let known = made ? formFromTask(made, '') : fresh
    let saved: AutomationTask | null = null
    const setByUser = new Set<string>()

    /** The form follows its task, whose order may be out of sight while its rights are set. */
    const withSeen = (input: TaskSaveInput): TaskSaveInput => {
      if (!input.id || !task) return input
      for (const name of Object.keys(input)) setByUser.add(name === 'model' ? 'modelSelection' : name)
      const now = saved ?? task
      if (!shown || !('runtimeMode' in input || 'worktreeMode' in input)) return { ...input, seen: now }
      const own = Object.entries(now).filter(([name]) => setByUser.has(name))
      return { ...input, seen: { ...shown, ...Object.fromEntries(own) } }
    }
    const send = async (input: TaskSaveInput, isNewest: () => boolean, askedAt?: number) => {
      const isWanted = () => isNewest() && (draft.isOpen || saved !== null)
      saved = await command('automations.save', { ...withSeen(input), isWanted, askedAt })
      known = formFromTask(saved, '')
      if (draft.request) draft.keepRequest({ ...draft.request, made: saved })
    }
    const make = async (request: TaskRequest, isNewest: () => boolean) => {
      const isRepeated = request === draft.request
      draft.keepRequest(request)
      try {
        await send(request.input, isNewest, isRepeated ? request.askedAt : undefined)
      } catch (failure) {
        const delivery = deliveryAfter(failure)
        if (delivery === 'refused' || (delivery === 'not sent' && !isRepeated)) draft.keepRequest(null)
        throw failure
      }
    }
    /** A new task may be there already: what was changed back to how its form began is a change of it, too. */
    const shownWith = (touched: Partial<TaskForm>): TaskForm => {
      // The form has no switch: it may have been turned off at the computer since.
      const { acknowledgedRisks, originalWatch, enabled } = known
      const begun = { ...fresh, acknowledgedRisks, originalWatch, enabled }
      return { ...known, ...(!fresh.id && begun), ...touched }
    }
    const saveOnce = async (touched: Partial<TaskForm>, isNewest: () => boolean) => {
      const form = shownWith(touched)
      const problem = formProblem(form)
      if (problem) tell(problem)
      if (problem || !(await userAgrees(form))) return false
      draft.leave(touched)
      const { request } = draft
      if (request && !request.made)
        await make(request, isNewest).catch(failure => {
          // It was never made, and something else may stand in the form by now.
          if (deliveryAfter(failure) !== 'refused') throw failure
        })
      const input = changesOf(shownWith(touched), known)
      if (input?.id) await send(input, isNewest)
      else if (input) await make({ askedAt: Date.now(), input }, isNewest)
      draft.arrive(touched)
      return true
    }
    const takeBack = async () => {
      const rights = saved && !draft.isOpen && takenBack(known, touched())
      if (!rights) return
      await command('automations.save', { id: known.id!, ...rights }).catch(() =>
        tell(
          t('Some changes weren’t saved'),
          t('The task still has the permissions you removed. Open the task and remove them again.'),
        ),
      )
    }
    await run(
      failure => {
        if (!draft.isOpen && !saved && deliveryAfter(failure) === 'not sent') return
        if (failure instanceof ChangedSince) setRefusals(refusals + 1)
        tell(failureTitle, failure)
      },
      async () => {
        try {
          const isSaved = await saveNewest(() => (draft.isOpen ? touched() : null), saveOnce)
          if (isSaved && !leaveIfAsked()) goOn(onSaved)
        } finally {
          draft.leave(null)
          await takeBack()
        }
      },
    )
  }
  return { saving: busy, save }
}
