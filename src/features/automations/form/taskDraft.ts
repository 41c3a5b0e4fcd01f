// The user's changes to a task while its form is open. The sheet and the page have separate drafts.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { DraftStore } from '@/features/sessions/fieldDrafts'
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
  nonEmptyTaskEdits,
  removeOutdatedTaskEdits,
  taskEditsShape,
} from './taskEdits'
import type { TaskForm } from './taskForm'

/** Stored while the form is open, so that the changes survive a restart of the app. */
interface DraftStorage {
  edits: DraftStore<FormEdits<TaskForm>>
  request: DraftStore<NewTaskRequest>
}

/** `fresh` is the form without the user's changes, `edits` are the changes, and `form` is the result. */
const createDraftState = (fresh: TaskForm, edits: FormEdits<TaskForm>) => ({
  fresh,
  edits,
  form: { ...fresh, ...edits.touched },
  hasEdits: nonEmptyTaskEdits(edits) !== null,
})

export class TaskFormDraft {
  private state: ReturnType<typeof createDraftState>
  /** Null while the form is closed. The draft itself keeps the last values, for a save that is still running. */
  private storage: DraftStorage | null = null
  /** True until the user changes something. Until then, all edits come from before the app was restarted. */
  private isUntouched = true
  /** The changes that are being saved. */
  private editsInFlight: Partial<TaskForm> | null = null
  /**
   * The newest request for a new task since the form was opened. Undefined if there was none, null if it created no
   * task.
   */
  private requestSinceOpen: NewTaskRequest | null | undefined
  private readonly listeners = createListeners()

  constructor(fresh: TaskForm, storedEdits: FormEdits<TaskForm> | null) {
    this.state = createDraftState(fresh, removeOutdatedTaskEdits(storedEdits ?? NO_FORM_EDITS, fresh))
  }

  readonly subscribe = this.listeners.subscribe
  readonly snapshot = () => this.state

  get isFormOpen(): boolean {
    return this.storage !== null
  }

  /**
   * The request for a new task, if it was sent before. After a restart of the app, it only counts if the prompt is
   * still the same, because another prompt means another task.
   */
  get newTaskRequest(): NewTaskRequest | null {
    if (this.requestSinceOpen !== undefined) return this.requestSinceOpen
    const earlier = this.storage?.request.read()
    return earlier?.input.prompt === this.state.form.prompt.trim() ? earlier : null
  }

  storeNewTaskRequest(request: NewTaskRequest | null): void {
    this.requestSinceOpen = request
    this.storage?.request.write(request)
  }

  /**
   * Called when the task has changed, or when stored edits were loaded after the form was opened. The user's changes
   * stay.
   */
  rebaseEdits(baseForm: TaskForm, storedEdits: FormEdits<TaskForm> | null, store: DraftStorage): void {
    this.storage = store
    this.applyAndStoreEdits(
      this.isUntouched ? removeOutdatedTaskEdits(storedEdits ?? NO_FORM_EDITS, baseForm) : this.state.edits,
      baseForm,
    )
  }

  stopStoringEdits(): void {
    this.storage = null
  }

  readonly change = (changes: Partial<TaskForm>): void =>
    this.setUserEdits(addTaskEdits(this.state.edits, changes, this.state.fresh, this.editsInFlight))

  /**
   * Fields that the user has edited and that have changed at the computer since. The user has to choose one version.
   */
  findConflicts = () => fieldsWithConflicts(this.state.edits, this.state.fresh)
  resolveConflict = (field: keyof TaskForm, keepOwn: boolean) =>
    this.setUserEdits(resolveEditConflict(this.state.edits, this.state.fresh, field, keepOwn))

  /** Sets the changes that are being sent to the computer. Null when nothing is being sent anymore. */
  setEditsInFlight(touched: Partial<TaskForm> | null): void {
    this.editsInFlight = touched
  }

  /**
   * Call this when the computer has saved these changes. They stay in `edits`, but the saved values no longer count as
   * changes by someone else.
   */
  rebaseOnSavedEdits(savedEdits: Partial<TaskForm>): void {
    this.setUserEdits(rebaseFormEdits(this.state.edits, savedEdits))
  }

  private setUserEdits(edits: FormEdits<TaskForm>): void {
    this.isUntouched = false
    this.applyAndStoreEdits(edits, this.state.fresh)
  }

  private applyAndStoreEdits(edits: FormEdits<TaskForm>, uneditedForm: TaskForm): void {
    const stored = this.storage?.edits
    if (!structuralEqual(stored?.read(), nonEmptyTaskEdits(edits))) stored?.write(nonEmptyTaskEdits(edits))
    if (uneditedForm === this.state.fresh && structuralEqual(edits, this.state.edits)) return
    this.state = createDraftState(uneditedForm, edits)
    this.listeners.notify()
  }
}

/**
 * Returns the draft of an open form, and its current state. `formName` identifies the form. For lists of options, use
 * `useDraft`.
 */
export function useOwnDraft(formName: string, uneditedForm: TaskForm, isFormOpen = true) {
  const [storedEdits, edits] = useDraftWhileOpen(formName, taskEditsShape, isFormOpen)
  const [, request] = useDraftWhileOpen(`${formName}:request`, newTaskRequestShape, isFormOpen)
  const [draft] = useState(() => new TaskFormDraft(uneditedForm, storedEdits))
  const [isRestored] = useState(storedEdits !== null)
  useLayoutEffect(() => {
    if (isFormOpen) draft.rebaseEdits(uneditedForm, storedEdits, { edits, request })
  }, [isFormOpen, draft, uneditedForm, storedEdits, edits, request])
  useLayoutEffect(() => (isFormOpen ? () => draft.stopStoringEdits() : undefined), [isFormOpen, draft])
  const draftState = useSyncExternalStore(draft.subscribe, draft.snapshot, draft.snapshot)
  return {
    draft,
    ...draftState,
    isRestored: isRestored && draftState.hasEdits && draftState.form.id !== undefined,
  }
}

// ---- The draft for the lists of options, which are separate pages

let sharedDraft: TaskFormDraft | null = null
const listeners = createListeners()

/** Sets the draft that the lists of options show and change. */
export function startDraft(draftForOptionPages: TaskFormDraft): void {
  sharedDraft = draftForOptionPages
  listeners.notify()
}

const getSharedDraft = () => sharedDraft
/** Returns the draft that was last passed to `startDraft`. */
export const useDraft = (): TaskFormDraft | null =>
  useSyncExternalStore(listeners.subscribe, getSharedDraft, getSharedDraft)
