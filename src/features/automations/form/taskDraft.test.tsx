// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { Edits } from '@/features/sessions/edits'
import { changeDraft, openDraft, refreshDraft, startDraft, useOwnDraft } from './taskDraft'
import { formFromTask, type TaskForm } from './taskForm'

function Draft({ owner }: { owner: object }) {
  const form = useOwnDraft(owner)
  return <p>{form ? `${form.prompt} ${form.enabled ? 'on' : 'off'}` : 'none'}</p>
}
/**
 * Each call renders anew and strips the tags, leaving text such as "Look off".
 */
const shown = (owner: object) => renderToStaticMarkup(<Draft owner={owner} />).replace(/<.*?>/g, '')

test('a page keeps what was typed while its task changes, and never gets the draft of another', () => {
  // The owners are equal in content and differ only by identity, which is what has to tell their
  // drafts apart.
  const [first, second] = [{}, {}]
  const blank = formFromTask(null, 'harbour')
  startDraft(blank, first)
  changeDraft({ prompt: 'Look at the lamp' })
  refreshDraft({ ...blank, prompt: 'Look', enabled: false }, first, null)
  expect(shown(first)).toBe('Look at the lamp off')
  expect(openDraft.overtaken()).toEqual(['prompt'])
  // False takes the computer's "Look" in place of the typed text, and the field is no longer
  // listed as overtaken.
  openDraft.choose('prompt', false)
  expect([shown(first), openDraft.overtaken()]).toEqual(['Look off', []])

  startDraft({ ...blank, prompt: 'Listen' }, second)
  // This refresh comes late, for an owner whose draft has been replaced. "Old" must not reach the
  // second owner's form, and the first owner gets no draft at all.
  refreshDraft({ ...blank, prompt: 'Old' }, first, null)
  expect([shown(first), shown(second)]).toEqual(['none', 'Listen on'])
})

test('what an earlier opening left gives way to newer choices of the computer, and asks about words', () => {
  const task = {
    id: 'lamp',
    projectId: 'harbour',
    name: 'Lamp',
    prompt: 'Look',
    schedule: { type: 'daily', timeOfDay: '07:00', timezone: 'UTC' },
    enabled: true,
    runtimeMode: 'auto',
    worktreeMode: 'auto',
    acknowledgedRisks: [],
    modelSelection: { provider: 'codex', model: 'gpt' },
    createdAt: '2026-05-01T08:00:00Z',
  }
  // Holds the last edits written, so they pass from one `startDraft` to the next.
  let left: Edits<TaskForm> | null = null
  const kept = { subscribe: () => () => {}, read: () => left, write: (edits: typeof left) => (left = edits) }
  startDraft(formFromTask(task, ''), {}, kept)
  changeDraft({
    timeOfDay: '08:00',
    runtimeMode: 'full-access',
    onceDate: '2026-06-01',
    prompt: 'Look twice',
  })
  changeDraft({ model: { harness: 'codex', model: 'gpt-2', modelSettings: {}, name: 'GPT 2' } })

  // Every call uses a new owner, so only `kept` can carry the earlier changes over. Month 4 is
  // May, as months count from 0.
  const begin = (now: Partial<typeof task>) => {
    startDraft(formFromTask({ ...task, ...now }, '', new Date(2026, 4, 9)), {}, kept)
    return openDraft.now()!.form
  }
  const own = { timeOfDay: '08:00', runtimeMode: 'full-access', onceDate: '2026-06-01', prompt: 'Look twice' }
  expect(begin({})).toMatchObject({ ...own, model: { model: 'gpt-2' } })
  const schedule = { ...task.schedule, timeOfDay: '10:00' }
  // The time was changed from 07:00 to 08:00, and the computer now says 10:00: the choice gives
  // way. The prompt also differs on both sides, but typed words stay and are reported as
  // overtaken.
  expect(begin({ schedule, prompt: 'Listen' })).toMatchObject({ ...own, timeOfDay: '10:00' })
  expect(openDraft.overtaken()).toContain('prompt')
  // The user's gpt-2 was chosen over gpt. Once the computer has moved to gpt-3, that choice is
  // dropped and the form holds no model of its own.
  expect(begin({ modelSelection: { provider: 'codex', model: 'gpt-3' } }).model).toBeUndefined()
  // The task is first shown as it was kept on this phone.
  const owner = {}
  startDraft(formFromTask(task, ''), owner, kept)
  // The owner stays the same and only the task is newer, so an outdated time must not survive this
  // refresh either.
  refreshDraft(formFromTask({ ...task, schedule }, ''), owner, left)
  expect(openDraft.now()?.form.timeOfDay).toBe('10:00')
})

test('what a browser finds of an earlier opening only after the page stands there, unless something was changed', () => {
  const [owner, blank] = [{}, formFromTask(null, 'harbour')]
  // `touched` holds the user's value and `from` the value it replaced, which here equals the blank
  // form's prompt, so nothing is overtaken.
  const left = { touched: { prompt: 'Count the ships' }, from: { prompt: '' } }
  startDraft(blank, owner)
  refreshDraft(blank, owner, left)
  expect(shown(owner)).toBe('Count the ships on')
  changeDraft({ prompt: 'Count them' })
  // The same leftovers arrive again, but "Count them" was typed since and must win.
  refreshDraft(blank, owner, left)
  expect(shown(owner)).toBe('Count them on')
})
