// What the user changes of a hub's name, look and ways: only what was touched, over whatever the computer says. A hub
// that is read again, as one at work is every few seconds, changes the rest alone.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { HubChanges } from '@/tarn/methods/projectHubs'
import { oneAtATime } from '@/tarn/oneAtATime'

export type GeneralSettings = Required<Omit<HubChanges, 'modelSelection'>>
export type Touched = Partial<GeneralSettings>

export const GOAL_MAX = 8000

/** What is typed stays when it could not be saved. All else flips back, or it would show what isn't so. */
const TYPED: readonly (keyof GeneralSettings)[] = ['name', 'goal']

const fieldsOf = (touched: Touched) => Object.keys(touched) as (keyof GeneralSettings)[]

function without(touched: Touched, isGone: (field: keyof GeneralSettings) => boolean): Touched {
  return Object.fromEntries(
    Object.entries(touched).filter(([field]) => !isGone(field as keyof GeneralSettings)),
  )
}

export function changesOf({ name, goal, ...chosen }: Touched): HubChanges {
  return {
    ...chosen,
    ...(name !== undefined && { name: name.trim() }),
    ...(goal !== undefined && { goal: goal.slice(0, GOAL_MAX) }),
  }
}

/** What was changed again while it was being saved is still to be saved. */
export function afterSaving(touched: Touched, sent: Touched): Touched {
  return without(touched, field => field in sent && touched[field] === sent[field])
}

export function afterFailure(touched: Touched, sent: Touched): Touched {
  const flipped = fieldsOf(sent).filter(field => !TYPED.includes(field))
  return without(touched, field => flipped.includes(field) && touched[field] === sent[field])
}

interface FormState {
  touched: Touched
  isSaving: boolean
}

export class GeneralForm {
  private now: FormState
  private readonly listeners = new Listeners()
  private readonly send: (changes: HubChanges) => Promise<boolean>
  private readonly keep: (typed: Touched) => void
  /** What was typed at an earlier opening: a switch must not send half a sentence that nobody looks at. */
  private earlier: ReadonlySet<keyof GeneralSettings>

  /**
   * `send` resolves to whether the computer took them, and once that shows. It never rejects. `keep` hears what was
   * typed and not saved, with which the next form begins as `typed`.
   */
  constructor(
    send: (changes: HubChanges) => Promise<boolean>,
    typed: Touched = {},
    keep: (typed: Touched) => void = () => {},
  ) {
    this.now = { touched: typed, isSaving: false }
    this.send = send
    this.keep = keep
    this.earlier = new Set(fieldsOf(typed))
  }

  readonly snapshot = (): FormState => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** `known` is what the computer says: what is made equal to it again is no change. */
  touch(fields: Touched, known: Touched): void {
    const touched = { ...this.now.touched, ...fields }
    // While a save runs, the computer has other values than those that are known.
    const isChange = (field: keyof GeneralSettings) => this.now.isSaving || touched[field] !== known[field]
    this.earlier = new Set([...this.earlier].filter(field => !(field in fields)))
    this.change({ touched: without(touched, field => !isChange(field)) })
  }

  /** The form is closed. What is typed stays in it. */
  close(): void {
    this.earlier = new Set(fieldsOf(this.now.touched))
  }

  /** Without `all`, what stands there from an earlier opening waits for its own button. */
  async save({ all = true } = {}): Promise<void> {
    if (all) this.earlier = new Set()
    this.change({ isSaving: true })
    await this.saveTouched()
    this.change({ isSaving: false })
  }

  /** Two at once would each be made from the same older state, and the computer takes only one of those. */
  private readonly saveTouched = oneAtATime(async () => {
    const sent = without(this.now.touched, field => this.earlier.has(field))
    if (fieldsOf(sent).length === 0) return
    const settle = (await this.send(changesOf(sent))) ? afterSaving : afterFailure
    this.change({ touched: settle(this.now.touched, sent) })
  })

  private change(change: Partial<FormState>): void {
    this.now = { ...this.now, ...change }
    if (change.touched) this.keep(without(change.touched, field => !TYPED.includes(field)))
    this.listeners.tell()
  }
}
