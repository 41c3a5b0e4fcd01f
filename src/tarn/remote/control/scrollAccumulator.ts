// Makes whole scroll steps of the fractions that a finger goes, and keeps what is left of them.
export class ScrollAccumulator {
  private restX = 0
  private restY = 0

  push(dx: number, dy: number): { dx: number; dy: number } {
    const [x, y] = [this.restX + dx, this.restY + dy]
    // A zero has no sign here.
    const step = { dx: Math.trunc(x) || 0, dy: Math.trunc(y) || 0 }
    this.restX = x - step.dx
    this.restY = y - step.dy
    return step
  }

  reset(): void {
    this.restX = 0
    this.restY = 0
  }
}
