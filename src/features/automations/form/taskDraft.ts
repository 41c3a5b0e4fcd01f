// What the user makes of a task while its form is open. The sheet and the page each have a draft of their own.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { JsonDraft } from '@/features/sessions/fieldDrafts'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import {
  type FormEdits,
  fieldsWithConflicts,
  NO_FORM_EDITS,
  rebaseFormEdits,
  resolveEditConflict,
} from '@/features/sessions/formEdits'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import {
  addTaskEdits,
  type NewTaskRequest,
  newTaskRequestShape,
  removeOutdatedTaskEdits,
  taskEditsShape,
  taskEditsToStore,
} from './taskEdits'
import type { TaskForm } from './taskForm'

/** What stays of a form as long as it is open, whatever becomes of the app. */
interface DraftStorage {
  edits: JsonDraft<FormEdits<TaskForm>>
  request: JsonDraft<NewTaskRequest>
}

/** `fresh` is what the task is by itself, `edits` what the user made of it, and `form` both. */
const createDraftState = (fresh: TaskForm, edits: FormEdits<TaskForm>) => ({
  fresh,
  edits,
  form: { ...fresh, ...edits.touched },
  hasEdits: taskEditsToStore(edits) !== null,
})

export class TaskFormDraft {
  private state: ReturnType<typeof createDraftState>
  /** Null once the form is closed: what stood in it then stays here for who is still saving it. */
  private storage: DraftStorage | null = null
  /** Nobody has changed anything since it was opened: what it holds is of an earlier opening. */
  private isUntouched = true
  /** What is being saved. */
  private inFlight: Partial<TaskForm> | null = null
  /** Undefined until a new task was asked for since the form opened. */
  private requestSinceOpen: NewTaskRequest | null | undefined
  private readonly listeners = createListeners()

  constructor(fresh: TaskForm, storedEdits: FormEdits<TaskForm> | null) {
    this.state = createDraftState(fresh, removeOutdatedTaskEdits(storedEdits ?? NO_FORM_EDITS, fresh))
  }

  readonly subscribe = this.listeners.subscribe
  readonly snapshot = () => this.state

  get isOpen(): boolean {
    return this.storage !== null
  }

  /** Whoever has written another order since the app began anew wants another task. */
  get request(): NewTaskRequest | null {
    if (this.requestSinceOpen !== undefined) return this.requestSinceOpen
    const earlier = this.storage?.request.read()
    return earlier?.input.prompt === this.state.form.prompt.trim() ? earlier : null
  }

  rememberNewTaskRequest(request: NewTaskRequest | null): void {
    this.requestSinceOpen = request
    this.storage?.request.write(request)
  }

  /** The task changed, or a browser found only now what an earlier opening left. What the user set stays. */
  syncWithTask(uneditedForm: TaskForm, storedEdits: FormEdits<TaskForm> | null, storage: DraftStorage): void {
    this.storage = storage
    this.updateDraftState(
      this.isUntouched
        ? removeOutdatedTaskEdits(storedEdits ?? NO_FORM_EDITS, uneditedForm)
        : this.state.edits,
      uneditedForm,
    )
  }

  stopStoringEdits(): void {
    this.storage = null
  }

  readonly change = (some: Partial<TaskForm>): void =>
    this.updateUserEdits(addTaskEdits(this.state.edits, some, this.state.fresh, this.inFlight))

  /** Where its task has moved on, the user chooses. */
  findConflicts = () => fieldsWithConflicts(this.state.edits, this.state.fresh)
  resolveConflict = (field: keyof TaskForm, isOwn: boolean) =>
    this.updateUserEdits(resolveEditConflict(this.state.edits, this.state.fresh, field, isOwn))

  /** These are on their way to the computer. Null once nothing is. */
  setEditsInFlight(touched: Partial<TaskForm> | null): void {
    this.inFlight = touched
  }

  /** The computer has them. */
  removeSavedEdits(sent: Partial<TaskForm>): void {
    this.updateUserEdits(rebaseFormEdits(this.state.edits, sent))
  }

  private updateUserEdits(edits: FormEdits<TaskForm>): void {
    this.isUntouched = false
    this.updateDraftState(edits, this.state.fresh)
  }

  private updateDraftState(edits: FormEdits<TaskForm>, uneditedForm: TaskForm): void {
    const stored = this.storage?.edits
    if (!structuralEqual(stored?.read(), taskEditsToStore(edits))) stored?.write(taskEditsToStore(edits))
    if (uneditedForm === this.state.fresh && structuralEqual(edits, this.state.edits)) return
    this.state = createDraftState(uneditedForm, edits)
    this.listeners.notify()
  }
}

/** That of an open form. `formName` says which one it is. */
export function useOwnDraft(formName: string, uneditedForm: TaskForm, isOpen = true) {
  const [storedEdits, edits] = useDraftWhileOpen(formName, taskEditsShape, isOpen)
  const [, request] = useDraftWhileOpen(`${formName}:request`, newTaskRequestShape, isOpen)
  const [draft] = useState(() => new TaskFormDraft(uneditedForm, storedEdits))
  const [isRestored] = useState(storedEdits !== null)
  useLayoutEffect(() => {
    if (isOpen) draft.syncWithTask(uneditedForm, storedEdits, { edits, request })
  }, [isOpen, draft, uneditedForm, storedEdits, edits, request])
  useLayoutEffect(() => (isOpen ? () => draft.stopStoringEdits() : undefined), [isOpen, draft])
  const now = useSyncExternalStore(draft.subscribe, draft.snapshot, draft.snapshot)
  return { draft, ...now, isRestored: isRestored && now.hasEdits && now.form.id !== undefined }
}

// ---- The lists of options of the page, which are pages themselves

let sharedDraft: TaskFormDraft | null = null
const listeners = createListeners()

/** They show and change this one from now on. */
export function startDraft(draftForPickers: TaskFormDraft): void {
  sharedDraft = draftForPickers
  listeners.notify()
}

const getSharedDraft = () => sharedDraft
export const useDraft = (): TaskFormDraft | null =>
  useSyncExternalStore(listeners.subscribe, getSharedDraft, getSharedDraft)
