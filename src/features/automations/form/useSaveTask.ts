// Saves a form, after the user agreed to what is risky about it, and what he changes in it meanwhile.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useLayoutEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { PERMISSION_MODES } from '@/features/sessions/choice/accessModes'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { saveNewest } from '@/features/sessions/saveNewest'
import { type TextKey, t } from '@/i18n'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import { deliveryAfter } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { anything, entries } from '@/tarn/shapes/shapes'
import { holds } from '@/tarn/structuralEqual'
import { useAsShown } from '@/ui/consent/useAsShown'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { leaveIfAsked } from '@/ui/forms/mayDiscard'
import { useFromPage } from '@/ui/navigation/useFromPage'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { accessOf } from '../task/taskWords'
import type { FormChanges } from './changesShape'
import { changesOf, formProblem, newRisks, type TaskRisk } from './savedTask'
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

const wishesShape = entries(anything)

/**
 * `name` is that of the form, and `task` the one that it is about; absent for a new one. What waits to leave goes with the
 * form.
 */
export function useSaveTask(
  name: string,
  failureTitle: string,
  onSaved: () => void,
  task?: AutomationTask | null,
  isOpen = true,
) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const fromPage = useFromPage()
  /** A new task that the computer may have made: changed meanwhile, it is still the same task. */
  const tried = useRef<TaskSaveInput | null>(null)
  /** One that was made while the form stays: the user had gone on, or not all of it could be saved. */
  const made = useRef<TaskForm>(undefined)
  /** What the computer was told of a new one: the app may end before it hears that it is there. */
  const [, told] = useKeptWhileOpen(`${name}:told`, wishesShape, isOpen)
  const saving = useRef<FormChanges>(undefined)
  /** What stood in the form when the user left it. */
  const left = useRef<Partial<TaskForm> | null>(null)
  // A form is emptied as it closes: this comes before it.
  useLayoutEffect(() => {
    if (!isOpen) return
    left.current = null
    return () => {
      left.current = saving.current?.touched() ?? {}
    }
  }, [isOpen])
  const [refusals, setRefusals] = useState(0)
  const read = useAsShown(task ?? null, String(refusals))

  /** `fresh` is the form as the task has it. */
  const save = async (changes: FormChanges, fresh: TaskForm) => {
    const goOn = fromPage()
    saving.current = changes
    let known = made.current ?? fresh
    let saved: AutomationTask | null = null
    const own = new Set<string>()

    const send = async (input: TaskSaveInput, isNewest: () => boolean) => {
      for (const name of Object.keys(input)) own.add(name === 'model' ? 'modelSelection' : name)
      const isWanted = () => isNewest() && (!left.current || saved !== null)
      tried.current = null
      const { model: _, ...wishes } = input
      if (!task) told.write({ ...told.read(), ...wishes })
      try {
        saved = await command('automations.save', { ...input, isWanted })
      } catch (failure) {
        if (!input.id) {
          if (deliveryAfter(failure) === 'unsure') tried.current = input
          else told.write(null)
        }
        throw failure
      }
      known = formFromTask(saved, '')
      if (!task) made.current = known
    }
    /** Whoever has written another order since wants another task. */
    const findMade = async ({ prompt }: TaskForm) => {
      const wishes = told.read()
      if (known.id || tried.current || !wishes) return
      const { tasks } = await command('automations.list', {})
      const there = tasks.find(each => holds(each, { ...wishes, prompt }))
      if (there) made.current = known = formFromTask(there, '')
    }
    /** The form follows its task, whose order may be out of sight while its rights are set. */
    const withSeen = (input: TaskSaveInput): TaskSaveInput => {
      const now = saved ?? task
      if (!input.id || !task || !now) return input
      const givesRights = 'runtimeMode' in input || 'worktreeMode' in input
      if (!read || !givesRights) return { ...input, seen: now }
      const ofUser = Object.entries(now).filter(([name]) => name in input || own.has(name))
      return { ...input, seen: { ...read, ...Object.fromEntries(ofUser) } }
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
      changes.leave(touched)
      await findMade(form)
      if (!known.id && tried.current) await send(tried.current, () => true)
      const input = changesOf(shownWith(touched), known)
      if (input) await send(withSeen(input), isNewest)
      if (!left.current) changes.arrive(touched)
      return true
    }
    const takeBack = async () => {
      const rights = saved && left.current && takenBack(known, left.current)
      if (!rights) return
      await command('automations.save', { id: known.id!, ...rights }).catch(() =>
        tell(t('Only half done'), t('The task still has the rights that you took back. Change it again.')),
      )
    }
    await run(
      failure => {
        if (left.current && !saved && deliveryAfter(failure) === 'not sent') return
        if (failure instanceof ChangedSince) setRefusals(refusals + 1)
        tell(failureTitle, failure)
      },
      async () => {
        try {
          const isSaved = await saveNewest(() => (left.current ? null : changes.touched()), saveOnce)
          if (isSaved && !leaveIfAsked()) goOn(onSaved)
        } finally {
          changes.leave(null)
          await takeBack()
        }
      },
    )
  }
  return { saving: busy, save }
}
