// The app's timers. Their ids are numbers, as on a phone, and all of them are cleared when the app ends.
export class AppTimerRegistry {
  private readonly runSafely: (where: string, run: () => unknown) => void
  private readonly timeouts = new Map<number, NodeJS.Timeout>()
  /** Timers that were due while the timers were stopped, by id. Null while timers run. */
  private overdue: Map<number, () => void> | null = null
  private lastId = 0

  constructor(runSafely: (where: string, run: () => unknown) => void) {
    this.runSafely = runSafely
  }

  after(ms: unknown, run: () => unknown): number {
    return this.registerTimer(id => {
      const fire = () => {
        this.timeouts.delete(id)
        this.runSafely('A timer', run)
      }
      return setTimeout(() => this.fireOrPostpone(id, fire), Number(ms) || 0)
    })
  }

  every(ms: unknown, run: () => unknown): number {
    const fire = () => this.runSafely('A timer', run)
    return this.registerTimer(id => setInterval(() => this.fireOrPostpone(id, fire), Number(ms) || 1))
  }

  clear(id: number): void {
    clearTimeout(this.timeouts.get(id))
    this.timeouts.delete(id)
    this.overdue?.delete(id)
  }

  clearAll(): void {
    for (const id of [...this.timeouts.keys()]) this.clear(id)
  }

  /** From now on, no timer runs until `resume` is called. */
  pause(): void {
    this.overdue ??= new Map()
  }

  /** Runs the timers that were due in the meantime, each of them once. */
  resume(): void {
    const { overdue } = this
    this.overdue = null
    // A timer may clear the next ones.
    for (const [id, fire] of overdue ?? []) if (this.timeouts.has(id)) fire()
  }

  private fireOrPostpone(id: number, fire: () => void): void {
    if (this.overdue) this.overdue.set(id, fire)
    else fire()
  }

  private registerTimer(startTimer: (id: number) => NodeJS.Timeout): number {
    const id = ++this.lastId
    this.timeouts.set(id, startTimer(id))
    return id
  }
}
