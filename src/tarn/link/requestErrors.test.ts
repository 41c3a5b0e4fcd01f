/*
 * Checks two things that the app derives from a failed request: whether it may have reached the
 * computer, and which text the user sees. Errors that the app creates itself are set against those
 * that `failureError` builds from a computer's message, because the same words have to be treated
 * differently depending on who reported them. The last test needs a text table that isn't loaded
 * yet, so a lookup that loads it in an earlier test would make it fail.
 */
import { expect, test } from 'vitest'
import { isKnownText, t } from '@/i18n'
import { computerErrorText, computerUnreachableText } from '@/i18n/failures/commonFailureTexts'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { unavailableOnPhoneError } from '../adapter/unavailableOnPhoneError'
import { gitFailure } from '../git/gitFailure'
import { IMAGE_EDIT_FAILED_TEXT, TarnMediaError } from '../media/mediaErrors'
import { ATTACHMENT_LOST_TEXT, AttachmentLostError } from '../outgoing/fileStore'
import { MessageRefusedError } from '../outgoing/outbox'
import { parsePairingLink } from '../pairing/pairingLink'
import { GIT_MISSING } from '../words/gitFailureMessages'
import { copy } from '../words/userFacingCopy'
import {
  ChatArchivedError,
  ChatGoneError,
  connectionClosedError,
  connectionLostError,
  deliveryStatus,
  outdatedDesktopAppError,
  ProjectGoneError,
  TarnbotGoneError,
  TarnRpcError,
  timeoutError,
  UPDATE_TARN,
  unreachableError,
  unsupportedRequestError,
} from './requestErrors'
import { failureError } from './rpcFrames'

test('only a request that was never sent is safe to send again', () => {
  expect(deliveryStatus(unreachableError())).toBe('not sent')
  // These three carry the delivery "unsure": the computer may already have carried out the
  // request, so sending it again could do the same thing twice.
  for (const failure of [connectionLostError(), timeoutError(), connectionClosedError()])
    expect(deliveryStatus(failure)).toBe('unsure')
  // An error message from the computer is a response, even if it describes a lost connection of the computer itself.
  for (const message of [
    'The branch exists already.',
    connectionLostError().message,
    unreachableError().message,
  ]) {
    // The text of `unreachableError` counts as "not sent" above but as "refused" here, so the
    // status can't be derived from the wording.
    expect(deliveryStatus(failureError({ message }))).toBe('refused')
  }
})

test('shows the same text for every way in which the computer can be unreachable', () => {
  for (const failure of [
    unreachableError(),
    connectionLostError(),
    timeoutError(),
    connectionClosedError(),
  ]) {
    // The four errors have different messages of their own, and `timeoutError` also has a code, so
    // passing their messages through would fail here.
    expect(plainFailure(failure)).toBe(computerUnreachableText())
  }
})

test('attributes a locked database to the device that reported it', () => {
  // Both failures below have this same text. Only the way the error was created tells the two
  // devices apart.
  const busy = 'SQLITE_BUSY: database is locked'
  expect(plainFailure(failureError({ message: busy }))).toContain('Your computer')
  expect(plainFailure(new Error(busy))).toContain('This phone')
})

/**
 * Lets a thrown error stand as an entry in a table. If `run` doesn't throw, its result is returned
 * instead.
 */
function errorThrownBy(run: () => unknown): unknown {
  try {
    return run()
  } catch (failure) {
    return failure
  }
}

/**
 * The path makes it obvious if the computer's raw message reaches the user.
 */
const computerError = failureError({ message: 'EACCES: /home/me/secret' })

// One test for all cases, because the first lookup of a text loads the text table for all later tests.
test("before the text table is loaded, shows the app's own error messages but not those of the computer", () => {
  // Guards the precondition: with the table loaded, the cases below would no longer cover the
  // early state.
  expect(isKnownText('Pair this phone with your computer first.')).toBe(false)
  const appErrors: readonly (readonly [failure: unknown, text: string])[] = [
    [new ChatGoneError(), 'This chat is no longer on your computer. Your text is now under “New chat”.'],
    [
      new ChatArchivedError(),
      'This chat was archived before your message was sent. Your text is now under “New chat”.',
    ],
    [new TarnbotGoneError(), 'This Tarnbot is no longer on your computer.'],
    [new ProjectGoneError(), 'This project is no longer on your computer.'],
    [outdatedDesktopAppError(), 'Update Tarn on your computer to use this phone app.'],
    [unsupportedRequestError(), UPDATE_TARN],
    [unavailableOnPhoneError(), "This isn't available on the phone yet."],
    [failureError(null), 'Tarn could not do that.'],
    [errorThrownBy(() => parsePairingLink('hello')), "That is not Tarn's sign-in code."],
    [new TarnRpcError(copy.uploadRefused('a.png', 413)), 'a.png is too large for Tarn on your computer.'],
    [gitFailure('spawn git ENOENT', 'push'), GIT_MISSING],
    [gitFailure(unsupportedRequestError(), 'changes'), UPDATE_TARN],
    [gitFailure(timeoutError(), 'changes'), computerUnreachableText()],
    [new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'start_timeout'), IMAGE_EDIT_FAILED_TEXT],
    [new AttachmentLostError('1'), ATTACHMENT_LOST_TEXT],
    [new MessageRefusedError(new TarnbotGoneError(), ''), 'This Tarnbot is no longer on your computer.'],
    [new UserFacingError(t("This isn't a valid web address.")), "This isn't a valid web address."],
  ]
  for (const [failure, text] of appErrors) expect(plainFailure(failure)).toBe(text)
  // Neither wrapping the computer's error nor copying its message into a plain `Error` may expose
  // the text.
  const otherErrors = [
    computerError,
    new MessageRefusedError(computerError, ''),
    gitFailure(computerError, 'push'),
    new Error(computerError.message),
  ]
  // The second argument names the failing entry, which the loop would otherwise hide.
  for (const failure of otherErrors) expect(plainFailure(failure), String(failure)).toBe(computerErrorText())
})
