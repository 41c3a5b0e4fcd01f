// The door through which the app's own HTTP requests to the computer go. Once switched on, it uses the
// platform's native client; until then, or where there is none, the standard one.
import type { Clock } from './clock'

export type Fetch = (input: string | URL | Request, init?: RequestInit) => Promise<Response>

export interface FetchTimeouts {
  /** The caller's own abort; it is never followed by a second try. */
  signal?: AbortSignal
  /** For both tries together. */
  timeoutMs: number
  /** 1500 when left out. As long as `timeoutMs`, it leaves no time for a second try. */
  firstAttemptTimeoutMs?: number
}

export interface PlatformHttpClient {
  /** Switches the native client on at start-up. */
  setAndroidFetchEnabled(enabled: boolean): void
  platformFetch: Fetch
  /**
   * A request whose first try may be stuck on a kept-alive connection that died while the phone slept: it gets
   * little time, and a second try on a fresh connection gets the rest.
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
  /** Null, or a failure, where the platform has no client of its own. */
  loadNative(): Promise<Fetch | null>
}

export const FIRST_HTTP_PROBE_TIMEOUT_MS = 1500
/** With less time left than this, a second try would only hide the first one's failure. */
const MIN_SECOND_ATTEMPT_MS = 100

export function createPlatformHttpClient({ clock, standard, loadNative }: HttpClients): PlatformHttpClient {
  let enabled = false
  let native: Fetch | null = null

  async function client(): Promise<Fetch> {
    if (native) return native
    if (!enabled) return standard
    const loaded = await loadNative().catch(() => null)
    if (!loaded) return standard
    if (enabled) native = adaptNativeFetch(loaded)
    return native ?? standard
  }

  const platformFetch: Fetch = async (input, init) => (await client())(input, init)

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
      const first = { cache: 'no-store', ...init } as const
      try {
        return await attempt(input, first, Math.min(timeoutMs, firstAttemptTimeoutMs), signal)
      } catch (failure) {
        const left = Math.min(timeoutMs, timeoutMs - (clock.now() - start))
        if (signal?.aborted || left <= MIN_SECOND_ATTEMPT_MS) throw failure
        const headers = addMissingHeaders(init.headers, { connection: 'close', 'cache-control': 'no-store' })
        return attempt(input, { ...init, cache: 'no-store', headers }, left, signal)
      }
    },
  }
}

/** Native clients take only some of the standard options, and know caching only as a header. */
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

/** The given headers, and those of `more` that they don't hold yet. */
function addMissingHeaders(given: HeadersInit | undefined, more: Record<string, string>): Headers {
  const headers = new Headers(given)
  for (const [name, value] of Object.entries(more)) if (!headers.has(name)) headers.set(name, value)
  return headers
}
