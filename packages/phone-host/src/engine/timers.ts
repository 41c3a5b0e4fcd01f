// Timers of an app: numbers, as on a phone, and gone with the app.
export class Timers {
  private readonly guard: (where: string, run: () => unknown) => void
  private readonly running = new Map<number, NodeJS.Timeout>()
  private last = 0

  constructor(guard: (where: string, run: () => unknown) => void) {
    this.guard = guard
  }

  after(ms: unknown, run: () => unknown): number {
    return this.start(id => {
      // The id is removed before the callback runs, so the map holds only timeouts that are still
      // pending.
      const fire = () => {
        this.running.delete(id)
        this.guard('A timer', run)
      }
      return setTimeout(fire, Number(ms) || 0)
    })
  }

  every(ms: unknown, run: () => unknown): number {
    // An interval keeps its id until it is cleared. A missing, invalid or zero period becomes 1
    // ms.
    return this.start(() => setInterval(() => this.guard('A timer', run), Number(ms) || 1))
  }

  clear(id: number): void {
    // Also stops intervals; an unknown id does nothing.
    clearTimeout(this.running.get(id))
    this.running.delete(id)
  }

  clearAll(): void {
    for (const id of [...this.running.keys()]) this.clear(id)
  }

  private start(begin: (id: number) => NodeJS.Timeout): number {
    // The first id is 1, so 0 is never a timer.
    const id = ++this.last
    this.running.set(id, begin(id))
    return id
  }
}
