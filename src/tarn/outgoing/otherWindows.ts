// A browser can have several windows that show the same messages. Each is sent by the one in which it was written;
// what that leaves behind is sent from here.
import type { Clock } from '../clock'

export interface Windows {
  /** Empty where there is only one. */
  readonly own: string
  /** Resolves once the window with this name is closed, however that came. */
  whenClosed(name: string): Promise<void>
}

export const ONE_WINDOW: Windows = { own: '', whenClosed: async () => {} }

/** How long a message is left to the window in which it was sent: that may be asleep. */
export const OTHER_WINDOW_MS = 10_000

export class OtherWindows {
  /** Windows that are closed, and messages that another one has had for long enough. */
  private readonly abandoned = new Set<string>()
  private readonly awaited = new Set<string>()
  private readonly windows: Windows
  private readonly clock: Clock
  private readonly look: () => void

  /** `look` runs whenever something may have been left behind. */
  constructor({ windows, clock }: { windows: Windows; clock: Clock }, look: () => void) {
    this.windows = windows
    this.clock = clock
    this.look = look
  }

  /** Whether another window sends it. Its time only runs while it `canLeave`. */
  isElsewhere({ id, window }: { id: string; window?: string }, canLeave: boolean): boolean {
    const { windows, clock, abandoned, awaited } = this
    if (!window || window === windows.own) {
      // Whoever takes it over next has as long for it.
      abandoned.delete(id)
      awaited.delete(id)
      return false
    }
    if (abandoned.has(window) || abandoned.has(id)) return false
    const takeOver = (name: string) => () => {
      abandoned.add(name)
      this.look()
    }
    if (!awaited.has(window)) windows.whenClosed(window).then(takeOver(window), takeOver(window))
    if (!awaited.has(id) && canLeave) clock.after(OTHER_WINDOW_MS, takeOver(id))
    awaited.add(window)
    if (canLeave) awaited.add(id)
    return true
  }
}
