// The result of all hooks that read data from the computer. README.md in this folder explains which hook to use when.

export interface QueryResult<Data> {
  /** Null before the first response. Stays the same when a later request fails or the computer is offline. */
  data: Data | null
  /**
   * Message for the user that says why the data is missing or out of date. Null while the first response can still
   * arrive. After an error of the computer, the message stays until the next response.
   */
  error: string | null
  /** There is no data yet, but it can still arrive. */
  loading: boolean
  /** Requests the data again. Never rejects. Resolves when the new data is shown, or couldn't be loaded. */
  refresh: () => Promise<void>
}
