// Protects data that arrives in two ways: in responses to requests, and over a stream. A late response must not
// overwrite newer data from the stream or from a later request.
export class StaleResponseGuard {
  private lastRequest = 0
  private newestAccepted = 0

  /**
   * Call this before the request. Once the response has arrived, the returned function tells whether it is still the
   * newest.
   */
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
