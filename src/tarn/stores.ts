// The stores that the core is handed: a synchronous one for records, a secure one for the identity.
export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

export interface SecretStore {
  /** Null only when nothing is stored; a locked phone throws, or a pairing would be taken for missing. */
  read(key: string): Promise<string | null>
  write(key: string, text: string): Promise<void>
  remove(key: string): Promise<void>
}
