// What the user chose, until the computer says something else. It shows at once, over what the computer tells.
import { structuralEqual } from './structuralEqual'

interface Chosen {
  readonly id: string
  readonly field: string
  readonly value: unknown
  /** What showed before: the computer's own word, or an earlier choice. */
  readonly from: unknown
  /** The computer has taken what is "answered". That is "old" once its lists have to be told anew, or don't have the row. */
  state: 'asked' | 'answered' | 'old'
}

/** Should the computer tell the old value again once it has answered, somebody means it. */
const holds = ({ value, from, state }: Chosen, told: unknown, isCurrent: boolean) =>
  state === 'asked'
    ? !structuralEqual(value, told)
    : structuralEqual(from, told) && !(state === 'old' && isCurrent)

/** Of the rows of a list. `Fields` can be chosen. */
export class Choices<Fields extends object> {
  /** Each lies over those before it. */
  private all: readonly Chosen[] = []
  private readonly changed: () => void

  constructor(changed: () => void) {
    this.changed = changed
  }

  over<Row extends { id: string } & Partial<Fields>>(row: Row): Row & Partial<Fields> {
    let shown = row
    for (const choice of this.all)
      if (choice.id === row.id && holds(choice, Reflect.get(shown, choice.field), false))
        shown = { ...shown, [choice.field]: choice.value }
    return shown
  }

  /** The rows as the computer tells them by now. Gives whether that ends a choice. */
  hear(rows: readonly { id: string }[], isCurrent: boolean): boolean {
    if (this.all.length === 0) return false
    const shown = new Map(rows.map(row => [row.id, row]))
    const held = this.all.filter(choice => {
      const { id, field, value, state } = choice
      const row = shown.get(id)
      if (state === 'answered' && !(row && isCurrent)) choice.state = 'old'
      if (!row) return true
      if (!holds(choice, Reflect.get(row, field), isCurrent)) return false
      shown.set(id, { ...row, [field]: value })
      return true
    })
    const isSame = held.length === this.all.length
    this.all = held
    return !isSame
  }

  /** What fails is taken back: what it had covered shows again. */
  async choose(
    row: { id: string } & Partial<Fields>,
    fields: Partial<Fields>,
    asking: Promise<unknown>,
  ): Promise<void> {
    const shown = this.over(row)
    const choices = Object.entries(fields).map(([field, value]): Chosen => {
      return { id: row.id, field, value, from: Reflect.get(shown, field), state: 'asked' }
    })
    this.all = [...this.all, ...choices]
    this.changed()
    try {
      await asking
      for (const choice of choices) choice.state = 'answered'
    } catch (failure) {
      this.all = this.all.filter(choice => !choices.includes(choice))
      throw failure
    } finally {
      this.changed()
    }
  }
}
