// Recognizes failures by their messages, because neither the desktop nor the agents send error codes.

/** Whether the text contains any of the phrases. Ignores case. */
export function includesAnyPhrase(text: string, phrases: readonly string[]): boolean {
  const lower = text.toLowerCase()
  return phrases.some(phrase => lower.includes(phrase.toLowerCase()))
}

/** This text and the next two are messages of errors that the app itself throws. */
export const UPDATE_TARN = "This isn't available on this computer yet. Update Tarn on the computer to use it."
export const SIGN_OUT_UNFINISHED_TEXT =
  'Sign-out is not finished. This phone is disconnected. Try signing out again before reopening Tarn.'
export const NOT_A_GIT_REPOSITORY_TEXT =
  "This folder doesn't use Git, so Tarn can't show its changes or make a copy of it."

export const NOT_A_GIT_REPOSITORY_PATTERN = /not a git repository/i
export const TURN_RUNNING_PHRASES = ['active or queued turn', 'has an active turn']
export const SERVICE_BUSY_PHRASES = ['overloaded', 'high demand', 'at capacity', 'service is busy']
export const COMPUTER_UNREACHABLE_PHRASES = [
  "can't reach tarn",
  'connection to tarn dropped',
  'did not answer in time',
  'disconnected',
]
/** Messages of browsers and phones for a request that got no response, or an invalid one. */
const NETWORK_FAILURE_PATTERN =
  /^(?:TypeError: |AbortError: |TimeoutError: )?(?:failed to fetch|load failed|networkerror\b|network request failed|network error|the (?:network connection was lost|internet connection appears)|fetch failed|(?:the (?:operation|user) (?:was )?abort|signal (?:is aborted|timed out)|aborted$)|unexpected (?:token|end of)|json parse error|json\.parse)/i
/**
 * Messages of the phones' native network code for a request that got no response. Only use this for errors from the
 * phone, because a computer may use the same words for something else.
 */
const PHONE_NETWORK_PATTERN =
  /^(?:unable to resolve host|failed to connect|(?:software caused )?connection|network is unreachable|no route to host|socket (?:is )?closed|stream was reset|ssl handshake|(?:read |connect )?time(?:out|d out)|read error|the request timed out|could not connect|a (?:server with the specified hostname|data connection)|an ssl error|请求超时|未能(?:找到|连接)|网络连接|似乎已断开)/i

export function isNetworkFailure(errorText: string): boolean {
  const cause = extractNativeErrorCause(errorText)
  return NETWORK_FAILURE_PATTERN.test(errorText) || (cause !== null && PHONE_NETWORK_PATTERN.test(cause))
}

/**
 * Returns the cause of an error in one of the phone's native modules: "Call failed → Caused by: java.io.IOException:
 * timeout" → "timeout". Null for other errors.
 */
export function extractNativeErrorCause(errorText: string): string | null {
  const [, ...causes] = errorText.split('→ Caused by: ')
  return causes.at(-1)?.replace(/^[\w.$]+(?:Exception|Error): /, '') ?? null
}

/** Doesn't include "sign in again", because that is also in the errors of agents whose login has expired. */
export const PAIRING_REMOVED_PHRASES = ['no longer paired']

const PROCESS_EXIT_PATTERN =
  /stdout closed before process shutdown|codex app-server exited|claude code process (?:exited|terminated)|gemini acp session exited|antigravity (?:cli|acp) exited|server exited unexpectedly|pi exited \(|(?:acp|agent) connection closed|before process shutdown|process-tree exit/i

/** Whether the message means that the agent's process has ended unexpectedly. */
export function isTransientProcessShutdownError(errorText: string): boolean {
  return PROCESS_EXIT_PATTERN.test(errorText)
}

/** Matches messages of agents that aren't signed in on the computer, or whose login has expired. */
export const AGENT_SIGN_IN_PATTERN =
  /^(?:(?:not logged in\s*[·–:-]\s*)?please run\s+\/login\b|(?:invalid api key|authentication failed|failed to authenticate|oauth token)\b)|\brun\s+`?claude auth login\b/i

/** Matches messages about services that an agent uses. The user signs in to them elsewhere. */
const AGENT_SERVICE_PATTERN = /\b(?:mcp|connector|plugin)\b/i

/**
 * Whether a turn has failed because its agent isn't signed in. Only use this for errors, because agents also write about
 * logins in their replies.
 */
export const isAgentSignInError = (errorText: string): boolean =>
  !AGENT_SERVICE_PATTERN.test(errorText) &&
  (AGENT_SIGN_IN_PATTERN.test(errorText) ||
    includesAnyPhrase(errorText, ['please run /login', 'sign in again']))
