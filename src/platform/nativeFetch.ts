// The platform's own HTTP client, which honours abort signals and the headers it is given.
export async function loadNativeFetch(): Promise<typeof globalThis.fetch | null> {
  const { fetch } = await import('expo/fetch')
  return fetch as unknown as typeof globalThis.fetch
}
