// A form over something that the computer has: only what was touched lies over it, and only that is sent. What is read
// again meanwhile, as a project at work is every few seconds, changes the rest alone.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'
import {
  arrived,
  chosen,
  type Edits,
  edited,
  fieldsOf,
  NO_EDITS,
  overtaken,
  standingOf,
  unlessKnown,
  without,
} from './edits'
import type { KeptValue } from './keptFields'

interface Needs<Form> {
  /**
   * Resolves to whether the computer took them, and once that shows. Never rejects. `seen` is what the user saw the
   * computer have.
   */
  send: (changes: Partial<Form>, seen: Partial<Form>) => Promise<boolean>
  /** What is typed stays when it could not be saved. All else flips back, or it would show what isn't so. */
  typed: readonly (keyof Form)[]
  /** Where what was typed and not saved stays. */
  kept?: KeptValue<Edits<Form>>
}

interface FormState<Form> {
  readonly touched: Partial<Form>
  readonly isSaving: boolean
  /** What the computer has without the blanks around it: whoever pauses between two words goes on behind his own blank. */
  readonly blanks?: Partial<Form>
}

export class EditedForm<Form extends object> {
  private edits: Edits<Form>
  /** What the computer has, as far as it is known. */
  private known: Partial<Form> = {}
  private now: FormState<Form>
  private sent: Partial<Form> = {}
  /** All that was typed since the form was opened, also what has arrived. */
  private typed: Partial<Form> = {}
  /** As they were kept last, here or by another window. */
  private words: Edits<Form> | null
  private readonly listeners = new Listeners()
  private readonly needs: Needs<Form>
  /** What was typed at an earlier opening: a switch must not send half a sentence that nobody looks at. */
  private earlier: ReadonlySet<keyof Form>

  constructor(needs: Needs<Form>) {
    this.needs = needs
    this.words = needs.kept?.read() ?? null
    this.edits = this.words ?? NO_EDITS
    this.now = { touched: this.edits.touched, isSaving: false }
    this.earlier = new Set(fieldsOf(this.edits.touched))
  }

  readonly snapshot = (): FormState<Form> => this.now
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.needs.kept?.subscribe(this.follow)]
    this.follow()
    return () => {
      for (const stop of stops) stop?.()
    }
  }

  /** What the computer has now. What it has the same as was typed is no change any more. */
  learn(known: Partial<Form>): void {
    // While a save runs, the computer has other values than those that are known.
    this.known = known
    if (!this.now.isSaving) this.change(unlessKnown(this.edits, known))
  }

  readonly touch = (fields: Partial<Form>): void => {
    const { edits, known, now } = this
    this.typed = { ...this.typed, ...fields }
    this.earlier = new Set([...this.earlier].filter(field => !(field in fields)))
    const next = edited(edits, fields, known, this.isTyped)
    this.change(
      now.isSaving ? next : without(next, field => field in fields && next.touched[field] === known[field]),
    )
  }

  /** What was typed over something that has become another one at the computer since. The user chooses. */
  overtaken(): (keyof Form)[] {
    const { edits, known, sent } = this
    // What is being sent may show before its answer.
    return overtaken(edits, known).filter(field => !(field in sent) || known[field] !== sent[field])
  }

  /** The user has chosen: his own, or what the computer has. */
  choose(field: keyof Form, isOwn: boolean): void {
    this.change(chosen(this.edits, this.known, field, isOwn))
  }

  /** The form is closed. What is typed stays in it. */
  close(): void {
    this.typed = {}
    this.earlier = new Set(fieldsOf(this.edits.touched))
  }

  /**
   * What the computer has moved on from waits until the user has chosen. Without `all`, what stands there from an earlier
   * opening waits for its own button.
   */
  async save({ all = true } = {}): Promise<void> {
    if (all) this.earlier = new Set()
    this.change(this.edits, true)
    await this.saveTouched()
    // Nobody is asked about a choice: the computer's newer one holds.
    const old = this.overtaken().filter(field => !this.isTyped(field))
    this.change(
      without(this.edits, field => old.includes(field)),
      false,
    )
  }

  /** Two at once would each be made from the same older state, and the computer takes only one of those. */
  private readonly saveTouched = oneAtATime(async () => {
    const waiting = new Set([...this.earlier, ...this.overtaken()])
    const { touched: sent } = without(this.edits, field => waiting.has(field))
    if (fieldsOf(sent).length === 0) return
    this.sent = sent
    const isTaken = await this.needs.send(sent, this.known)
    this.sent = {}
    if (isTaken) this.known = { ...this.known, ...sent }
    const isDone = (field: keyof Form) => isTaken || !this.isTyped(field)
    const left = without(
      this.edits,
      field => field in sent && isDone(field) && this.edits.touched[field] === sent[field],
    )
    this.change(isTaken ? arrived(left, sent) : left)
  })

  /** What is typed in one window stands in all of them. Here it waits for its own button. */
  private readonly follow = (): void => {
    const { kept } = this.needs
    const words = kept?.read() ?? null
    if (!kept || words === this.words) return
    this.words = words
    const { touched, from }: Edits<Form> = words ?? NO_EDITS
    const isNews = (field: keyof Form) => touched[field] !== this.edits.touched[field]
    this.earlier = new Set([...this.earlier, ...fieldsOf(touched).filter(isNews)])
    const chosen = without(this.edits, this.isTyped)
    this.change({ touched: { ...chosen.touched, ...touched }, from: { ...chosen.from, ...from } })
  }

  private hasBlanks(field: keyof Form): boolean {
    const [typed, known] = [this.typed[field], this.known[field]]
    return (
      typeof typed === 'string' && typed !== typed.trim() && standingOf(typed, undefined, known) === 'same'
    )
  }

  private readonly isTyped = (field: keyof Form) => this.needs.typed.includes(field)

  private change(edits: Edits<Form>, isSaving = this.now.isSaving): void {
    const { kept } = this.needs
    this.edits = edits
    const blanks = without({ touched: this.typed, from: {} }, field => !this.hasBlanks(field)).touched
    this.now = { touched: edits.touched, isSaving, ...(fieldsOf(blanks).length > 0 && { blanks }) }
    const typedNow = without(edits, field => !this.isTyped(field))
    const words = fieldsOf(typedNow.touched).length > 0 ? typedNow : null
    // Who only looks writes nothing: another window may hold more than has been heard of here.
    if (!structuralEqual(words, this.words)) {
      this.words = words
      kept?.write(words)
    }
    this.listeners.tell()
  }
}
