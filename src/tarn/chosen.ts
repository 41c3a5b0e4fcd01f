// What the user chose, until the computer says something else. It shows at once, over what the computer tells.
import { structuralEqual } from './structuralEqual'

export interface Chosen {
  readonly id: string
  readonly field: string
  readonly value: unknown
  /** What the computer may still tell from before it: its own word, and earlier choices. */
  before: readonly unknown[]
  /** The computer has taken what is "answered". Once that is "old", the computer's next word counts, also an unchanged one. */
  state: 'asked' | 'answered' | 'old'
}

/** Until the computer tells it, or has answered and tells anything else that is new. */
function holds({ value, before, state }: Chosen, told: unknown): boolean {
  const isTold = structuralEqual(value, told)
  const isOld = before.some(each => structuralEqual(each, told))
  return state === 'asked' ? isOld || !isTold : isOld && !isTold
}

/** For things that the computer tells by their ids. `Fields` can be chosen. */
export class Choices<Fields extends object> {
  /** The newest of a field counts; those before it do where it is refused. */
  private all: readonly Chosen[] = []
  private readonly changed: () => void

  constructor(changed: () => void) {
    this.changed = changed
  }

  over<Told extends Partial<Fields>>(id: string, told: Told): Told & Partial<Fields> {
    let shown = told
    for (const choice of this.all)
      if (choice.id === id && this.isNewest(choice) && holds(choice, Reflect.get(told, choice.field)))
        shown = { ...shown, [choice.field]: choice.value }
    return shown
  }

  // ---- What the computer tells

  /** `told` gives what is told now. Gives whether that ends a choice. */
  hear(told: (id: string) => object | undefined): boolean {
    const stands = (choice: Chosen, now: object) =>
      choice.state !== 'old' && holds(choice, Reflect.get(now, choice.field))
    for (const choice of this.all) {
      const now = told(choice.id)
      // What it tells first of a chat that just began may come from before every choice.
      if (now && choice.state === 'asked')
        choice.before = choice.before.map(each => each ?? Reflect.get(now, choice.field))
      const place = choice.before.findIndex(
        each => now && structuralEqual(each, Reflect.get(now, choice.field)),
      )
      // It doesn't tell again what came before that.
      if (place > 0) choice.before = choice.before.slice(place)
    }
    const before = this.all
    this.all = before.filter(choice => {
      const now = told(choice.id)
      return !now || (stands(choice, now) && stands(this.newest(choice)!, now))
    })
    return this.all.length < before.length
  }

  /** A list that is told again and again. What it names no more is told anew when it comes back. */
  hearList(list: readonly { id: string }[], isCurrent: boolean): boolean {
    const told = new Map(isCurrent ? list.map(each => [each.id, each]) : [])
    this.age(id => !told.has(id))
    return this.hear(id => told.get(id))
  }

  /** What is told next holds what was answered so far, unless it was changed at the computer since. */
  age(isOld: (id: string) => boolean = () => true): void {
    for (const choice of this.all) if (choice.state === 'answered' && isOld(choice.id)) choice.state = 'old'
  }

  // ---- What the user chooses

  async choose(
    id: string,
    told: Partial<Fields>,
    fields: Partial<Fields>,
    asking: Promise<unknown>,
  ): Promise<void> {
    const choices = this.add(id, told, fields)
    try {
      await asking
    } catch (failure) {
      this.refused(choices)
      throw failure
    }
    this.answered(choices)
  }

  add(id: string, told: Partial<Fields>, fields: Partial<Fields>): Chosen[] {
    const choices = Object.entries(fields).map(([field, value]): Chosen => {
      const earlier = this.newest({ id, field })
      const before = [Reflect.get(told, field), ...(earlier ? [...earlier.before, earlier.value] : [])]
      return { id, field, value, before, state: 'asked' }
    })
    this.all = [...this.all, ...choices]
    this.changed()
    return choices
  }

  answered(choices: readonly Chosen[]): void {
    for (const choice of choices) choice.state = 'answered'
    this.changed()
  }

  /** What they had covered shows again. */
  refused(choices: readonly Chosen[]): void {
    this.all = this.all.filter(choice => !choices.includes(choice))
    this.changed()
  }

  /** The user hasn't chosen otherwise since. */
  isNewest(choice: Chosen): boolean {
    return (this.newest(choice) ?? choice) === choice
  }

  /** The computer hasn't answered to the newest choice yet. */
  isAsked(id: string, field: string): boolean {
    return this.newest({ id, field })?.state === 'asked'
  }

  private newest({ id, field }: Pick<Chosen, 'id' | 'field'>): Chosen | undefined {
    return this.all.findLast(choice => choice.id === id && choice.field === field)
  }
}
