// Browsers need no other client than the global `fetch`.
export async function loadNativeFetch(): Promise<typeof globalThis.fetch | null> {
  return null
}
