// Converts the movement of a finger to whole scroll steps. The remaining fraction is added to the next movement.
export class ScrollAccumulator {
  private remainderX = 0
  private remainderY = 0

  push(fractionalDx: number, fractionalDy: number): { dx: number; dy: number } {
    const [x, y] = [this.remainderX + fractionalDx, this.remainderY + fractionalDy]
    // `|| 0` turns -0 into 0.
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
