// The app's timers. Their ids are numbers, as on a phone, and all of them are cleared when the app ends.
export class AppTimerRegistry {
  private readonly runSafely: (where: string, run: () => unknown) => void
  private readonly timeouts = new Map<number, NodeJS.Timeout>()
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
      return setTimeout(fire, Number(ms) || 0)
    })
  }

  every(ms: unknown, run: () => unknown): number {
    return this.registerTimer(() => setInterval(() => this.runSafely('A timer', run), Number(ms) || 1))
  }

  clear(id: number): void {
    clearTimeout(this.timeouts.get(id))
    this.timeouts.delete(id)
  }

  clearAll(): void {
    for (const id of [...this.timeouts.keys()]) this.clear(id)
  }

  private registerTimer(startTimer: (id: number) => NodeJS.Timeout): number {
    const id = ++this.lastId
    this.timeouts.set(id, startTimer(id))
    return id
  }
}
