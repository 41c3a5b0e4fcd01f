// Makes whole scroll steps of the fractions that a finger goes, and keeps what is left of them.
export class ScrollAccumulator {
  private remainderX = 0
  private remainderY = 0

  push(dx: number, dy: number): { dx: number; dy: number } {
    const [x, y] = [this.remainderX + dx, this.remainderY + dy]
    // A zero has no sign here.
    const step = { dx: Math.trunc(x) || 0, dy: Math.trunc(y) || 0 }
    this.remainderX = x - step.dx
    this.remainderY = y - step.dy
    return step
  }

  reset(): void {
    this.remainderX = 0
    this.remainderY = 0
  }
}
