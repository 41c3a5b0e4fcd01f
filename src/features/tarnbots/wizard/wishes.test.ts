/*
 * Checks the pure rules for wishes without rendering anything: what a change of template replaces,
 * and how blank fields count. Each case starts from the same untouched wishes of the first
 * template and varies one or two fields.
 */
import { expect, test } from 'vitest'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/templates'
import { areInstructionsValid, instructionsOf, isNameValid, type Wishes, withTemplate } from './wishes'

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
  // Text that differs from the old template's own counts as written by the user, while the
  // untouched face still follows the new template.
  const own = { ...wishes, instructions: 'Water my plants.' }
  expect(withTemplate(own, research)).toMatchObject({ face: research.face, instructions: 'Water my plants.' })
  expect(withTemplate({ ...wishes, face: 'tarnbot-fox' }, research).face).toBe('tarnbot-fox')
})

test('blanks are no name, and leave the instructions to the template', () => {
  // Blank instructions are valid only because the template's text is measured in their place.
  const blank = { ...wishes, name: '  ', instructions: '\n' }
  expect([isNameValid(blank), areInstructionsValid(blank)]).toEqual([false, true])
  expect(instructionsOf(blank)).toBe(personal.instructions)
  expect([isNameValid(wishes), areInstructionsValid(wishes)]).toEqual([true, true])
})
