// Recognises failures by their words: neither the desktop nor its agents name them in any other way.

/** Tells whether a text contains any of the phrases, whatever the letter case. */
export function mentions(text: string, phrases: readonly string[]): boolean {
  const lower = text.toLowerCase()
  return phrases.some(phrase => lower.includes(phrase.toLowerCase()))
}

/** Whole texts that the app itself fails with. */
export const UPDATE_TARN = "This isn't available on this computer yet. Update Tarn on the computer to use it."
export const SIGN_OUT_UNFINISHED =
  'Sign-out is not finished. This phone is disconnected. Try signing out again before reopening Tarn.'
export const NO_GIT = "This folder doesn't use Git, so Tarn can't show its changes or make a copy of it."

export const SAYS_NO_GIT = /not a git repository/i
export const TURN_STILL_RUNNING = ['active or queued turn', 'has an active turn']
export const SERVICE_BUSY = ['overloaded', 'high demand', 'at capacity', 'service is busy']
export const COMPUTER_UNREACHABLE = [
  "can't reach tarn",
  'connection to tarn dropped',
  'did not answer in time',
  'disconnected',
]
/** How browsers and phones themselves put it that a request got no answer, or one that is no JSON. */
const NETWORK_FAILURE =
  /^(?:TypeError: |AbortError: |TimeoutError: )?(?:failed to fetch|load failed|networkerror\b|network request failed|network error|the (?:network connection was lost|internet connection appears)|fetch failed|(?:the (?:operation|user) (?:was )?abort|signal (?:is aborted|timed out)|aborted$)|unexpected (?:token|end of)|json parse error|json\.parse)/i
/** The same in the words of the phones' own network code, which a computer may say of something else. */
const NO_NETWORK_ON_PHONE =
  /^(?:unable to resolve host|failed to connect|(?:software caused )?connection|network is unreachable|no route to host|socket (?:is )?closed|stream was reset|ssl handshake|(?:read |connect )?time(?:out|d out)|read error|the request timed out|could not connect|a (?:server with the specified hostname|data connection)|an ssl error|请求超时|未能(?:找到|连接)|网络连接|似乎已断开)/i

export function isNetworkFailure(text: string): boolean {
  const cause = phoneCause(text)
  return NETWORK_FAILURE.test(text) || (cause !== null && NO_NETWORK_ON_PHONE.test(cause))
}

/** A phone's module that fails is wrapped in words about the call. What happened stands last, after its class. */
export function phoneCause(text: string): string | null {
  const [, ...causes] = text.split('→ Caused by: ')
  return causes.at(-1)?.replace(/^[\w.$]+(?:Exception|Error): /, '') ?? null
}

export const PAIRING_GONE = ['no longer paired', 'sign in again']

const PROCESS_GONE =
  /stdout closed before process shutdown|codex app-server exited|claude code process (?:exited|terminated)|gemini acp session exited|antigravity (?:cli|acp) exited|server exited unexpectedly|pi exited \(|(?:acp|agent) connection closed|before process shutdown|process-tree exit/i

/** True when the text says that the agent's process went away by itself. */
export function isTransientProcessShutdownError(text: string): boolean {
  return PROCESS_GONE.test(text)
}
