// The platform's own HTTP client, which supports abort signals and all request headers.
export async function loadNativeFetch(): Promise<typeof globalThis.fetch | null> {
  const { fetch } = await import('expo/fetch')
  return fetch as unknown as typeof globalThis.fetch
}
