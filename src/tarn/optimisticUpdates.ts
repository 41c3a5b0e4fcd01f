// Changes that the user has just made. They are shown instead of the computer's values until the computer reports the
// change, or something newer.
import { structuralEqual } from './structuralEqual'

export interface OptimisticUpdate {
  readonly id: string
  readonly field: string
  readonly value: unknown
  /** Values from before this change. The computer may still report them for a while. */
  earlierValues: readonly unknown[]
  /**
   * "asked": the computer hasn't responded yet. "answered": it has accepted the change, but may still report an older
   * value. "old": the next reported value replaces the change, whatever it is.
   */
  state: 'asked' | 'answered' | 'old'
}

/**
 * Whether to show the user's change instead of the value that the computer reports. Once the computer has accepted the
 * change, this is true only while it still reports an older value.
 */
function hidesReported({ value, earlierValues, state }: OptimisticUpdate, reported: unknown): boolean {
  const isReported = structuralEqual(value, reported)
  const isEarlierValue = earlierValues.some(each => structuralEqual(each, reported))
  return state === 'asked' ? isEarlierValue || !isReported : isEarlierValue && !isReported
}

/**
 * Contains the changes to a list of items, each of which has an id. `Fields` are the fields that the user can change.
 */
export class OptimisticUpdates<Fields extends object> {
  /** Only the latest change of a field is shown. Earlier changes are needed in case the latest one is refused. */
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

  // ---- Reports from the computer

  /**
   * Removes the changes that the computer has reported or overwritten. `findReportedItem` returns an item as the
   * computer reports it now. Returns whether any change was removed.
   */
  reconcile(findReportedItem: (id: string) => object | undefined): boolean {
    const isStillNeeded = (update: OptimisticUpdate, reportedItem: object) =>
      update.state !== 'old' && hidesReported(update, Reflect.get(reportedItem, update.field))
    for (const update of this.updates) {
      const reportedItem = findReportedItem(update.id)
      // For a new chat, the value before the change is unknown. Use the first reported value, because that report may
      // be older than the change.
      if (reportedItem && update.state === 'asked')
        update.earlierValues = update.earlierValues.map(
          each => each ?? Reflect.get(reportedItem, update.field),
        )
      const index = update.earlierValues.findIndex(
        each => reportedItem && structuralEqual(each, Reflect.get(reportedItem, update.field)),
      )
      // Remove all values before the reported one, because the computer won't report them again.
      if (index > 0) update.earlierValues = update.earlierValues.slice(index)
    }
    const before = this.updates
    this.updates = before.filter(update => {
      const reportedItem = findReportedItem(update.id)
      return (
        !reportedItem ||
        (isStillNeeded(update, reportedItem) && isStillNeeded(this.newestUpdate(update)!, reportedItem))
      )
    })
    return this.updates.length < before.length
  }

  /**
   * Call this with each list that the computer sends. If the list is outdated (`isListCurrent` is false), its values
   * are ignored. Accepted changes of items that have no current value here end with the next value that is reported.
   */
  reconcileWithList(reportedList: readonly { id: string }[], isListCurrent: boolean): boolean {
    const reported = new Map(isListCurrent ? reportedList.map(each => [each.id, each]) : [])
    this.expireAcceptedUpdates(id => !reported.has(id))
    return this.reconcile(id => reported.get(id))
  }

  /**
   * Call this when the next report will include all changes that the computer has accepted so far. A different value in
   * that report is newer than the change.
   */
  expireAcceptedUpdates(shouldExpire: (id: string) => boolean = () => true): void {
    for (const update of this.updates)
      if (update.state === 'answered' && shouldExpire(update.id)) update.state = 'old'
  }

  // ---- Changes by the user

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

  /** Removes the changes, so that the previous values are shown again. */
  rollBack(updates: readonly OptimisticUpdate[]): void {
    this.updates = this.updates.filter(update => !updates.includes(update))
    this.onChange()
  }

  /** True unless the user has changed the same field again since this change. */
  isNewestUpdateOfField(update: OptimisticUpdate): boolean {
    return (this.newestUpdate(update) ?? update) === update
  }

  /** Whether the computer still has to respond to the latest change of the field. */
  isFieldUpdatePending(id: string, field: string): boolean {
    return this.newestUpdate({ id, field })?.state === 'asked'
  }

  private newestUpdate({ id, field }: Pick<OptimisticUpdate, 'id' | 'field'>): OptimisticUpdate | undefined {
    return this.updates.findLast(update => update.id === id && update.field === field)
  }
}
