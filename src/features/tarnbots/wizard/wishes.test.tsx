// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { unreachable } from '@/tarn/link/failures'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/templates'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { beginVisit } from '@/ui/navigation/fromHere'
import { type Creation, useCreation } from './useCreation'
import {
  areInstructionsValid,
  instructionsOf,
  isNameValid,
  useKeptWishes,
  type Wishes,
  withTemplate,
} from './wishes'

/**
 * The cast only tells the compiler that there are two templates. The tests need both, and their
 * faces and instructions should differ for a switch to show.
 */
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

/**
 * `Wizard` assigns these two at each render, so after an `act` they hold the callbacks and wishes
 * of the latest render.
 */
let kept: ReturnType<typeof useKeptWishes>
let creation: Creation
/**
 * Stays pending until the last test rejects it, which lets that test close the wizard while the
 * command is still running. It never resolves, so the connection needs no `refresh`.
 */
const making = Promise.withResolvers<never>()
const connection = { computer: { id: 'desk' }, command: () => making.promise }
/**
 * Hands out the same connection object at each call and never reports a change.
 */
const source = { subscribe: () => () => {}, value: () => connection }

function Wizard({ start }: { start?: string }) {
  const first = start === research.id ? withTemplate(wishes, research) : wishes
  kept = useKeptWishes(first, start)
  creation = useCreation(kept.wishes, kept.forget, kept.bringBack)
  return null
}

const root = createRoot(document.createElement('div'))
beforeAll(() => void vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))
/**
 * `start` is also the key, so another start mounts a new `Wizard` with fresh state instead of
 * updating the old one.
 */
const open = (start?: string) =>
  act(async () =>
    root.render(
      <ConnectionContext value={source as never}>
        <Wizard key={start} start={start} />
      </ConnectionContext>,
    ),
  )
/**
 * Unmounting alone changes no page in this test. `beginVisit` plays the part of the navigation,
 * and the timeout lets work that is already queued finish before the next step.
 */
async function close() {
  await act(async () => root.render(null))
  beginVisit()
  await new Promise(resolve => setTimeout(resolve))
}
afterEach(close)

test('whatever was changed before, each newer choice stands, and another start has wishes of its own', async () => {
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
  // Runs all 64 ordered pairs, and each pair starts from what the previous one left. With blue
  // followed by null, the colour has to end as null, so clearing a value must stick too.
  for (const first of choices)
    for (const then of choices) {
      await act(async () => kept.change({ ...kept.wishes, ...first }))
      // Reads `kept` anew, since the first change has rendered the wizard again. Spreading older
      // wishes would undo that change.
      await act(async () => kept.change({ ...kept.wishes, ...then }))
      expect(kept.wishes).toMatchObject({ ...first, ...then })
    }
  await open(research.id)
  expect(kept.wishes).toEqual(withTemplate(wishes, research))
})

test('a Tarnbot that could not be made once its wizard was closed says so, and its wishes are there in the next one', async () => {
  await open()
  await act(async () => kept.change({ ...wishes, name: 'Wick' }))
  await act(async () => creation.run())
  await close()
  await open()
  // The same object, not just an equal one: with nothing kept, `useKeptWishes` returns `first`
  // itself. The name typed earlier is gone, because that wizard was closed.
  expect(kept.wishes).toBe(wishes)
  await close()
  // Only now does the first wizard's run fail. Its `bringBack` still holds the wishes of that
  // wizard and writes them, as the second one has left nothing behind.
  await act(async () => making.reject(unreachable()))
  expect(getActiveDialog()?.title).toBe('“Wick”: Setup didn’t finish')
  await open()
  expect(kept.wishes.name).toBe('Wick')
})
