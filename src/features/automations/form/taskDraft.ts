// The form that the edit page and its lists of options share: one for the whole app.
import { useSyncExternalStore } from 'react'
import type { KeptValue } from '@/features/sessions/keptFields'
import { createListeners } from '@/ui/listeners'
import type { TaskForm } from './taskForm'

interface Draft {
  /** Compared by identity. */
  owner: object
  /** What the task is by itself, and what the user made of it. */
  fresh: TaskForm
  changes: Partial<TaskForm>
  form: TaskForm
  kept: KeptChanges | null
}

/** Where the changes stay as long as the page is open. */
type KeptChanges = KeptValue<Partial<TaskForm>>

let draft: Draft | null = null
const listeners = createListeners()

function become(next: Draft): void {
  draft = next
  listeners.notify()
}

/** Replaces whatever another page left. */
export function startDraft(fresh: TaskForm, owner: object, kept: KeptChanges | null = null): void {
  const changes = kept?.read() ?? {}
  become({ owner, fresh, changes, form: { ...fresh, ...changes }, kept })
}

/** For a task that changed meanwhile: what the user set stays. Nothing happens to another page's draft. */
export function refreshDraft(fresh: TaskForm, owner: object): void {
  if (draft?.owner !== owner || draft.fresh === fresh) return
  become({ ...draft, fresh, form: { ...fresh, ...draft.changes } })
}

export function changeDraft(change: Partial<TaskForm>): void {
  if (!draft) return
  const changes = { ...draft.changes, ...change }
  draft.kept?.write(changes)
  become({ ...draft, changes, form: { ...draft.fresh, ...changes } })
}

const current = () => draft?.form ?? null

/** Whoever owns it. */
export const useDraft = (): TaskForm | null => useSyncExternalStore(listeners.subscribe, current, current)

export function useOwnDraft(owner: object): TaskForm | null {
  const own = () => (draft?.owner === owner ? draft.form : null)
  return useSyncExternalStore(listeners.subscribe, own, own)
}
