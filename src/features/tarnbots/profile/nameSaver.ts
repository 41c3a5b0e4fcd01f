// Changes to a Tarnbot that need no button: they go out one after the other, a name when the user stops typing.
import type { Clock, Stop } from '@/tarn/clock'

const PAUSE_MS = 700

export class NameSaver {
  private pending: string | null = null
  private stop: Stop = () => {}
  private readonly clock: Clock
  private readonly send: (name: string) => Promise<boolean>
  private saved: string

  /** `saved` is the name that the computer has; `send` resolves to whether it took the new one. */
  constructor(clock: Clock, saved: string, send: (name: string) => Promise<boolean>) {
    this.clock = clock
    this.saved = saved
    this.send = send
  }

  typed(text: string): void {
    this.stop()
    const name = text.trim()
    this.pending = name && name !== this.saved ? name : null
    if (this.pending) this.stop = this.clock.after(PAUSE_MS, () => this.flush())
  }

  /** Also when the page closes: a name that was just typed is not lost. */
  flush(): void {
    this.stop()
    const name = this.pending
    this.pending = null
    if (!name || name === this.saved) return
    void this.send(name).then(taken => {
      if (taken) this.saved = name
    })
  }
}
