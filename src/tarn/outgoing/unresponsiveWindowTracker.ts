// Several windows of a browser can show the same messages. Each message is sent by the window in which it was written.
// If that window is closed or doesn't respond, another one takes over.
import type { Clock } from '../clock'

export interface BrowserWindowRegistry {
  /** Name of this window. Empty if there can be only one. */
  readonly own: string
  /** Resolves once the window with this name is closed, even if it has crashed. */
  whenClosed(name: string): Promise<void>
}

export const SINGLE_WINDOW_REGISTRY: BrowserWindowRegistry = { own: '', whenClosed: async () => {} }

/**
 * How long other windows wait before they take over a message. The browser may have suspended the window that should
 * send it.
 */
export const WINDOW_RESPONSE_TIMEOUT_MS = 10_000

export class UnresponsiveWindowTracker {
  /** Names of closed windows, and ids of messages that another window hasn't sent in time. */
  private readonly abandoned = new Set<string>()
  private readonly watched = new Set<string>()
  private readonly windows: BrowserWindowRegistry
  private readonly clock: Clock
  private readonly onAbandoned: () => void

  /** `onAbandoned` is called whenever there may be a message to take over. */
  constructor({ windows, clock }: { windows: BrowserWindowRegistry; clock: Clock }, onAbandoned: () => void) {
    this.windows = windows
    this.clock = clock
    this.onAbandoned = onAbandoned
  }

  /**
   * Whether another window is responsible for the message. The time limit for that window starts with the first call in
   * which `isOnline` is true.
   */
  shouldOtherWindowSendMessage({ id, window }: { id: string; window?: string }, isOnline: boolean): boolean {
    const { windows, clock, abandoned, watched } = this
    if (!window || window === windows.own) {
      // Reset the time limit. If another window takes over the message later, that window gets the full time as well.
      abandoned.delete(id)
      watched.delete(id)
      return false
    }
    if (abandoned.has(window) || abandoned.has(id)) return false
    const markAbandoned = (name: string) => () => {
      abandoned.add(name)
      this.onAbandoned()
    }
    if (!watched.has(window)) windows.whenClosed(window).then(markAbandoned(window), markAbandoned(window))
    if (!watched.has(id) && isOnline) clock.after(WINDOW_RESPONSE_TIMEOUT_MS, markAbandoned(id))
    watched.add(window)
    if (isOnline) watched.add(id)
    return true
  }
}
