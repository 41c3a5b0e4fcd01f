// What the user chose, until the computer says something else. It shows at once, over what the computer tells.
import { structuralEqual } from './structuralEqual'

export interface Chosen {
  readonly id: string
  readonly field: string
  readonly value: unknown
  /** What showed before: the computer's own word, or an earlier choice. */
  readonly from: unknown
  /** The computer has taken what is "answered". Once that is "old", the computer's next word counts, also an unchanged one. */
  state: 'asked' | 'answered' | 'old'
}

/** Once the computer has answered, its next word counts, whichever it is. */
const holds = ({ value, from, state }: Chosen, told: unknown) =>
  state === 'asked' ? !structuralEqual(value, told) : structuralEqual(from, told)

/** For things that the computer tells by their ids. `Fields` can be chosen. */
export class Choices<Fields extends object> {
  /** Each lies over those before it. */
  private all: readonly Chosen[] = []
  private readonly changed: () => void

  constructor(changed: () => void) {
    this.changed = changed
  }

  over<Told extends Partial<Fields>>(id: string, told: Told): Told & Partial<Fields> {
    let shown = told
    for (const choice of this.all)
      if (choice.id === id && holds(choice, Reflect.get(shown, choice.field)))
        shown = { ...shown, [choice.field]: choice.value }
    return shown
  }

  // ---- What the computer tells

  /** `told` gives what is told now. Gives whether that ends a choice. */
  hear(told: (id: string) => object | undefined): boolean {
    const shown = new Map<string, object>()
    const held = this.all.filter(choice => {
      const { id, field, value, state } = choice
      const now = shown.get(id) ?? told(id)
      if (!now) return true
      if (state === 'old' || !holds(choice, Reflect.get(now, field))) return false
      shown.set(id, { ...now, [field]: value })
      return true
    })
    const isSame = held.length === this.all.length
    this.all = held
    return !isSame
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
    const shown = this.over(id, told)
    const choices = Object.entries(fields).map(([field, value]): Chosen => {
      return { id, field, value, from: Reflect.get(shown, field), state: 'asked' }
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
    const later = this.all.slice(this.all.indexOf(choice) + 1)
    return !later.some(({ id, field }) => id === choice.id && field === choice.field)
  }
}
