/*
 * Checks which edits the form store sends, keeps or drops while saves and new values from the
 * computer overlap. `openForm` leaves each request pending until the test calls `answer`, so a
 * test can edit, save again or report new values in between. Stores made by the same `open` share
 * one stored draft, which is how a restart of the app is imitated. The order of `edit`, `save`,
 * `setSavedValues` and `answer` is what each test is about.
 */
import { expect, test } from 'vitest'
import { EditableFormStore } from './editableFormStore'
import type { FormEdits } from './formEdits'

interface Settings {
  name: string
  goal: string
  icon: string
  isFree: boolean
}

const KNOWN: Settings = { name: 'Harbour', goal: '', icon: 'boat', isFree: false }

/** A form whose requests are answered by the test. */
function openForm() {
  const sent: Partial<Settings>[] = []
  const answers: ((isSaved: boolean) => void)[] = []
  let storedDraft: FormEdits<Settings> | null = null
  /** Opens the form, also again as after a restart of the app. */
  const open = (savedValues: Settings = KNOWN) => {
    const form = new EditableFormStore<Settings>({
      send(changes) {
        sent.push(changes)
        return new Promise(resolve => answers.push(resolve))
      },
      textFields: ['name', 'goal'],
      draft: {
        // Never reports a change, so a form sees the stored draft only when it is created.
        subscribe: () => () => {},
        read: () => storedDraft,
        write: now => {
          storedDraft = now
        },
      },
    })
    form.setSavedValues(savedValues)
    return form
  }
  const answer = async (isSaved: boolean) => {
    // Answers the oldest open request, and does nothing if there is none.
    answers.shift()?.(isSaved)
    // Gives the store time to process the response, and to send the next request if a save is
    // waiting.
    await new Promise(setImmediate)
  }
  return { form: open(), open, sent, answer }
}

test('saving sends only the edited fields, and clears them once the computer has saved them', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Harbours', goal: 'Ships' })
  form.edit({ name: 'Harbour', goal: '', icon: 'boat' })
  // Every field is back at its saved value, so nothing is sent. A request would never be answered
  // here, and the test would hang.
  await form.save()
  form.edit({ name: ' Lamps ' })
  void form.save()
  form.edit({ goal: 'Light' })
  await answer(true)
  expect(sent).toEqual([{ name: ' Lamps ' }])
  expect(form.snapshot()).toMatchObject({ touched: { goal: 'Light' }, isSaving: false })
})

test('a value that is reported before the response to its save is no conflict', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Lamps' })
  void form.save()
  form.setSavedValues({ ...KNOWN, name: 'Lamps' })
  form.edit({ name: 'Harbour' })
  // The edit began at 'Harbour' and the computer now reports 'Lamps', but that is the value being
  // saved, so it doesn't count as someone else's change.
  expect(form.findConflicts()).toEqual([])
  void form.save()
  await answer(true)
  expect(sent).toEqual([{ name: 'Lamps' }, { name: 'Harbour' }])
  await answer(false)
  form.setSavedValues({ ...KNOWN, name: 'Lamps' })
  // After the first save, the remaining edit was rebased on 'Lamps'. It therefore causes no
  // conflict, although its own save failed.
  expect(form.findConflicts()).toEqual([])
})

test('a trailing space stays in the field although the computer removes it, until the value changes', async () => {
  const { form, answer } = openForm()
  const blank = () => form.snapshot().untrimmed?.name
  form.edit({ name: 'Research ' })
  void form.save()
  await answer(true)
  form.setSavedValues({ ...KNOWN, name: 'Research' })
  expect([form.snapshot().touched, blank()]).toEqual([{}, 'Research '])
  form.edit({ name: 'Research' })
  expect(blank()).toBeUndefined()
  form.edit({ name: 'Research ' })
  form.setSavedValues({ ...KNOWN, name: 'Research' })
  expect(blank()).toBe('Research ')
  // 'Ships' differs from the typed text by more than spaces, so the field gives up 'Research ' and
  // shows the new value.
  form.setSavedValues({ ...KNOWN, name: 'Ships' })
  expect([form.snapshot().touched, blank()]).toEqual([{}, undefined])
})

test('changes made during a save are sent after it, in their latest state', async () => {
  const { form, sent, answer } = openForm()
  // The last value, false, is also the saved one. It must still be sent, because the first request
  // sets the field to true.
  for (const isFree of [true, false, true, false]) {
    form.edit({ isFree })
    void form.save()
  }
  expect(sent).toHaveLength(1)
  await answer(true)
  expect(form.snapshot()).toEqual({ touched: { isFree: false }, isSaving: true })
  await answer(true)
  expect(sent).toEqual([{ isFree: true }, { isFree: false }])
  expect(form.snapshot()).toEqual({ touched: {}, isSaving: false })
})

test('after a failed save, choices are reverted and typed text stays', async () => {
  const { form, answer } = openForm()
  form.edit({ name: 'Lamps', goal: 'Light', isFree: true, icon: 'zap' })
  void form.save()
  // 'bell' is newer than the 'zap' that was sent, so the failure doesn't revert it. `isFree`
  // hasn't changed since and is dropped.
  form.edit({ icon: 'bell' })
  await answer(false)
  expect(form.snapshot().touched).toEqual({ name: 'Lamps', goal: 'Light', icon: 'bell' })
})

test('saving a switch also sends newly typed text, but no unfinished text from an earlier opening', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Lamps', goal: 'Half a sent' })
  // Marks both texts as typed earlier. Editing `name` again removes its mark, so only `goal` is
  // held back by `all: false`.
  form.close()
  form.edit({ name: 'Lights', isFree: true })
  void form.save({ all: false })
  await answer(true)
  expect(sent).toEqual([{ name: 'Lights', isFree: true }])
  expect(form.snapshot().touched).toEqual({ goal: 'Half a sent' })
  void form.save()
  await answer(true)
  expect(sent.at(-1)).toEqual({ goal: 'Half a sent' })
})

test('text that was saved just before the app closed is no longer an edit, even if the computer changes it later', () => {
  const { form, open } = openForm()
  form.edit({ goal: ' Light ' })
  void form.save()
  expect(open({ ...KNOWN, goal: 'Light' }).snapshot().touched).toEqual({})
  // The opening above found the edit already saved and cleared the stored draft, so nothing is
  // left that 'Ships' could conflict with.
  const later = open({ ...KNOWN, goal: 'Ships' })
  expect([later.snapshot().touched, later.findConflicts()]).toEqual([{}, []])
})

test.each([
  ['their own text', true, [{ name: 'Lamps' }, { goal: 'Light' }]],
  ["the computer's text", false, [{ name: 'Lamps' }]],
])(
  'a text that has also changed on the computer is not saved until the user chooses %s',
  async (_, isOwn, all) => {
    const { form, open, sent, answer } = openForm()
    form.edit({ goal: 'Light' })
    const later = open({ ...KNOWN, goal: 'Ships' })
    later.edit({ name: 'Lamps' })
    expect(later.findConflicts()).toEqual(['goal'])
    void later.save()
    await answer(true)
    later.resolveConflict('goal', isOwn)
    void later.save()
    // If the user chose the computer's text, the second save has nothing to send and this call has
    // no effect.
    await answer(true)
    expect([sent, later.snapshot().touched, later.findConflicts()]).toEqual([all, {}, []])
  },
)

test('a choice made during a save is dropped if the computer reports a newer value, unless the user chooses again', async () => {
  for (const [laterIcon, expectedIcon] of [
    [undefined, 'lamp'],
    ['ferry', 'ferry'],
  ]) {
    const { form, sent, answer } = openForm()
    form.edit({ name: 'Lamps' })
    void form.save()
    form.edit({ icon: 'star' })
    void form.save({ all: false })
    // 'star' was chosen when the icon was 'boat', so it is now a conflict. In a field without
    // typed text the computer's value wins, and 'star' is never sent.
    form.setSavedValues({ ...KNOWN, icon: 'lamp' })
    if (laterIcon) form.edit({ icon: laterIcon })
    await answer(true)
    if (laterIcon) await answer(true)
    expect(sent.slice(1)).toEqual(laterIcon ? [{ icon: laterIcon }] : [])
    // Works out the icon that is left in the end: 'lamp', unless a second request or a remaining
    // edit replaces it. Any other leftover edit would also fail the comparison.
    expect({ icon: 'lamp', ...sent[1], ...form.snapshot().touched }).toEqual({ icon: expectedIcon })
  }
})
