import { expect, test } from 'vitest'
import { EditedForm } from './editedForm'
import type { FormEdits } from './formEdits'

interface Settings {
  name: string
  goal: string
  icon: string
  isFree: boolean
}

const KNOWN: Settings = { name: 'Harbour', goal: '', icon: 'boat', isFree: false }

/** A form whose computer answers when it is told to. */
function openForm() {
  const sent: Partial<Settings>[] = []
  const answers: ((taken: boolean) => void)[] = []
  let words: FormEdits<Settings> | null = null
  /** Also anew, as after the app's end. */
  const open = (known: Settings = KNOWN) => {
    const form = new EditedForm<Settings>({
      send(changes) {
        sent.push(changes)
        return new Promise(resolve => answers.push(resolve))
      },
      textFields: ['name', 'goal'],
      draft: {
        subscribe: () => () => {},
        read: () => words,
        write: now => {
          words = now
        },
      },
    })
    form.setComputerValues(known)
    return form
  }
  const answer = async (taken: boolean) => {
    answers.shift()?.(taken)
    await new Promise(setImmediate)
  }
  return { form: open(), open, sent, answer }
}

test('saving sends what was touched and nothing else, and lets go of it once the computer has it', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Harbours', goal: 'Ships' })
  form.edit({ name: 'Harbour', goal: '', icon: 'boat' })
  await form.save()
  form.edit({ name: ' Lamps ' })
  void form.save()
  form.edit({ goal: 'Light' })
  await answer(true)
  expect(sent).toEqual([{ name: ' Lamps ' }])
  expect(form.snapshot()).toMatchObject({ touched: { goal: 'Light' }, isSaving: false })
})

test('what was sent and shows before its answer is nobody else’s word', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Lamps' })
  void form.save()
  form.setComputerValues({ ...KNOWN, name: 'Lamps' })
  form.edit({ name: 'Harbour' })
  expect(form.findConflicts()).toEqual([])
  void form.save()
  await answer(true)
  expect(sent).toEqual([{ name: 'Lamps' }, { name: 'Harbour' }])
  await answer(false)
  form.setComputerValues({ ...KNOWN, name: 'Lamps' })
  expect(form.findConflicts()).toEqual([])
})

test('whoever pauses between two words goes on behind his blank, until the name is another one', async () => {
  const { form, answer } = openForm()
  const blank = () => form.snapshot().untrimmed?.name
  form.edit({ name: 'Research ' })
  void form.save()
  await answer(true)
  form.setComputerValues({ ...KNOWN, name: 'Research' })
  expect([form.snapshot().touched, blank()]).toEqual([{}, 'Research '])
  form.edit({ name: 'Research' })
  expect(blank()).toBeUndefined()
  form.edit({ name: 'Research ' })
  form.setComputerValues({ ...KNOWN, name: 'Research' })
  expect(blank()).toBe('Research ')
  form.setComputerValues({ ...KNOWN, name: 'Ships' })
  expect([form.snapshot().touched, blank()]).toEqual([{}, undefined])
})

test('what is touched while a save runs is sent after it, in its last state', async () => {
  const { form, sent, answer } = openForm()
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

test('after a failure choices flip back, and what was typed stays', async () => {
  const { form, answer } = openForm()
  form.edit({ name: 'Lamps', goal: 'Light', isFree: true, icon: 'zap' })
  void form.save()
  form.edit({ icon: 'bell' })
  await answer(false)
  expect(form.snapshot().touched).toEqual({ name: 'Lamps', goal: 'Light', icon: 'bell' })
})

test('a switch sends what was typed beside it, and not half a sentence of an earlier opening', async () => {
  const { form, sent, answer } = openForm()
  form.edit({ name: 'Lamps', goal: 'Half a sent' })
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

test('what was saved when the app ended is no change any more, whatever the computer makes of it later', () => {
  const { form, open } = openForm()
  form.edit({ goal: ' Light ' })
  void form.save()
  expect(open({ ...KNOWN, goal: 'Light' }).snapshot().touched).toEqual({})
  const later = open({ ...KNOWN, goal: 'Ships' })
  expect([later.snapshot().touched, later.findConflicts()]).toEqual([{}, []])
})

test.each([
  ['his own', true, [{ name: 'Lamps' }, { goal: 'Light' }]],
  ["the computer's", false, [{ name: 'Lamps' }]],
])('what became another one at the computer waits until the user has chosen %s', async (_, isOwn, all) => {
  const { form, open, sent, answer } = openForm()
  form.edit({ goal: 'Light' })
  const later = open({ ...KNOWN, goal: 'Ships' })
  later.edit({ name: 'Lamps' })
  expect(later.findConflicts()).toEqual(['goal'])
  void later.save()
  await answer(true)
  later.resolveConflict('goal', isOwn)
  void later.save()
  await answer(true)
  expect([sent, later.snapshot().touched, later.findConflicts()]).toEqual([all, {}, []])
})

test('of a choice that waited and the computer’s, the newer one holds, and none that wasn’t sent is shown', async () => {
  for (const [later, held] of [
    [undefined, 'lamp'],
    ['ferry', 'ferry'],
  ]) {
    const { form, sent, answer } = openForm()
    form.edit({ name: 'Lamps' })
    void form.save()
    form.edit({ icon: 'star' })
    void form.save({ all: false })
    form.setComputerValues({ ...KNOWN, icon: 'lamp' })
    if (later) form.edit({ icon: later })
    await answer(true)
    if (later) await answer(true)
    expect(sent.slice(1)).toEqual(later ? [{ icon: later }] : [])
    expect({ icon: 'lamp', ...sent[1], ...form.snapshot().touched }).toEqual({ icon: held })
  }
})
