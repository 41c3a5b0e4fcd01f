/*
 * Checks the dialog queue without rendering anything. The tests add questions, notices and
 * failures, read the front of the queue with `getActiveDialog`, and answer through `press` or a
 * dismissal. Answers are promises, so tests collect them first and await them only after the
 * dialogs are settled; awaiting an `ask` earlier would hang. The queue is shared by all tests and
 * has to be emptied after each one.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import {
  ask,
  chooseAction,
  dismissActiveDialog,
  dismissQuestions,
  getActiveDialog,
  reportFailure,
  resolveDialogAction,
  tell,
} from './dialogQueue'
import { clearDialogs } from './testing/clearDialogs'

afterEach(clearDialogs)

/**
 * Chooses an action of the active dialog by its exact label. A missing button throws, so a test
 * can't pass by pressing nothing.
 */
function press(label: string) {
  const dialog = getActiveDialog()
  const action = dialog?.actions.find(candidate => candidate.label === label)
  if (!dialog || !action) throw new Error(`No button says ${label}`)
  resolveDialogAction(dialog.id, action)
}

test('questions are shown one at a time, in order, and each gets its own answer', async () => {
  const answers = [
    ask({ title: 'First?', confirm: 'Yes' }),
    ask({ title: 'Second?', confirm: 'Delete', destructive: true }),
    ask({ title: 'Third?', confirm: 'Yes' }),
  ]
  // Remembered before the press, because the next question is active afterwards.
  const first = getActiveDialog()
  press('Yes')
  // A late dismissal of a dialog that is already answered must not hit the next one. If it did,
  // the third question would be active below, and its tones wouldn't match.
  if (first) dismissActiveDialog(first.id)
  expect(getActiveDialog()?.actions.map(({ tone }) => tone)).toEqual(['cancel', 'destructive'])
  press('Delete')
  // Without an id, whichever dialog is active is dismissed, and a dismissed question counts as
  // false.
  dismissActiveDialog()
  expect(await Promise.all(answers)).toEqual([true, true, false])
})

test.each([true, false])(
  'two quick presses on a button ask only once (destructive: %s)',
  async destructive => {
    const remove = (name: string) => ask({ title: `Remove ${name}?`, confirm: 'Remove', destructive })
    const answers = [remove('Pixel'), remove('Pixel'), remove('iPad')]
    // One press settles both questions about Pixel: the first with true, its duplicate with false
    // and without being shown. The caller therefore acts once, and iPad is next.
    press('Remove')
    expect(getActiveDialog()?.title).toBe('Remove iPad?')
    press('Cancel')
    expect(await Promise.all(answers)).toEqual([true, false, false])
  },
)

// Unsolicited questions aren't merged, even with equal text. Cancelling the first leaves the
// second to be answered by itself.
test('two links from other sites that cause the same question get an answer each', async () => {
  const pair = () => ask({ title: 'Pair with Studio?', confirm: 'Pair', isUnsolicited: true })
  const answers = [pair(), pair()]
  press('Cancel')
  press('Pair')
  expect(await Promise.all(answers)).toEqual([false, true])
})

// Three notices become two, Lamp and Ferry. Only waiting notices count as duplicates: once Lamp is
// closed, it can be shown again. Three equal failures likewise need a single OK.
test("a notice that is already in the queue isn't added again", () => {
  const chats = ['Lamp', 'Lamp', 'Ferry']
  for (const chat of chats) tell(`Couldn’t send to ${chat}`, 'Your text is back where you typed it.')
  press('OK')
  expect(getActiveDialog()?.title).toBe('Couldn’t send to Ferry')
  press('OK')
  tell('Couldn’t send to Lamp')
  expect(getActiveDialog()?.title).toBe('Couldn’t send to Lamp')
  press('OK')
  for (const _ of chats) reportFailure('Not ticked', new Error('Can’t reach the harbour'))
  press('OK')
  expect(getActiveDialog()).toBeNull()
})

test('when a page is left, its questions are dismissed, but notices stay', async () => {
  const answer = ask({ title: 'Delete this chat?', confirm: 'Delete' })
  reportFailure('Could not stop', new Error('EPIPE 32'))
  // The question is active and the failure waits behind it. Only the question goes, with false as
  // its answer, and the failure moves up.
  dismissQuestions()
  expect([await answer, getActiveDialog()?.title]).toEqual([false, 'Could not stop'])
})

test("an action can open the next dialog, and an action that throws doesn't block the queue", () => {
  chooseAction({
    title: 'Chat',
    actions: [
      { label: 'Rename', onPress: () => tell('Renamed') },
      {
        label: 'Break',
        onPress: () => {
          throw new Error('broken')
        },
      },
    ],
  })
  tell('Waiting')
  // The error reaches whoever resolved the action, but the dialog has already left the queue by
  // then, so the waiting notice is shown.
  expect(() => press('Break')).toThrow('broken')
  expect(getActiveDialog()?.title).toBe('Waiting')
})

/**
 * Stands for an error whose message comes from the computer rather than from the app.
 */
class Quoted extends UserFacingError {
  override readonly isMessageWrittenByApp = false
}

// A bare network error is replaced by a sentence, while other messages stay as they are, including
// line breaks.
test.each([
  ['fetch failed', 'Something went wrong on your computer.'],
  ['The disk is full.', 'The disk is full.'],
  ['Unexpected token }\n3 files were checked', 'Unexpected token }\n3 files were checked'],
])("the computer's message %j is shown as %j", (message, shownText) => {
  tell('Could not change the provider', new Quoted(message))
  expect(getActiveDialog()?.message).toBe(shownText)
})

test("a failure is shown in the app's language", async () => {
  // Loaded before the language changes, because the messages below are read synchronously.
  await preloadChineseCatalog()
  setLanguageSetting('zh')
  // Restores English even if an expectation fails, so that later tests find their labels.
  onTestFinished(() => setLanguageSetting('en'))
  tell('无法保存任务', new Error('Tarn did not answer in time.'))
  // The pattern allows no Latin letters, so an untranslated message or a leftover name would fail.
  expect(getActiveDialog()?.message).toMatch(/^[\u3000-\u9fff，。]+$/)
  dismissActiveDialog()
  tell('提交失败', new Quoted('sqlite: 3 tests failed'))
  // The computer's own message isn't translated.
  expect(getActiveDialog()?.message).toBe('sqlite: 3 tests failed')
  dismissActiveDialog()
  reportFailure('无法删除对话', new Error('The connection to Tarn dropped. Try again.'))
  press('详情')
  expect(getActiveDialog()?.message).toBe('与 Tarn 的连接已断开，请重试。')
})

test('a failure is shown as a plain sentence first, with the original message on request', () => {
  reportFailure('Not sent', new Error('SQLITE_BUSY: database is locked'))
  expect(getActiveDialog()?.message).toBe(
    "This phone couldn't save that just now. Try again, or reopen Tarn.",
  )
  // Details opens the original message as a dialog of its own.
  press('Details')
  expect(getActiveDialog()?.message).toBe('SQLITE_BUSY: database is locked')
  dismissActiveDialog()
  dismissActiveDialog()
  // Only the computer's own network errors say more than the sentence.
  for (const [failure, labels] of [
    ['', ['OK']],
    [new TypeError('fetch failed'), ['OK']],
    [new Quoted('fetch failed'), ['Details', 'OK']],
  ] as const) {
    // An empty failure and the app's own network error offer only OK. The same words from the
    // computer also offer Details.
    reportFailure('Not sent', failure)
    expect(getActiveDialog()?.actions.map(({ label }) => label)).toEqual(labels)
    // Empties the queue, so that the next round reads its own dialog.
    dismissActiveDialog()
  }
})
