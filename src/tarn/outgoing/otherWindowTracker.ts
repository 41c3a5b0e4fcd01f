// A browser can have several windows that show the same messages. Each is sent by the one in which it was written;
// what that leaves behind is sent from here.
import type { Clock } from '../clock'

export interface BrowserWindowMonitor {
  /** Empty where there is only one. */
  readonly own: string
  /** Resolves once the window with this name is closed, however that came. */
  whenClosed(name: string): Promise<void>
}

export const SINGLE_WINDOW: BrowserWindowMonitor = { own: '', whenClosed: async () => {} }

/** How long a message is left to the window in which it was sent: that may be asleep. */
export const MESSAGE_TAKEOVER_DELAY_MS = 10_000

export class OtherWindowTracker {
  /** Windows that are closed, and messages that another one has had for long enough. */
  private readonly abandoned = new Set<string>()
  private readonly watched = new Set<string>()
  private readonly windows: BrowserWindowMonitor
  private readonly clock: Clock
  private readonly onAbandoned: () => void

  /** `onAbandoned` runs whenever something may have been left behind. */
  constructor({ windows, clock }: { windows: BrowserWindowMonitor; clock: Clock }, onAbandoned: () => void) {
    this.windows = windows
    this.clock = clock
    this.onAbandoned = onAbandoned
  }

  /** Whether another window sends it. Its time only runs while it `canSend`. */
  isSentByOtherWindow({ id, window }: { id: string; window?: string }, canSend: boolean): boolean {
    const { windows, clock, abandoned, watched } = this
    if (!window || window === windows.own) {
      // Whoever takes it over next has as long for it.
      abandoned.delete(id)
      watched.delete(id)
      return false
    }
    if (abandoned.has(window) || abandoned.has(id)) return false
    const takeOver = (name: string) => () => {
      abandoned.add(name)
      this.onAbandoned()
    }
    if (!watched.has(window)) windows.whenClosed(window).then(takeOver(window), takeOver(window))
    if (!watched.has(id) && canSend) clock.after(MESSAGE_TAKEOVER_DELAY_MS, takeOver(id))
    watched.add(window)
    if (canSend) watched.add(id)
    return true
  }
}
