// What the user chose, until the computer says something else. It shows at once, over what the computer tells.
import { structuralEqual } from './structuralEqual'

export interface OptimisticUpdate {
  readonly id: string
  readonly field: string
  readonly value: unknown
  /** What the computer may still tell from before it: its own word, and earlier choices. */
  earlierValues: readonly unknown[]
  /** The computer has taken what is "answered". Once that is "old", the computer's next word counts, also an unchanged one. */
  state: 'asked' | 'answered' | 'old'
}

/** Until the computer tells it, or has answered and tells anything else that is new. */
function hidesReported({ value, earlierValues, state }: OptimisticUpdate, reported: unknown): boolean {
  const isReported = structuralEqual(value, reported)
  const isEarlierValue = earlierValues.some(each => structuralEqual(each, reported))
  return state === 'asked' ? isEarlierValue || !isReported : isEarlierValue && !isReported
}

/** For things that the computer tells by their ids. `Fields` can be chosen. */
export class OptimisticUpdates<Fields extends object> {
  /** The newest of a field counts; those before it do where it is refused. */
  private updates: readonly OptimisticUpdate[] = []
  private readonly onChange: () => void

  constructor(onChange: () => void) {
    this.onChange = onChange
  }

  applyTo<Reported extends Partial<Fields>>(id: string, reported: Reported): Reported & Partial<Fields> {
    let shown = reported
    for (const update of this.updates)
      if (
        update.id === id &&
        this.isNewestUpdateOfField(update) &&
        hidesReported(update, Reflect.get(reported, update.field))
      )
        shown = { ...shown, [update.field]: update.value }
    return shown
  }

  // ---- What the computer tells

  /** `told` gives what is told now. Gives whether that ends a choice. */
  reconcile(findReportedItem: (id: string) => object | undefined): boolean {
    const isStillNeeded = (update: OptimisticUpdate, now: object) =>
      update.state !== 'old' && hidesReported(update, Reflect.get(now, update.field))
    for (const update of this.updates) {
      const now = findReportedItem(update.id)
      // What it tells first of a chat that just began may come from before every choice.
      if (now && update.state === 'asked')
        update.earlierValues = update.earlierValues.map(each => each ?? Reflect.get(now, update.field))
      const index = update.earlierValues.findIndex(
        each => now && structuralEqual(each, Reflect.get(now, update.field)),
      )
      // It doesn't tell again what came before that.
      if (index > 0) update.earlierValues = update.earlierValues.slice(index)
    }
    const before = this.updates
    this.updates = before.filter(update => {
      const now = findReportedItem(update.id)
      return !now || (isStillNeeded(update, now) && isStillNeeded(this.newestUpdate(update)!, now))
    })
    return this.updates.length < before.length
  }

  /** A list that is told again and again. What it names no more is told anew when it comes back. */
  reconcileList(list: readonly { id: string }[], isCurrent: boolean): boolean {
    const reported = new Map(isCurrent ? list.map(each => [each.id, each]) : [])
    this.expireOnNextReport(id => !reported.has(id))
    return this.reconcile(id => reported.get(id))
  }

  /** What is told next holds what was answered so far, unless it was changed at the computer since. */
  expireOnNextReport(isIncluded: (id: string) => boolean = () => true): void {
    for (const update of this.updates)
      if (update.state === 'answered' && isIncluded(update.id)) update.state = 'old'
  }

  // ---- What the user chooses

  async updateDuring(
    id: string,
    reported: Partial<Fields>,
    fields: Partial<Fields>,
    request: Promise<unknown>,
  ): Promise<void> {
    const updates = this.addFieldUpdates(id, reported, fields)
    try {
      await request
    } catch (failure) {
      this.rollBack(updates)
      throw failure
    }
    this.markAccepted(updates)
  }

  addFieldUpdates(
    itemId: string,
    reportedFields: Partial<Fields>,
    changedFields: Partial<Fields>,
  ): OptimisticUpdate[] {
    const updates = Object.entries(changedFields).map(([field, value]): OptimisticUpdate => {
      const earlier = this.newestUpdate({ id: itemId, field })
      const earlierValues = [
        Reflect.get(reportedFields, field),
        ...(earlier ? [...earlier.earlierValues, earlier.value] : []),
      ]
      return { id: itemId, field, value, earlierValues, state: 'asked' }
    })
    this.updates = [...this.updates, ...updates]
    this.onChange()
    return updates
  }

  markAccepted(updates: readonly OptimisticUpdate[]): void {
    for (const update of updates) update.state = 'answered'
    this.onChange()
  }

  /** What they had covered shows again. */
  rollBack(updates: readonly OptimisticUpdate[]): void {
    this.updates = this.updates.filter(update => !updates.includes(update))
    this.onChange()
  }

  /** The user hasn't chosen otherwise since. */
  isNewestUpdateOfField(update: OptimisticUpdate): boolean {
    return (this.newestUpdate(update) ?? update) === update
  }

  /** The computer hasn't answered to the newest choice yet. */
  isFieldUpdatePending(id: string, field: string): boolean {
    return this.newestUpdate({ id, field })?.state === 'asked'
  }

  private newestUpdate({ id, field }: Pick<OptimisticUpdate, 'id' | 'field'>): OptimisticUpdate | undefined {
    return this.updates.findLast(update => update.id === id && update.field === field)
  }
}
