// Sends the app's own HTTP requests to the computer. Uses the platform's native client if there is one and it is
// switched on, otherwise the standard client.
import type { Clock } from './clock'

export type Fetch = (input: string | URL | Request, init?: RequestInit) => Promise<Response>

export interface FetchTimeouts {
  /** Aborts the request, without a second attempt. */
  signal?: AbortSignal
  /** Time limit for both attempts together. */
  timeoutMs: number
  /** Defaults to 1500. If this equals `timeoutMs`, there is no second attempt. */
  firstAttemptTimeoutMs?: number
}

export interface PlatformHttpClient {
  /** Switches the native client on or off. Called when the app starts. */
  setAndroidFetchEnabled(enabled: boolean): void
  platformFetch: Fetch
  /**
   * Sends a request, and tries again over a new connection if there is no quick response. The existing connection may
   * have died while the phone slept.
   */
  fetchWithKeepAliveEviction(
    input: string | URL,
    init: RequestInit,
    timeouts: FetchTimeouts,
  ): Promise<Response>
}

interface HttpClients {
  clock: Clock
  standard: Fetch
  /** Returns null or rejects if the platform has no native client. */
  loadNative(): Promise<Fetch | null>
}

/** Default time limit of the first attempt. */
export const FIRST_HTTP_PROBE_TIMEOUT_MS = 1500
/** Minimum time for a second attempt. A shorter attempt would also fail, and hide why the first one failed. */
const MIN_SECOND_ATTEMPT_MS = 100

export function createPlatformHttpClient({ clock, standard, loadNative }: HttpClients): PlatformHttpClient {
  let enabled = false
  let native: Fetch | null = null

  async function selectClient(): Promise<Fetch> {
    if (native) return native
    if (!enabled) return standard
    const loaded = await loadNative().catch(() => null)
    if (!loaded) return standard
    if (enabled) native = adaptNativeFetch(loaded)
    return native ?? standard
  }

  const platformFetch: Fetch = async (input, init) => (await selectClient())(input, init)

  async function attempt(
    input: string | URL,
    init: RequestInit,
    timeoutMs: number,
    signal: AbortSignal | undefined,
  ): Promise<Response> {
    const controller = new AbortController()
    const abort = () => controller.abort()
    if (signal?.aborted) abort()
    signal?.addEventListener('abort', abort)
    const stopTimer = clock.after(timeoutMs, abort)
    try {
      return await platformFetch(input, { ...init, signal: controller.signal })
    } finally {
      stopTimer()
      signal?.removeEventListener('abort', abort)
    }
  }

  return {
    setAndroidFetchEnabled(on) {
      enabled = on
      native = null
    },
    platformFetch,
    async fetchWithKeepAliveEviction(
      input,
      init,
      { signal, timeoutMs, firstAttemptTimeoutMs = FIRST_HTTP_PROBE_TIMEOUT_MS },
    ) {
      const start = clock.now()
      const firstInit = { cache: 'no-store', ...init } as const
      try {
        return await attempt(input, firstInit, Math.min(timeoutMs, firstAttemptTimeoutMs), signal)
      } catch (failure) {
        const remainingMs = Math.min(timeoutMs, timeoutMs - (clock.now() - start))
        if (signal?.aborted || remainingMs <= MIN_SECOND_ATTEMPT_MS) throw failure
        const headers = addMissingHeaders(init.headers, { connection: 'close', 'cache-control': 'no-store' })
        return attempt(input, { ...init, cache: 'no-store', headers }, remainingMs, signal)
      }
    },
  }
}

/**
 * Passes only the options that native clients support. They don't know the `cache` option, so "no-store" is sent as a
 * header.
 */
function adaptNativeFetch(native: Fetch): Fetch {
  return (input, init = {}) => {
    const url = typeof input === 'string' ? input : input instanceof URL ? input.href : input.url
    const headers =
      init.cache === 'no-store'
        ? addMissingHeaders(init.headers, { 'cache-control': 'no-store' })
        : init.headers
    return native(url, {
      ...(init.method && { method: init.method }),
      ...(headers && { headers }),
      ...(init.body != null && { body: init.body }),
      ...(init.signal && { signal: init.signal }),
      credentials: init.credentials ?? 'omit',
      ...(init.redirect && { redirect: init.redirect }),
    })
  }
}

/** Adds the headers from `defaultHeaders`, but doesn't replace headers that are already in `currentHeaders`. */
function addMissingHeaders(
  currentHeaders: HeadersInit | undefined,
  defaultHeaders: Record<string, string>,
): Headers {
  const headers = new Headers(currentHeaders)
  for (const [name, value] of Object.entries(defaultHeaders)) if (!headers.has(name)) headers.set(name, value)
  return headers
}
