/*
 * Drives a GeneralForm against a fake computer and checks what is sent and what stays touched.
 * Edits go in through touch, save hands them to the sender, and the test decides with answer when
 * and how that save ends. Whatever is touched between save and answer therefore counts as changed
 * during the save.
 */
import { expect, test } from 'vitest'
import type { HubChanges } from '@/tarn/methods/projectHubs'
import { GeneralForm, type Touched } from './generalForm'

/** A form whose computer answers when it is told to. */
function openForm() {
  const known = {
    name: 'Harbour',
    goal: '',
    coordinatorIcon: 'boat',
    runtimeMode: 'approval-required',
  } as const
  const sent: HubChanges[] = []
  const answers: ((taken: boolean) => void)[] = []
  const form = new GeneralForm(changes => {
    sent.push(changes)
    return new Promise(resolve => answers.push(resolve))
  })
  // Settles the oldest waiting send. The pause after it lets the form's promise callbacks run, so
  // that the assertions see the settled state.
  const answer = async (taken: boolean) => {
    answers.shift()?.(taken)
    await new Promise(setImmediate)
  }
  return { touch: (fields: Touched) => form.touch(fields, known), form, sent, answer }
}

test('saving sends what was touched and nothing else, and lets go of it once the computer has it', async () => {
  const { form, touch, sent, answer } = openForm()
  touch({ name: 'Harbours', goal: 'Ships' })
  // All three values equal the known ones, so nothing stays touched and the save that follows
  // sends nothing.
  touch({ name: 'Harbour', goal: '', coordinatorIcon: 'boat' })
  await form.save()
  touch({ name: ' Lamps ', coordinatorColor: null })
  void form.save()
  touch({ goal: 'Light' })
  await answer(true)
  expect(sent).toEqual([{ name: 'Lamps', coordinatorColor: null }])
  expect(form.snapshot()).toEqual({ touched: { goal: 'Light' }, isSaving: false })
})

test('what is touched while a save runs is sent after it, in its last state', async () => {
  const { form, touch, sent, answer } = openForm()
  const choose = (runtimeMode: HubChanges['runtimeMode']) => {
    touch({ runtimeMode })
    void form.save()
  }
  choose('full-access')
  choose('approval-required')
  choose('full-access')
  // This equals the known value, yet it is kept because a save is running that is setting
  // 'full-access'.
  choose('approval-required')
  expect(sent).toHaveLength(1)
  await answer(true)
  expect(form.snapshot()).toEqual({ touched: { runtimeMode: 'approval-required' }, isSaving: true })
  await answer(true)
  expect(sent).toEqual([{ runtimeMode: 'full-access' }, { runtimeMode: 'approval-required' }])
  expect(form.snapshot()).toEqual({ touched: {}, isSaving: false })
})

test('after a failure choices flip back, and what was typed stays', async () => {
  const { form, touch, answer } = openForm()
  touch({ name: 'Lamps', goal: 'Light', continueOnUsageLimitReset: true, coordinatorIcon: 'zap' })
  void form.save()
  touch({ coordinatorIcon: 'bell' })
  await answer(false)
  // The switch was sent and not typed, so it is dropped. 'bell' stays because it differs from the
  // 'zap' that was sent.
  expect(form.snapshot().touched).toEqual({ name: 'Lamps', goal: 'Light', coordinatorIcon: 'bell' })
})

test('a switch sends what was typed beside it, and not half a sentence of an earlier opening', async () => {
  const { form, touch, sent, answer } = openForm()
  touch({ name: 'Lamps', goal: 'Half a sent' })
  form.close()
  // Touching the name again takes it out of the earlier fields, so only the goal is held back.
  touch({ name: 'Lights', runtimeMode: 'full-access' })
  void form.save({ all: false })
  await answer(true)
  expect(sent).toEqual([{ name: 'Lights', runtimeMode: 'full-access' }])
  expect(form.snapshot().touched).toEqual({ goal: 'Half a sent' })
  void form.save()
  await answer(true)
  expect(sent.at(-1)).toEqual({ goal: 'Half a sent' })
})
