// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { unreachableError } from '@/tarn/link/requestErrors'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/tarnbotTemplates'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { markPageChanged } from '@/ui/navigation/navigateIfStillOnPage'
import {
  applyTarnbotTemplate,
  areInstructionsValid,
  instructionsOrTemplateDefault,
  isTarnbotNameValid,
  type TarnbotDraft,
  useTarnbotDraft,
} from './tarnbotDraft'
import { type TarnbotCreationState, useTarnbotCreation } from './useTarnbotCreation'

/**
 * The tests need two templates that differ in face and instructions, so that a switch between them
 * is visible.
 */
const [personal, research] = TARNBOT_TEMPLATES as [TarnbotTemplate, TarnbotTemplate]
/**
 * Face and instructions are those of the template, so this draft counts as not edited.
 */
const draft: TarnbotDraft = {
  template: personal,
  name: 'Tarn',
  face: personal.face,
  color: null,
  instructions: personal.instructions,
}

test('another template changes the face and the instructions, unless the user has edited them', () => {
  expect(applyTarnbotTemplate(draft, research)).toMatchObject({
    face: research.face,
    instructions: research.instructions,
  })
  // Only the instructions are edited here, so the face still follows the new template. The two are
  // decided separately.
  const edited = { ...draft, instructions: 'Water my plants.' }
  expect(applyTarnbotTemplate(edited, research)).toMatchObject({
    face: research.face,
    instructions: 'Water my plants.',
  })
  expect(applyTarnbotTemplate({ ...draft, face: 'tarnbot-fox' }, research).face).toBe('tarnbot-fox')
})

test('a blank name is invalid, and blank instructions are replaced by those of the template', () => {
  // Both values are only white space. The name is trimmed to length 0 and fails, while the
  // instructions are replaced by the template's text before their length is checked.
  const blank = { ...draft, name: '  ', instructions: '\n' }
  expect([isTarnbotNameValid(blank), areInstructionsValid(blank)]).toEqual([false, true])
  expect(instructionsOrTemplateDefault(blank)).toBe(personal.instructions)
  expect([isTarnbotNameValid(draft), areInstructionsValid(draft)]).toEqual([true, true])
})

/**
 * `Wizard` overwrites these two on each render, so after an `act` the tests read the latest result
 * of the hooks.
 */
let draftResult: ReturnType<typeof useTarnbotDraft>
let creation: TarnbotCreationState
/**
 * Stays pending until the last test rejects it. It can settle only once, and each command gets
 * this same promise, so a further test of the creation would need its own.
 */
const creationResponse = Promise.withResolvers<never>()
const connection = { computer: { id: 'desk' }, command: () => creationResponse.promise }
const source = { subscribe: () => () => {}, value: () => connection }

/**
 * Connects the two hooks as the real screen does, but renders nothing. Without a start template it
 * passes the shared `draft` object itself, which is why a later test can check for it with `toBe`.
 */
function Wizard({ start }: { start?: string }) {
  const first = start === research.id ? applyTarnbotTemplate(draft, research) : draft
  draftResult = useTarnbotDraft(first, start)
  creation = useTarnbotCreation(draftResult.draft, draftResult.clearDraft, draftResult.restoreDraft)
  return null
}

const root = createRoot(document.createElement('div'))
beforeAll(() => void vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))
/**
 * The key makes React mount a new `Wizard` when the start template changes, so no hook state is
 * carried over.
 */
const openWizard = (start?: string) =>
  act(async () =>
    root.render(
      <ConnectionContext value={source as never}>
        <Wizard key={start} start={start} />
      </ConnectionContext>,
    ),
  )
/**
 * After the unmount, the timeout lets promise callbacks that are already queued run before the
 * test goes on.
 */
async function closeWizard() {
  await act(async () => root.render(null))
  markPageChanged()
  await new Promise(resolve => setTimeout(resolve))
}
afterEach(closeWizard)

test('each change keeps the earlier ones, and each template that opens the wizard has its own draft', async () => {
  await openWizard()
  const choices: Partial<TarnbotDraft>[] = [
    { name: 'Wick' },
    { template: research },
    { color: 'blue' },
    { model: { id: 'gpt', harness: 'codex', name: 'GPT' } },
    { template: personal },
    { face: 'tarnbot-fox' },
    { instructions: 'Water my plants.' },
    { color: null },
  ]
  // Tries all 64 ordered pairs of the 8 changes, including each with itself. If both set the same
  // field, the later one has to win, as in the expected spread.
  for (const first of choices)
    for (const then of choices) {
      await act(async () => draftResult.setDraft({ ...draftResult.draft, ...first }))
      await act(async () => draftResult.setDraft({ ...draftResult.draft, ...then }))
      expect(draftResult.draft).toMatchObject({ ...first, ...then })
    }
  // The draft without a start template has been changed many times by now, and none of that may
  // show up here.
  await openWizard(research.id)
  expect(draftResult.draft).toEqual(applyTarnbotTemplate(draft, research))
})

test('if the creation fails after the wizard was closed, a dialog says so and the next wizard restores the draft', async () => {
  await openWizard()
  await act(async () => draftResult.setDraft({ ...draft, name: 'Wick' }))
  // The command is still pending after this, so the creation outlives the wizard that started it.
  await act(async () => creation.createTarnbot())
  await closeWizard()
  await openWizard()
  // Closing the wizard has discarded the entered name. The untouched initial draft also shows that
  // the creation hasn't put anything back yet.
  expect(draftResult.draft).toBe(draft)
  await closeWizard()
  // No wizard is open at this point, so the failure can only be reported by the dialog. The second
  // wizard left no draft of its own, which lets `restoreDraft` write the old one back.
  await act(async () => creationResponse.reject(unreachableError()))
  expect(getActiveDialog()?.title).toBe('“Wick”: Setup didn’t finish')
  await openWizard()
  expect(draftResult.draft.name).toBe('Wick')
})
