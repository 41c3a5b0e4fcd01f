// Saves a form, after the user agreed to what is risky about it.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { type TextKey, t } from '@/i18n'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import { deliveryAfter } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { structuralEqual } from '@/tarn/structuralEqual'
import { useAsShown } from '@/ui/consent/useAsShown'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { fromHere } from '@/ui/navigation/fromHere'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { changesOf, formProblem, newRisks, type TaskRisk } from './savedTask'
import type { TaskForm } from './taskForm'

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

/** `task` is the one whose form it is. Absent for a new one. What waits to leave goes with the form. */
export function useSaveTask(
  failureTitle: string,
  onSaved: () => void,
  task?: AutomationTask | null,
  isOpen = true,
) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  /** A new task that the computer may have made: changed meanwhile, it is still the same task. */
  const tried = useRef<TaskSaveInput | null>(null)
  /** One that was made while the user had gone on: the form is still there when he comes back. */
  const made = useRef<string>(undefined)
  const isThere = useRef(isOpen)
  useEffect(() => {
    isThere.current = isOpen
    return () => {
      isThere.current = false
    }
  }, [isOpen])
  const isWanted = () => isThere.current
  const [refusals, setRefusals] = useState(0)
  const read = useAsShown(task ?? null, String(refusals))

  const send = async (input: TaskSaveInput) => {
    const first = tried.current ?? input
    tried.current = null
    try {
      const { id } = await command('automations.save', { ...first, isWanted })
      made.current = id
      if (!structuralEqual(first, input)) await command('automations.save', { ...input, id, isWanted })
    } catch (failure) {
      if (!input.id && deliveryAfter(failure) === 'unsure') tried.current = first
      throw failure
    }
  }
  /** The form follows its task, whose order may be out of sight while its rights are set. */
  const seenFor = (input: TaskSaveInput) => {
    const givesRights = 'runtimeMode' in input || 'worktreeMode' in input
    if (!task || !read || !givesRights) return task
    const own = Object.entries(task).filter(([name]) => name in input)
    return { ...read, ...Object.fromEntries(own) }
  }
  /** `fresh` is the form as the task has it. */
  const save = async (form: TaskForm, fresh: TaskForm) => {
    const problem = formProblem(form)
    if (problem) return tell(problem)
    const goOn = fromHere()
    await run(
      failure => {
        if (!isWanted() && deliveryAfter(failure) === 'not sent') return
        if (failure instanceof ChangedSince) setRefusals(refusals + 1)
        tell(failureTitle, failure)
      },
      async () => {
        if (!(await userAgrees(form))) return
        const input = changesOf(form, fresh)
        const seen = input?.id ? seenFor(input) : null
        if (input?.id) await send({ ...input, ...(seen && { seen }) })
        else if (input) await send(made.current ? { ...input, id: made.current } : input)
        goOn(onSaved)
      },
    )
  }
  return { saving: busy, save }
}
