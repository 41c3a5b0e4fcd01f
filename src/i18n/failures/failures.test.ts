/*
 * Checks which sentence a raw failure message turns into, in two settings: `plainFailure` and
 * `detailedFailure` for failures in general, `sessionErrorContent` for an error in a chat's turn.
 * The setting matters, as the same text can mean different things: "stream disconnected before
 * completion" is an unreachable computer in the first and a dropped model service in the second.
 * Two tables pair raw messages with expected sentences, and single tests cover the exceptions and
 * Chinese.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting, t } from '..'
import { detailedFailure } from './detailedFailureText'
import { plainFailure } from './plainFailureText'
import { sessionErrorContent } from './sessionErrorContent'
import { UserFacingError } from './userFacingError'

// Known texts are looked up in the Chinese table.
beforeAll(preloadChineseCatalog)
// The language is shared by all tests here, and the last one switches it. Without the reset, a
// test added after it would compare English sentences with Chinese ones.
afterEach(() => setLanguageSetting('en'))

const UNREACHABLE = "Can't reach your computer. Try again when it's back."
const WRONG = 'Something went wrong on your computer.'
const SIGN_OUT =
  'Sign-out is not finished. This phone is disconnected. Try signing out again before reopening Tarn.'

// Several rows guard against matching too much or too little. Capitals in "HAS AN ACTIVE" don't
// matter, and a refused connection to a database isn't taken for an unreachable computer.
// "constructor" would find an inherited property if it were looked up carelessly in a plain
// object. Values that aren't strings get the general sentence.
test.each([
  ['thread 7 HAS AN ACTIVE turn', 'Tarn is still finishing the last reply. Try again in a moment.'],
  ['A pending approval blocks this', 'Tarn is waiting for your answer first.'],
  ['error: serverOverloaded', 'The service is busy right now.'],
  ['codex app-server exited (1)', 'The agent stopped unexpectedly. Try again.'],
  ['stream disconnected before completion', UNREACHABLE],
  [
    'This phone is no longer paired with Tarn. Sign in again with a new code.',
    'This phone was removed from your computer.',
  ],
  ['Your Claude login has expired. Please sign in again.', WRONG],
  [SIGN_OUT, SIGN_OUT],
  [
    'fatal: not a git repository (or any of the parent directories): .git',
    "This folder doesn't use Git, so Tarn can't show its changes or make a copy of it.",
  ],
  ['Details', 'Details'],
  ["This isn't available on the phone yet.", "This isn't available on the phone yet."],
  ['SQLITE_BUSY: database is locked', "This phone couldn't save that just now. Try again, or reopen Tarn."],
  [
    `fetch failed: Call to function 'NativeRequest.start' has been rejected.
→ Caused by: java.net.UnknownHostException: Unable to resolve host "tarn.local": No address associated with hostname`,
    UNREACHABLE,
  ],
  [
    `Call to function 'NativeResponse.arrayBuffer' has been rejected.
→ Caused by: java.net.SocketException: Software caused connection abort`,
    UNREACHABLE,
  ],
  ["Calling the 'arrayBuffer' function has failed\n→ Caused by: The request timed out.", UNREACHABLE],
  [
    `Call to function 'FileSystemFile.write' has been rejected.
→ Caused by: java.io.IOException: No space left on device`,
    'Something went wrong on this phone. Try again, or reopen Tarn.',
  ],
  ['Connection refused by the database', WRONG],
  ['constructor', WRONG],
  ['', WRONG],
  [undefined, WRONG],
  [7, WRONG],
])('the failure %j is shown as "%s"', (raw, sentence) => {
  expect(plainFailure(raw)).toBe(sentence)
  // Strings run a second time inside an `Error`, with a space before and a line break after, so
  // wrapping and outer whitespace must not change the sentence.
  if (typeof raw === 'string') expect(plainFailure(new Error(` ${raw}\n`))).toBe(sentence)
})

test('a network error of the computer itself does not mean that the computer is unreachable', () => {
  // Stands for an error whose message came from the computer: reaching it worked, so a network
  // phrase inside tells of the computer's own trouble.
  class ComputerError extends UserFacingError {
    override readonly isMessageWrittenByApp = false
  }
  // The same message is tried both ways, so only the class of the error can make the difference
  // between the two sentences.
  for (const message of ['fetch failed', 'The plugin server disconnected.'])
    expect([plainFailure(new ComputerError(message)), plainFailure(new Error(message))]).toEqual([
      WRONG,
      UNREACHABLE,
    ])
  // "fetch failed" says no more than the general sentence and gives way to it, while a message
  // without a plain sentence of its own, like the full disk, is shown as it came.
  expect(detailedFailure(new ComputerError('fetch failed'))).toBe(WRONG)
  expect(detailedFailure(new ComputerError('The disk is full.'))).toBe('The disk is full.')
})

// Near misses stand beside the hits: "HTTP 429" is a limit, but the 429 inside "14290" is not. A
// failed sign-in counts as the agent's only when the text points to it, not when git, an MCP
// server or a connector reports one.
test.each([
  ['Stopped waiting. It was not sent again', 'Tarn timed out waiting for the AI service to respond'],
  ['request failed: 504, timed out', 'The AI service took too long to respond.'],
  ['HTTP 429: slow down', 'The service is limiting requests.'],
  ['order 14290 is gone', WRONG],
  ['stream disconnected before completion', 'The connection to the model service dropped.'],
  ['MCP server disconnected', WRONG],
  ['Your Claude login has expired. Please sign in again.', "The agent isn't signed in."],
  ['Not logged in · Please run /login', "The agent isn't signed in."],
  ['API Error: 401 · Please run /login', "The agent isn't signed in."],
  ['git push: Authentication failed', WRONG],
  ['Authentication failed for the MCP server "notion"', WRONG],
  ['The Notion connector has expired. Please sign in again.', WRONG],
  ['This phone is no longer paired with Tarn. Sign in again with a new code.', 'This phone was removed'],
  ['Claude Code process terminated', 'The agent stopped unexpectedly.'],
])('the turn error "%s" is shown as "%s…"', (raw, sentence) => {
  const { message, technical, recovery } = sessionErrorContent(raw)
  // The table holds only the beginnings of sentences. The second argument of `expect` prints the
  // whole message when a row fails.
  expect(message.startsWith(sentence), message).toBe(true)
  // The raw text must survive unchanged as the technical details, and none of these errors may
  // offer a recovery.
  expect([technical, recovery]).toEqual([raw, undefined])
})

test('if its account was removed, a chat asks for another one and hides the original message', () => {
  // The text also begins with 429, so this checks that the removed account takes precedence over
  // the limit on requests.
  const { recovery, technical } = sessionErrorContent('429: Removed provider account "work"')
  expect(recovery).toContain('choose another account')
  expect(technical).toBeUndefined()
})

test('a message that says everything has no technical details', () => {
  expect(sessionErrorContent('  ').technical).toBeUndefined()
  // `toEqual` ignores properties that are undefined, so this holds whether `technical` and
  // `recovery` are absent or set to undefined.
  expect(sessionErrorContent(WRONG)).toEqual({ title: 'Couldn’t continue', message: WRONG })
})

test('failures are shown in Chinese, even those that are already in Chinese', () => {
  setLanguageSetting('zh')
  // A sentence that is already translated must be recognised and kept, not replaced by the general
  // one.
  const busy = '模型服务暂时过载，请稍后重试。'
  expect(plainFailure('service is busy')).toBe(busy)
  expect(sessionErrorContent(busy)).toMatchObject({ message: busy })
  expect(sessionErrorContent('ECONNRESET').message).toBe('与模型服务的连接已中断，请重试。')
  // Made after the switch to Chinese, so `t` gives the translated sentence, which has to come back
  // from `plainFailure` unchanged.
  const message = t('This project is no longer on your computer.')
  expect(plainFailure(new Error(message))).toBe(message)
})
