// For what is asked for beside the stream that tells of it: an answer that comes late must not cover what was told since,
// nor an answer that was asked for later.
export class NewestAnswer {
  private count = 0
  private shown = 0

  /** Call it before asking. What it gives says, once the answer is there, whether that is still the newest. */
  ask(): () => boolean {
    const asked = ++this.count
    return () => {
      if (asked < this.shown) return false
      this.shown = asked
      return true
    }
  }

  told(): void {
    this.shown = ++this.count
  }
}
