// A form over something that the computer has: only what was touched lies over it, and only that is sent. What is read
// again meanwhile, as a project at work is every few seconds, changes the rest alone.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { Listeners } from '@/tarn/listeners'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { JsonDraft } from './fieldDrafts'
import {
  addEdits,
  type FormEdits,
  fieldEditStatus,
  fieldNamesOf,
  fieldsWithConflicts,
  NO_FORM_EDITS,
  rebaseFormEdits,
  removeFields,
  removeSavedEdits,
  resolveEditConflict,
} from './formEdits'

interface EditedFormOptions<Form> {
  /**
   * Resolves to whether the computer took them, and once that shows. Never rejects. `seen` is what the user saw the
   * computer have.
   */
  send: (changes: Partial<Form>, seen: Partial<Form>) => Promise<boolean>
  /** What is typed stays when it could not be saved. All else flips back, or it would show what isn't so. */
  textFields: readonly (keyof Form)[]
  /** Where what was typed and not saved stays. */
  draft?: JsonDraft<FormEdits<Form>>
}

interface FormState<Form> {
  readonly touched: Partial<Form>
  readonly isSaving: boolean
  /** What the computer has without the blanks around it: whoever pauses between two words goes on behind his own blank. */
  readonly untrimmed?: Partial<Form>
}

export class EditedForm<Form extends object> {
  private edits: FormEdits<Form>
  /** What the computer has, as far as it is known. */
  private known: Partial<Form> = {}
  private state: FormState<Form>
  private inFlight: Partial<Form> = {}
  /** All that was typed since the form was opened, also what has arrived. */
  private typedSinceOpen: Partial<Form> = {}
  /** As they were kept last, here or by another window. */
  private lastDraft: FormEdits<Form> | null
  private readonly listeners = new Listeners()
  private readonly options: EditedFormOptions<Form>
  /** What was typed at an earlier opening: a switch must not send half a sentence that nobody looks at. */
  private typedEarlier: ReadonlySet<keyof Form>

  constructor(options: EditedFormOptions<Form>) {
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

  /** What the computer has now. What it has the same as was typed is no change any more. */
  setComputerValues(computerValues: Partial<Form>): void {
    // While a save runs, the computer has other values than those that are known.
    this.known = computerValues
    if (!this.state.isSaving) this.updateEdits(removeSavedEdits(this.edits, computerValues))
  }

  readonly edit = (fields: Partial<Form>): void => {
    const { edits, known, state } = this
    this.typedSinceOpen = { ...this.typedSinceOpen, ...fields }
    this.typedEarlier = new Set([...this.typedEarlier].filter(field => !(field in fields)))
    const next = addEdits(edits, fields, known, this.isTextField)
    this.updateEdits(
      state.isSaving
        ? next
        : removeFields(next, field => field in fields && next.touched[field] === known[field]),
    )
  }

  /** What was typed over something that has become another one at the computer since. The user chooses. */
  findConflicts(): (keyof Form)[] {
    const { edits, known, inFlight } = this
    // What is being sent may show before its answer.
    return fieldsWithConflicts(edits, known).filter(
      field => !(field in inFlight) || known[field] !== inFlight[field],
    )
  }

  /** The user has chosen: his own, or what the computer has. */
  resolveConflict(field: keyof Form, keepOwn: boolean): void {
    this.updateEdits(resolveEditConflict(this.edits, this.known, field, keepOwn))
  }

  /** The form is closed. What is typed stays in it. */
  close(): void {
    this.typedSinceOpen = {}
    this.typedEarlier = new Set(fieldNamesOf(this.edits.touched))
  }

  /**
   * What the computer has moved on from waits until the user has chosen. Without `all`, what stands there from an earlier
   * opening waits for its own button.
   */
  async save({ all = true } = {}): Promise<void> {
    if (all) this.typedEarlier = new Set()
    this.updateEdits(this.edits, true)
    await this.saveEdits()
    // Nobody is asked about a choice: the computer's newer one holds.
    const old = this.findConflicts().filter(field => !this.isTextField(field))
    this.updateEdits(
      removeFields(this.edits, field => old.includes(field)),
      false,
    )
  }

  /** Two at once would each be made from the same older state, and the computer takes only one of those. */
  private readonly saveEdits = coalesceCalls(async () => {
    const waiting = new Set([...this.typedEarlier, ...this.findConflicts()])
    const { touched: sent } = removeFields(this.edits, field => waiting.has(field))
    if (fieldNamesOf(sent).length === 0) return
    this.inFlight = sent
    const isSaved = await this.options.send(sent, this.known)
    this.inFlight = {}
    if (isSaved) this.known = { ...this.known, ...sent }
    const isDone = (field: keyof Form) => isSaved || !this.isTextField(field)
    const remaining = removeFields(
      this.edits,
      field => field in sent && isDone(field) && this.edits.touched[field] === sent[field],
    )
    this.updateEdits(isSaved ? rebaseFormEdits(remaining, sent) : remaining)
  })

  /** What is typed in one window stands in all of them. Here it waits for its own button. */
  private readonly readDraft = (): void => {
    const { draft } = this.options
    const storedEdits = draft?.read() ?? null
    if (!draft || storedEdits === this.lastDraft) return
    this.lastDraft = storedEdits
    const { touched, from }: FormEdits<Form> = storedEdits ?? NO_FORM_EDITS
    const isNews = (field: keyof Form) => touched[field] !== this.edits.touched[field]
    this.typedEarlier = new Set([...this.typedEarlier, ...fieldNamesOf(touched).filter(isNews)])
    const chosen = removeFields(this.edits, this.isTextField)
    this.updateEdits({ touched: { ...chosen.touched, ...touched }, from: { ...chosen.from, ...from } })
  }

  private differsOnlyInWhitespace(field: keyof Form): boolean {
    const [typed, known] = [this.typedSinceOpen[field], this.known[field]]
    return (
      typeof typed === 'string' &&
      typed !== typed.trim() &&
      fieldEditStatus(typed, undefined, known) === 'same'
    )
  }

  private readonly isTextField = (field: keyof Form) => this.options.textFields.includes(field)

  private updateEdits(edits: FormEdits<Form>, isSaving = this.state.isSaving): void {
    const { draft } = this.options
    this.edits = edits
    const untrimmed = removeFields(
      { touched: this.typedSinceOpen, from: {} },
      field => !this.differsOnlyInWhitespace(field),
    ).touched
    this.state = {
      touched: edits.touched,
      isSaving,
      ...(fieldNamesOf(untrimmed).length > 0 && { untrimmed }),
    }
    const typedNow = removeFields(edits, field => !this.isTextField(field))
    const textEdits = fieldNamesOf(typedNow.touched).length > 0 ? typedNow : null
    // Who only looks writes nothing: another window may hold more than has been heard of here.
    if (!structuralEqual(textEdits, this.lastDraft)) {
      this.lastDraft = textEdits
      draft?.write(textEdits)
    }
    this.listeners.notify()
  }
}
