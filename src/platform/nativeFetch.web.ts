// In a browser the global client is the native one.
export async function loadNativeFetch(): Promise<typeof globalThis.fetch | null> {
  return null
}
