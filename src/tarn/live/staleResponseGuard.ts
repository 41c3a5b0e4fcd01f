// For what is asked for beside the stream that tells of it: an answer that comes late must not cover what was told since,
// nor an answer that was asked for later.
export class StaleResponseGuard {
  private lastRequest = 0
  private newestAccepted = 0

  /** Call it before asking. What it gives says, once the answer is there, whether that is still the newest. */
  createNewestResponseCheck(): () => boolean {
    const requestNumber = ++this.lastRequest
    return () => {
      if (requestNumber < this.newestAccepted) return false
      this.newestAccepted = requestNumber
      return true
    }
  }

  ignorePendingResponses(): void {
    this.newestAccepted = ++this.lastRequest
  }
}
