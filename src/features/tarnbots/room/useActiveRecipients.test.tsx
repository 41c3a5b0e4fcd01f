// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useActiveRecipients } from './useActiveRecipients'

// Tells React that updates here are wrapped in `act`; otherwise it logs warnings.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let picked: readonly string[]
let pick: (ids: string[]) => void
const TWO_MEMBERS = [{ id: 'ada' }, { id: 'other ada' }]
/**
 * Runs the hook in a component and copies its result into `picked` and `pick` on each render, so
 * read them only after `act` has finished.
 */
function Room({ doubtful = [], members = TWO_MEMBERS }: { doubtful?: string[]; members?: { id: string }[] }) {
  const [chosen, choose] = useState<string[]>([])
  ;[picked, pick] = useActiveRecipients(chosen, members, doubtful, choose)
  return null
}

test('a selected member with a shared name counts only while the text contains the name, or if selected again without it', async () => {
  const root = createRoot(document.createElement('div'))
  // Stands for a change of the text: `doubtful` are the members whose shared name it now mentions.
  const write = (...doubtful: string[]) => act(async () => root.render(<Room doubtful={doubtful} />))
  await write()
  await act(async () => pick(['ada']))
  await write('ada', 'other ada')
  expect(picked).toEqual(['ada'])
  // The text no longer has the name, so "ada" is left out but stays in `chosen`. That's why the
  // next `write` brings her back.
  await write()
  expect(picked).toEqual([])
  await write('ada', 'other ada')
  expect(picked).toEqual(['ada'])
  await write()
  // Choosing again forgets the earlier ambiguity, so "ada" now counts without a mention.
  await act(async () => pick(['ada']))
  expect(picked).toEqual(['ada'])
  await act(async () => root.unmount())
})

test('a selected member who leaves the room is no longer a recipient', async () => {
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Room />))
  await act(async () => pick(['ada', 'other ada']))
  await act(async () => root.render(<Room members={[{ id: 'ada' }]} />))
  expect(picked).toEqual(['ada'])
  await act(async () => root.unmount())
})
