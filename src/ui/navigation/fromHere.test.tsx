// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { afterEach, expect, test, vi } from 'vitest'
import { ConfirmSheetHost } from '../dialogs/ConfirmSheet'
import { ask, getActiveDialog, reportFailure, resolveDialogAction, tell } from '../dialogs/dialogQueue'
import { clearDialogs } from '../dialogs/testing/clearDialogs'
import { ModalWindow } from '../sheets/ModalWindow'
import { beginVisit, fromHere, whileHere } from './fromHere'

// Vitest moves these mocks above the imports, so the components already load with the stubs.
vi.mock('expo-router', () => ({ router: {} }))
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * All tests share this root, and also the module state behind `fromHere`, so each test has to
 * leave nothing open.
 */
const root = createRoot(document.createElement('div'))
const show = (sheet: boolean) =>
  root.render(
    <SafeAreaInsetsContext value={{ top: 0, bottom: 0, left: 0, right: 0 }}>
      {sheet && <ModalWindow onRequestClose={() => {}}>{null}</ModalWindow>}
      <ConfirmSheetHost />
    </SafeAreaInsetsContext>,
  )

/**
 * Returns a step, and looks up the dialog only when that step runs. It throws if no dialog is open
 * or no button has this label, so a wrong sequence can't pass unnoticed.
 */
const press = (label: string) => () => {
  const dialog = getActiveDialog()!
  resolveDialogAction(dialog.id, dialog.actions.find(action => action.label === label)!)
}
const opensSheet = () => show(true)
const closesSheet = () => show(false)
const isTold = () => tell('Not sent', 'Your text is back where you typed it.')
const isToldWhy = () => reportFailure('Not ticked', new Error('EPIPE 32'))
const asks = () => void ask({ title: 'Delete this chat?', confirm: 'Delete' })
/**
 * `unasked` makes this count as something that came up by itself, so it delays the move. The
 * question above ends it for good.
 */
const isAskedFromOutside = () => void ask({ title: 'Pair this phone?', confirm: 'Pair', unasked: true })

afterEach(() =>
  act(async () => {
    clearDialogs()
    // Unmounting runs the effect cleanups, so that an open sheet doesn't count as a layer in the
    // next test.
    root.render(null)
  }),
)

type Steps = (() => void)[]
const play = async (steps: Steps) => {
  // Each step gets its own `act`, so that effects and waiting promises have settled before the
  // next step.
  for (const step of steps) await act(async () => step())
}

// `meanwhile` happens between the press and the answer, `since` after the answer. An open sheet
// ends the move when the answer arrives, so closing it later changes nothing. With two messages,
// the first OK isn't enough, because the loop in `fromHere` checks again after each change.
test.each<[who: string, meanwhile: Steps, since: Steps, led: 'at once' | 'then' | 'never']>([
  ['waits', [], [], 'at once'],
  ['opened a sheet and closed it again', [opensSheet, closesSheet], [], 'at once'],
  ['has read what he was told', [isTold, press('OK')], [], 'at once'],
  ['is told something', [isTold], [press('OK')], 'then'],
  ['is told two things', [isTold, isToldWhy], [press('OK'), press('OK')], 'then'],
  ['reads on', [isToldWhy], [press('Details'), press('OK')], 'then'],
  ['is asked by somebody elsewhere', [isAskedFromOutside], [press('Cancel')], 'then'],
  ['still reads on', [isToldWhy], [press('Details')], 'never'],
  ['opened a sheet', [opensSheet], [closesSheet], 'never'],
  ['opened a sheet, and is told something there', [opensSheet, isTold], [press('OK')], 'never'],
  ['is about to delete something', [asks], [press('Cancel')], 'never'],
  ['went to another page', [beginVisit], [], 'never'],
  ['is led to another page by what he is told', [isTold], [beginVisit, press('OK')], 'never'],
])('who %s', async (_, meanwhile, since, led) => {
  // Mounts the dialog host without a sheet, because the cleanup has emptied the root.
  await play([closesSheet])
  const goOn = fromHere()
  await play(meanwhile)
  const move = vi.fn()
  // Not awaited, because the promise stays pending while a dialog is still open.
  void goOn(move)
  // An async function runs synchronously up to its first `await`, so `at once` can be checked
  // without waiting.
  expect(move).toHaveBeenCalledTimes(led === 'at once' ? 1 : 0)
  await play(since)
  expect(move).toHaveBeenCalledTimes(led === 'never' ? 0 : 1)
})

test('below what he is told the user is where he was, and not below what he opened', async () => {
  await play([closesSheet])
  // The same function is asked twice, because it compares with the current layers on every call.
  const isHere = whileHere()
  await play([isTold])
  expect(isHere()).toBe(true)
  await play([opensSheet])
  expect(isHere()).toBe(false)
})
