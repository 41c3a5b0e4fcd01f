// What a reading of the computer tells its screen: the same in whichever way it is read. README.md beside this file
// says which way is for what.

export interface QueryResult<Data> {
  /** Null until it was read. It stays as it is when a later reading fails, or the computer is away. */
  data: Data | null
  /** Why it is missing, or not fresh, in the user's words. Null while it may still come. */
  error: string | null
  /** Nothing is known yet, and it may still come. */
  loading: boolean
  /** Reads it anew. Never rejects; resolves when that is shown, or can't be. */
  refresh: () => Promise<void>
}
