// The form that the edit page and its lists of options share: one for the whole app.
import { useSyncExternalStore } from 'react'
import { arrived, chosen, type Edits, NO_EDITS, overtaken } from '@/features/sessions/edits'
import type { KeptValue } from '@/features/sessions/keptFields'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import { changedForm, type FormChanges, leftOver, toKeep } from './changesShape'
import type { TaskForm } from './taskForm'

interface Draft {
  /** Compared by identity. */
  owner: object
  /** What the task is by itself, and what the user made of it. */
  fresh: TaskForm
  edits: Edits<TaskForm>
  form: TaskForm
  kept: KeptEdits | null
  /** What is being saved. */
  leaving?: Partial<TaskForm> | null
  /** Nobody has changed anything since it was opened: what it holds is of an earlier opening. */
  isUntouched: boolean
}

/** Where the changes stay as long as the page is open. */
type KeptEdits = KeptValue<Edits<TaskForm>>

let draft: Draft | null = null
const listeners = createListeners()

function become(next: Draft): void {
  draft = next
  listeners.notify()
}

function leftIn(kept: KeptEdits | null, edits: Edits<TaskForm>, fresh: TaskForm): Edits<TaskForm> {
  const left = leftOver(edits, fresh)
  if (!structuralEqual(left, edits)) kept?.write(toKeep(left))
  return left
}

/** Replaces whatever another page left. */
export function startDraft(fresh: TaskForm, owner: object, kept: KeptEdits | null = null): void {
  const edits = leftIn(kept, kept?.read() ?? NO_EDITS, fresh)
  become({ owner, fresh, edits, form: { ...fresh, ...edits.touched }, kept, isUntouched: true })
}

/**
 * For a task that changed meanwhile: what the user set stays. `left` is what is kept of it, which a browser may find only
 * after the page. Nothing happens to another page's draft.
 */
export function refreshDraft(fresh: TaskForm, owner: object, left: Edits<TaskForm> | null): void {
  if (draft?.owner !== owner) return
  const edits = draft.isUntouched ? leftIn(draft.kept, left ?? NO_EDITS, fresh) : draft.edits
  if (draft.fresh === fresh && structuralEqual(edits, draft.edits)) return
  become({ ...draft, fresh, edits, form: { ...fresh, ...edits.touched } })
}

function edit(change: (edits: Edits<TaskForm>, draft: Draft) => Edits<TaskForm>): void {
  if (!draft) return
  const edits = change(draft.edits, draft)
  draft.kept?.write(toKeep(edits))
  become({ ...draft, edits, form: { ...draft.fresh, ...edits.touched }, isUntouched: false })
}

export const changeDraft = (change: Partial<TaskForm>): void =>
  edit((edits, { fresh, leaving }) => changedForm(edits, change, fresh, leaving))

/** For who saves it: where its task has moved on, the user chooses. */
export const openDraft = {
  now: () => draft,
  overtaken: () => (draft ? overtaken(draft.edits, draft.fresh) : []),
  choose: (field: keyof TaskForm, isOwn: boolean) =>
    edit((edits, { fresh }) => chosen(edits, fresh, field, isOwn)),
}

/** The changes of the page whose draft it is now, whoever begins another one meanwhile. */
export function ownChanges(): FormChanges {
  const owner = draft?.owner
  let last: Partial<TaskForm> = {}
  return {
    touched() {
      if (draft?.owner === owner) last = draft?.edits.touched ?? last
      return last
    },
    leave(leaving) {
      if (draft?.owner === owner && draft) draft = { ...draft, leaving }
    },
    arrive(sent) {
      if (draft?.owner === owner) edit(edits => arrived(edits, sent))
    },
  }
}

const current = () => draft?.form ?? null

/** Whoever owns it. */
export const useDraft = (): TaskForm | null => useSyncExternalStore(listeners.subscribe, current, current)

export function useOwnDraft(owner: object): TaskForm | null {
  const own = () => (draft?.owner === owner ? draft.form : null)
  return useSyncExternalStore(listeners.subscribe, own, own)
}
