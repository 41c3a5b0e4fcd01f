// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/templates'
import {
  areInstructionsValid,
  instructionsOf,
  isNameValid,
  useKeptWishes,
  type Wishes,
  withTemplate,
} from './wishes'

const [personal, research] = TARNBOT_TEMPLATES as [TarnbotTemplate, TarnbotTemplate]
const wishes: Wishes = {
  template: personal,
  name: 'Tarn',
  face: personal.face,
  color: null,
  instructions: personal.instructions,
}

test('another template brings its own face and instructions, but takes nothing that the user wrote', () => {
  expect(withTemplate(wishes, research)).toMatchObject({
    face: research.face,
    instructions: research.instructions,
  })
  const own = { ...wishes, instructions: 'Water my plants.' }
  expect(withTemplate(own, research)).toMatchObject({ face: research.face, instructions: 'Water my plants.' })
  expect(withTemplate({ ...wishes, face: 'tarnbot-fox' }, research).face).toBe('tarnbot-fox')
})

test('blanks are no name, and leave the instructions to the template', () => {
  const blank = { ...wishes, name: '  ', instructions: '\n' }
  expect([isNameValid(blank), areInstructionsValid(blank)]).toEqual([false, true])
  expect(instructionsOf(blank)).toBe(personal.instructions)
  expect([isNameValid(wishes), areInstructionsValid(wishes)]).toEqual([true, true])
})

let shown: Wishes
let change: (wishes: Wishes) => void

function Wizard({ start }: { start?: string }) {
  const first = start === research.id ? withTemplate(wishes, research) : wishes
  ;[shown, change] = useKeptWishes(first, start)
  return null
}

test('whatever was changed before, each newer choice stands, and another start has wishes of its own', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const connection = { subscribe: () => () => {}, value: () => ({ computer: { id: 'desk' } }) }
  const root = createRoot(document.createElement('div'))
  const open = (start?: string) =>
    act(async () =>
      root.render(
        <ConnectionContext value={connection as never}>
          <Wizard key={start} start={start} />
        </ConnectionContext>,
      ),
    )
  await open()
  const choices: Partial<Wishes>[] = [
    { name: 'Wick' },
    { template: research },
    { color: 'blue' },
    { model: { id: 'gpt', harness: 'codex', name: 'GPT' } },
    { template: personal },
    { face: 'tarnbot-fox' },
    { instructions: 'Water my plants.' },
    { color: null },
  ]
  for (const first of choices)
    for (const then of choices) {
      await act(async () => change({ ...shown, ...first }))
      await act(async () => change({ ...shown, ...then }))
      expect(shown).toMatchObject({ ...first, ...then })
    }
  await open(research.id)
  expect(shown).toEqual(withTemplate(wishes, research))
  await act(async () => root.unmount())
})
