// What the user makes of a task while its form is open. The sheet and the page each have a draft of their own.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { arrived, chosen, type Edits, NO_EDITS, overtaken } from '@/features/sessions/edits'
import type { KeptValue } from '@/features/sessions/keptFields'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import { changedForm, leftOver, type TaskRequest, taskEdits, taskRequest, toKeep } from './changesShape'
import type { TaskForm } from './taskForm'

/** What stays of a form as long as it is open, whatever becomes of the app. */
interface KeptDraft {
  edits: KeptValue<Edits<TaskForm>>
  request: KeptValue<TaskRequest>
}

/** `fresh` is what the task is by itself, `edits` what the user made of it, and `form` both. */
const drafted = (fresh: TaskForm, edits: Edits<TaskForm>) => ({
  fresh,
  edits,
  form: { ...fresh, ...edits.touched },
  isWritten: toKeep(edits) !== null,
})

export class TaskDraft {
  private now: ReturnType<typeof drafted>
  /** Null once the form is closed: what stood in it then stays here for who is still saving it. */
  private kept: KeptDraft | null = null
  /** Nobody has changed anything since it was opened: what it holds is of an earlier opening. */
  private isUntouched = true
  /** What is being saved. */
  private leaving: Partial<TaskForm> | null = null
  /** Undefined until a new task was asked for since the form opened. */
  private asked: TaskRequest | null | undefined
  private readonly listeners = createListeners()

  constructor(fresh: TaskForm, left: Edits<TaskForm> | null) {
    this.now = drafted(fresh, leftOver(left ?? NO_EDITS, fresh))
  }

  readonly subscribe = this.listeners.subscribe
  readonly snapshot = () => this.now

  get isOpen(): boolean {
    return this.kept !== null
  }

  /** Whoever has written another order since the app began anew wants another task. */
  get request(): TaskRequest | null {
    if (this.asked !== undefined) return this.asked
    const earlier = this.kept?.request.read()
    return earlier?.input.prompt === this.now.form.prompt.trim() ? earlier : null
  }

  keepRequest(request: TaskRequest | null): void {
    this.asked = request
    this.kept?.request.write(request)
  }

  /** The task changed, or a browser found only now what an earlier opening left. What the user set stays. */
  follow(fresh: TaskForm, left: Edits<TaskForm> | null, kept: KeptDraft): void {
    this.kept = kept
    this.become(this.isUntouched ? leftOver(left ?? NO_EDITS, fresh) : this.now.edits, fresh)
  }

  close(): void {
    this.kept = null
  }

  readonly change = (some: Partial<TaskForm>): void =>
    this.edit(changedForm(this.now.edits, some, this.now.fresh, this.leaving))

  /** Where its task has moved on, the user chooses. */
  overtaken = () => overtaken(this.now.edits, this.now.fresh)
  choose = (field: keyof TaskForm, isOwn: boolean) =>
    this.edit(chosen(this.now.edits, this.now.fresh, field, isOwn))

  /** These are on their way to the computer. Null once nothing is. */
  leave(touched: Partial<TaskForm> | null): void {
    this.leaving = touched
  }

  /** The computer has them. */
  arrive(sent: Partial<TaskForm>): void {
    this.edit(arrived(this.now.edits, sent))
  }

  private edit(edits: Edits<TaskForm>): void {
    this.isUntouched = false
    this.become(edits, this.now.fresh)
  }

  private become(edits: Edits<TaskForm>, fresh: TaskForm): void {
    const kept = this.kept?.edits
    if (!structuralEqual(kept?.read(), toKeep(edits))) kept?.write(toKeep(edits))
    if (fresh === this.now.fresh && structuralEqual(edits, this.now.edits)) return
    this.now = drafted(fresh, edits)
    this.listeners.notify()
  }
}

/** That of an open form. `name` says which one it is. */
export function useOwnDraft(name: string, fresh: TaskForm, isOpen = true) {
  const [left, edits] = useKeptWhileOpen(name, taskEdits, isOpen)
  const [, request] = useKeptWhileOpen(`${name}:request`, taskRequest, isOpen)
  const [draft] = useState(() => new TaskDraft(fresh, left))
  const [isLeftOver] = useState(left !== null)
  useLayoutEffect(() => {
    if (isOpen) draft.follow(fresh, left, { edits, request })
  }, [isOpen, draft, fresh, left, edits, request])
  useLayoutEffect(() => (isOpen ? () => draft.close() : undefined), [isOpen, draft])
  const now = useSyncExternalStore(draft.subscribe, draft.snapshot, draft.snapshot)
  return { draft, ...now, isLeftOver: isLeftOver && now.isWritten && now.form.id !== undefined }
}

// ---- The lists of options of the page, which are pages themselves

let shared: TaskDraft | null = null
const listeners = createListeners()

/** They show and change this one from now on. */
export function startDraft(draft: TaskDraft): void {
  shared = draft
  listeners.notify()
}

const current = () => shared
export const useDraft = (): TaskDraft | null => useSyncExternalStore(listeners.subscribe, current, current)
