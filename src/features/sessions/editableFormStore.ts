// A form for values that are stored on the computer. It keeps and sends only the fields that the user has edited. All
// other fields show the computer's current values.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { ListenerSet } from '@/tarn/listeners'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { DraftStore } from './fieldDrafts'
import {
  addEdits,
  type FormEdits,
  fieldEditStatus,
  fieldNamesOf,
  fieldsWithConflicts,
  NO_FORM_EDITS,
  rebaseFormEdits,
  removeAlreadySavedEdits,
  removeFields,
  resolveEditConflict,
} from './formEdits'

interface EditableFormOptions<Form> {
  /**
   * Sends the changes, with the computer's values that the user saw (`seenValues`). Resolves to true once the changes
   * are saved and the new values are visible. Never rejects.
   */
  send: (changes: Partial<Form>, seenValues: Partial<Form>) => Promise<boolean>
  /**
   * Fields in which the user types. If saving fails, their text is kept, while all other fields return to the
   * computer's values.
   */
  textFields: readonly (keyof Form)[]
  /** Where typed text is stored until it is saved. */
  draft?: DraftStore<FormEdits<Form>>
}

interface FormState<Form> {
  readonly touched: Partial<Form>
  readonly isSaving: boolean
  /**
   * Typed text that differs from the computer's value only by spaces at its ends. The form keeps showing it, so that a
   * space doesn't disappear while the user is typing.
   */
  readonly untrimmed?: Partial<Form>
}

export class EditableFormStore<Form extends object> {
  private edits: FormEdits<Form>
  /** The computer's values, as far as they are known. */
  private savedValues: Partial<Form> = {}
  private state: FormState<Form>
  private inFlight: Partial<Form> = {}
  /** All text typed since the form was opened, including text that was saved. */
  private typedSinceOpen: Partial<Form> = {}
  /** The draft as it was last stored, here or in another window. */
  private lastDraft: FormEdits<Form> | null
  private readonly listeners = new ListenerSet()
  private readonly options: EditableFormOptions<Form>
  /**
   * Text fields that were edited before the form was last opened. Their text may be unfinished, so it isn't sent along
   * when the user changes something else.
   */
  private typedEarlier: ReadonlySet<keyof Form>

  constructor(options: EditableFormOptions<Form>) {
    this.options = options
    this.lastDraft = options.draft?.read() ?? null
    this.edits = this.lastDraft ?? NO_FORM_EDITS
    this.state = { touched: this.edits.touched, isSaving: false }
    this.typedEarlier = new Set(fieldNamesOf(this.edits.touched))
  }

  readonly snapshot = (): FormState<Form> => this.state
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.options.draft?.subscribe(this.readDraft)]
    this.readDraft()
    return () => {
      for (const stop of stops) stop?.()
    }
  }

  /** Sets the computer's current values. Removes edits that equal these values, because they are saved already. */
  setSavedValues(savedValues: Partial<Form>): void {
    // Keep all edits during a save, because `savedValues` may already be outdated.
    this.savedValues = savedValues
    if (!this.state.isSaving) this.updateEdits(removeAlreadySavedEdits(this.edits, savedValues))
  }

  readonly edit = (fields: Partial<Form>): void => {
    const { edits, savedValues, state } = this
    this.typedSinceOpen = { ...this.typedSinceOpen, ...fields }
    this.typedEarlier = new Set([...this.typedEarlier].filter(field => !(field in fields)))
    const next = addEdits(edits, fields, savedValues, this.isTextField)
    this.updateEdits(
      state.isSaving
        ? next
        : removeFields(next, field => field in fields && next.touched[field] === savedValues[field]),
    )
  }

  /** Edited fields that have changed on the computer since the edit began. The user chooses between the two values. */
  findConflicts(): (keyof Form)[] {
    const { edits, savedValues, inFlight } = this
    // A computer's value that equals the one being saved isn't a conflict: the save may have succeeded before its
    // response arrives.
    return fieldsWithConflicts(edits, savedValues).filter(
      field => !(field in inFlight) || savedValues[field] !== inFlight[field],
    )
  }

  /** Resolves a conflict with the user's choice: their own value, or the computer's. */
  resolveConflict(field: keyof Form, keepOwn: boolean): void {
    this.updateEdits(resolveEditConflict(this.edits, this.savedValues, field, keepOwn))
  }

  /** Call when the form closes. Unsaved text stays in the draft. */
  close(): void {
    this.typedSinceOpen = {}
    this.typedEarlier = new Set(fieldNamesOf(this.edits.touched))
  }

  /**
   * Saves all edits except conflicts, which the user has to resolve first. With `all: false`, text that was typed
   * before the form was last opened isn't saved either.
   */
  async save({ all = true } = {}): Promise<void> {
    if (all) this.typedEarlier = new Set()
    this.updateEdits(this.edits, true)
    await this.saveEdits()
    // Ask the user only about conflicts in text fields. In all other fields, the computer's newer value wins.
    const outdatedFields = this.findConflicts().filter(field => !this.isTextField(field))
    this.updateEdits(
      removeFields(this.edits, field => outdatedFields.includes(field)),
      false,
    )
  }

  /**
   * Runs one save at a time. Two parallel saves would be based on the same old values, and the computer would accept
   * only one of them.
   */
  private readonly saveEdits = coalesceCalls(async () => {
    const skippedFields = new Set([...this.typedEarlier, ...this.findConflicts()])
    const { touched: changes } = removeFields(this.edits, field => skippedFields.has(field))
    if (fieldNamesOf(changes).length === 0) return
    this.inFlight = changes
    const isSaved = await this.options.send(changes, this.savedValues)
    this.inFlight = {}
    if (isSaved) this.savedValues = { ...this.savedValues, ...changes }
    const isDone = (field: keyof Form) => isSaved || !this.isTextField(field)
    const remaining = removeFields(
      this.edits,
      field => field in changes && isDone(field) && this.edits.touched[field] === changes[field],
    )
    this.updateEdits(isSaved ? rebaseFormEdits(remaining, changes) : remaining)
  })

  /**
   * Shows text that was typed in another window. This window doesn't send the text until the user saves the complete
   * form.
   */
  private readonly readDraft = (): void => {
    const { draft } = this.options
    const storedEdits = draft?.read() ?? null
    if (!draft || storedEdits === this.lastDraft) return
    this.lastDraft = storedEdits
    const { touched, from }: FormEdits<Form> = storedEdits ?? NO_FORM_EDITS
    const hasChanged = (field: keyof Form) => touched[field] !== this.edits.touched[field]
    this.typedEarlier = new Set([...this.typedEarlier, ...fieldNamesOf(touched).filter(hasChanged)])
    const nonTextEdits = removeFields(this.edits, this.isTextField)
    this.updateEdits({
      touched: { ...nonTextEdits.touched, ...touched },
      from: { ...nonTextEdits.from, ...from },
    })
  }

  private hasOnlyWhitespaceEdits(field: keyof Form): boolean {
    const [typed, savedValue] = [this.typedSinceOpen[field], this.savedValues[field]]
    return (
      typeof typed === 'string' &&
      typed !== typed.trim() &&
      fieldEditStatus(typed, undefined, savedValue) === 'same'
    )
  }

  private readonly isTextField = (field: keyof Form) => this.options.textFields.includes(field)

  private updateEdits(edits: FormEdits<Form>, isSaving = this.state.isSaving): void {
    const { draft } = this.options
    this.edits = edits
    const untrimmed = removeFields(
      { touched: this.typedSinceOpen, from: {} },
      field => !this.hasOnlyWhitespaceEdits(field),
    ).touched
    this.state = {
      touched: edits.touched,
      isSaving,
      ...(fieldNamesOf(untrimmed).length > 0 && { untrimmed }),
    }
    const typedNow = removeFields(edits, field => !this.isTextField(field))
    const textEdits = fieldNamesOf(typedNow.touched).length > 0 ? typedNow : null
    // Write only changes: another window may have stored newer text that this one doesn't know yet.
    if (!structuralEqual(textEdits, this.lastDraft)) {
      this.lastDraft = textEdits
      draft?.write(textEdits)
    }
    this.listeners.notify()
  }
}
