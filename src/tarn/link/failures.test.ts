/*
 * Checks what a failed call tells the code, namely whether it may be sent again, and what it tells
 * people, namely which sentence they read. Failures made by the app are set against those built
 * with `failureError` from the computer's words. The tests share the table of texts, which the
 * last one expects not to be loaded yet, so the tests before it must not load it.
 */
import { expect, test } from 'vitest'
import { isKnownText, t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { unreachable as unreachableWords, wentWrong } from '@/i18n/failures/sentences'
import { unavailable } from '../adapter/unavailable'
import { copy } from '../copy'
import { gitFailure } from '../git/gitFailure'
import { EDIT_FAILED, TarnMediaError } from '../media/mediaErrors'
import { FileLost, LOST_FILE } from '../outgoing/keptFiles'
import { MessageRefused } from '../outgoing/outbox'
import { parsePairingLink } from '../pairing/pairingLink'
import { GIT_MISSING } from '../words/gitFailures'
import {
  ChatArchived,
  ChatGone,
  deliveryAfter,
  disposed,
  dropped,
  outdated,
  ProjectGone,
  TarnbotGone,
  TarnRpcError,
  tooLate,
  UPDATE_TARN,
  unreachable,
  unsupported,
} from './failures'
import { failureError } from './frames'

test('only a call that never left the phone is safe to send again', () => {
  expect(deliveryAfter(unreachable())).toBe('not sent')
  for (const failure of [dropped(), tooLate(), disposed()]) expect(deliveryAfter(failure)).toBe('unsure')
  // Whatever the computer says is its answer, also what it says of a connection of its own.
  for (const message of ['The branch exists already.', dropped().message, unreachable().message]) {
    // The last two messages are the app's own words, yet the result is "refused", while
    // `unreachable()` itself gives "not sent". So the status can't be worked out from the text.
    expect(deliveryAfter(failureError({ message }))).toBe('refused')
  }
})

test('people read the same sentence however the computer was missed', () => {
  // These four differ in delivery, "not sent" for the first and "unsure" for the rest, so the
  // shared sentence can't show whether a repeat is safe.
  for (const failure of [unreachable(), dropped(), tooLate(), disposed()]) {
    expect(plainFailure(failure)).toBe(unreachableWords())
  }
})

test('a store that is locked is that of whoever said so', () => {
  const busy = 'SQLITE_BUSY: database is locked'
  // Both lines pass the same text. Only the kind of error decides whose store is named.
  expect(plainFailure(failureError({ message: busy }))).toContain('Your computer')
  expect(plainFailure(new Error(busy))).toContain('This phone')
})

/**
 * Lets a call that throws stand as a value in the table below. If `run` doesn't throw, its result
 * is returned and judged in place of a failure.
 */
function thrown(run: () => unknown): unknown {
  try {
    return run()
  } catch (failure) {
    return failure
  }
}

const said = failureError({ message: 'EACCES: /home/me/secret' })

// One test for all: whoever looks for a text loads the table, and the next test may find it.
test('the app tells its own failures from those of the computer before its table of texts is there', () => {
  // Guards the premise of this test: with the table loaded, the sentences below could be
  // recognised through it.
  expect(isKnownText('Pair this phone with your computer first.')).toBe(false)
  const own: readonly (readonly [failure: unknown, words: string])[] = [
    [new ChatGone(), 'This chat is no longer on your computer. Your text is now under “New chat”.'],
    [
      new ChatArchived(),
      'This chat was archived before your message was sent. Your text is now under “New chat”.',
    ],
    [new TarnbotGone(), 'This Tarnbot is no longer on your computer.'],
    [new ProjectGone(), 'This project is no longer on your computer.'],
    [outdated(), 'Update Tarn on your computer to use this phone app.'],
    [unsupported(), UPDATE_TARN],
    [unavailable(), "This isn't available on the phone yet."],
    [failureError(null), 'Tarn could not do that.'],
    [thrown(() => parsePairingLink('hello')), "That is not Tarn's sign-in code."],
    [new TarnRpcError(copy.uploadRefused('a.png', 413)), 'a.png is too large for Tarn on your computer.'],
    [gitFailure('spawn git ENOENT', 'push'), GIT_MISSING],
    [gitFailure(unsupported(), 'changes'), UPDATE_TARN],
    [new TarnMediaError(EDIT_FAILED, 'start_timeout'), EDIT_FAILED],
    [new FileLost('1'), LOST_FILE],
    [new MessageRefused(new TarnbotGone(), ''), 'This Tarnbot is no longer on your computer.'],
    [new OwnFailure(t("This isn't a valid web address.")), "This isn't a valid web address."],
  ]
  for (const [failure, words] of own) expect(plainFailure(failure)).toBe(words)
  // One foreign text in four forms. A wrapper made by the app doesn't make the text its own,
  // whereas `MessageRefused` around a `TarnbotGone` keeps that sentence.
  const others = [said, new MessageRefused(said, ''), gitFailure(said, 'push'), new Error(said.message)]
  // The path in the message must not reach the user. The second argument names the failing form,
  // since all four expect the same sentence.
  for (const failure of others) expect(plainFailure(failure), String(failure)).toBe(wentWrong())
})
