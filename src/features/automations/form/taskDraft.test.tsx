// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { changeDraft, openDraft, refreshDraft, startDraft, useOwnDraft } from './taskDraft'
import { formFromTask } from './taskForm'

function Draft({ owner }: { owner: object }) {
  const form = useOwnDraft(owner)
  return <p>{form ? `${form.prompt} ${form.enabled ? 'on' : 'off'}` : 'none'}</p>
}
const shown = (owner: object) => renderToStaticMarkup(<Draft owner={owner} />).replace(/<.*?>/g, '')

test('a page keeps what was typed while its task changes, and never gets the draft of another', () => {
  const [first, second] = [{}, {}]
  const blank = formFromTask(null, 'harbour')
  startDraft(blank, first)
  changeDraft({ prompt: 'Look at the lamp' })
  refreshDraft({ ...blank, prompt: 'Look', enabled: false }, first)
  expect(shown(first)).toBe('Look at the lamp off')
  expect(openDraft.overtaken()).toEqual(['prompt'])
  openDraft.choose('prompt', false)
  expect([shown(first), openDraft.overtaken()]).toEqual(['Look off', []])

  startDraft({ ...blank, prompt: 'Listen' }, second)
  refreshDraft({ ...blank, prompt: 'Old' }, first)
  expect([shown(first), shown(second)]).toEqual(['none', 'Listen on'])
})
