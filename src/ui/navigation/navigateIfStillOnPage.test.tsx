// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { afterEach, expect, test, vi } from 'vitest'
import { ConfirmSheetHost } from '../dialogs/ConfirmSheet'
import { ask, getActiveDialog, reportFailure, resolveDialogAction, tell } from '../dialogs/dialogQueue'
import { clearDialogs } from '../dialogs/testing/clearDialogs'
import { ModalWindow } from '../sheets/ModalWindow'
import { guardNavigation, markPageChanged, trackStillHere } from './navigateIfStillOnPage'

vi.mock('expo-router', () => ({ router: {} }))
vi.mock('expo-router/react-navigation', () => ({ HeaderHeightContext: {} }))
// React only accepts `act` without a warning while this global is true.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const root = createRoot(document.createElement('div'))
const show = (sheet: boolean) =>
  root.render(
    <SafeAreaInsetsContext value={{ top: 0, bottom: 0, left: 0, right: 0 }}>
      {sheet && <ModalWindow onRequestClose={() => {}}>{null}</ModalWindow>}
      <ConfirmSheetHost />
    </SafeAreaInsetsContext>,
  )

/**
 * Looks up the active dialog when the step runs, not when the table is built. Two `press('OK')`
 * steps in a row therefore answer two different dialogs.
 */
const press = (label: string) => () => {
  const dialog = getActiveDialog()!
  resolveDialogAction(dialog.id, dialog.actions.find(action => action.label === label)!)
}
const openSheet = () => show(true)
const closeSheet = () => show(false)
const showNotice = () => tell('Not sent', 'Your text is back where you typed it.')
const showFailure = () => reportFailure('Not ticked', new Error('EPIPE 32'))
/**
 * `void` keeps `act` from waiting for the answer, which only a later step gives.
 */
const askQuestion = () => void ask({ title: 'Delete this chat?', confirm: 'Delete' })
const askUnsolicited = () => void ask({ title: 'Pair this phone?', confirm: 'Pair', isUnsolicited: true })

// Unmounting runs the effect cleanups, so that no layer stays registered in the module state that
// the tests share.
afterEach(() =>
  act(async () => {
    clearDialogs()
    root.render(null)
  }),
)

type Steps = (() => void)[]
/**
 * Gives each step its own `act`, so that React has committed it and run its effects before the
 * next step begins.
 */
const play = async (steps: Steps) => {
  for (const step of steps) await act(async () => step())
}

// `meanwhile` happens between the press and the response, `since` after the response. With two
// notices, the first OK leaves one open, so the guard keeps waiting and navigates after the
// second. A sheet that is open when the response arrives ends the attempt for good, so closing it
// later changes nothing.
test.each<[who: string, meanwhile: Steps, since: Steps, when: 'at once' | 'then' | 'never']>([
  ['just waits', [], [], 'at once'],
  ['opened a sheet and closed it again', [openSheet, closeSheet], [], 'at once'],
  ['has read a notice', [showNotice, press('OK')], [], 'at once'],
  ['has a notice to read', [showNotice], [press('OK')], 'then'],
  ['has two notices to read', [showNotice, showFailure], [press('OK'), press('OK')], 'then'],
  ['opens the details of a notice', [showFailure], [press('Details'), press('OK')], 'then'],
  ['has to answer a question from outside the app', [askUnsolicited], [press('Cancel')], 'then'],
  ['is still reading the details of a notice', [showFailure], [press('Details')], 'never'],
  ['opened a sheet', [openSheet], [closeSheet], 'never'],
  ['opened a sheet and has a notice to read there', [openSheet, showNotice], [press('OK')], 'never'],
  ['is being asked to confirm a deletion', [askQuestion], [press('Cancel')], 'never'],
  ['went to another page', [markPageChanged], [], 'never'],
  ['opened another page from a notice', [showNotice], [markPageChanged, press('OK')], 'never'],
])('navigates at once, later or never if the user %s', async (_, meanwhile, since, when) => {
  // Mounts the dialog host again, without a sheet, before the guard remembers which layers are
  // open.
  await play([closeSheet])
  const ifStillHere = guardNavigation()
  await play(meanwhile)
  const move = vi.fn()
  // Not awaited, because the promise stays pending while a notice is open, and the steps that
  // close it come later.
  void ifStillHere(move)
  // The guard runs synchronously up to its first `await`, so "at once" means before `ifStillHere`
  // has returned.
  expect(move).toHaveBeenCalledTimes(when === 'at once' ? 1 : 0)
  await play(since)
  expect(move).toHaveBeenCalledTimes(when === 'never' ? 0 : 1)
})

test('the user still counts as being on the page below a notice, but not below a sheet', async () => {
  await play([closeSheet])
  const isHere = trackStillHere()
  await play([showNotice])
  expect(isHere()).toBe(true)
  // The notice is still open here, so the sheet alone turns the result to false.
  await play([openSheet])
  expect(isHere()).toBe(false)
})
