/*
 * Runs the functions that find, filter and carry over model settings against small models built by
 * `setting` and `modelWith`. No catalog is loaded, so each case shows everything its result
 * depends on.
 */
import { expect, test } from 'vitest'
import type { ModelEntry, ModelSetting } from '@/tarn/models/modelCatalog'
import {
  draftModel,
  effortLabel,
  effortSetting,
  fastSetting,
  otherSettings,
  settingsFor,
  withModel,
} from './modelSettings'

/**
 * The first value is the default and labels are the values in capitals, so a test can tell a label
 * from a raw value. `more` overrides any of these fields.
 */
function setting(id: string, values: string[], more: Partial<ModelSetting> = {}): ModelSetting {
  const options = values.map(value => ({ value, label: value.toUpperCase() }))
  return { id, label: id, kind: 'select', value: values[0] ?? '', options, ...more }
}

const modelWith = (...settings: ModelSetting[]): ModelEntry => ({
  id: 'm',
  harness: 'codex',
  name: 'M',
  settings,
})

// In order: a single value leaves nothing to choose, the label alone is enough, the label must
// match as a whole, and a toggle isn't an effort even with a known id.
test.each([
  [setting('reasoningEffort', ['high']), false],
  [setting('depth', ['low', 'medium', 'high'], { label: 'Reasoning Effort' }), true],
  [setting('depth', ['low', 'high'], { label: 'Effort of the team' }), false],
  [setting('thinking', ['false', 'true'], { kind: 'toggle' }), false],
])('recognizes %j as the effort setting: %s', (candidate, isEffort) => {
  expect(effortSetting(modelWith(candidate))).toBe(isEffort ? candidate : undefined)
})

test("a fast mode that can't be switched both on and off is listed with the other settings", () => {
  const tier = setting('serviceTier', ['default', 'priority'])
  expect(fastSetting(modelWith(tier))).toMatchObject({ on: 'priority', off: 'default' })
  expect(otherSettings(modelWith(tier))).toEqual([])
  // The id is recognized, but "on" and "off" are not among the values that `fastSetting`
  // understands. `single` is missing from the result below because it has only one value.
  const unrecognized = setting('fast', ['on', 'off'])
  const single = setting('tone', ['plain'])
  expect(fastSetting(modelWith(unrecognized))).toBeUndefined()
  expect(otherSettings(modelWith(setting('effort', ['low', 'high']), unrecognized, single))).toEqual([
    unrecognized,
  ])
})

test('after a change of model, only the chosen values that the new model offers are kept', () => {
  const model = modelWith(
    setting('effort', ['low', 'medium', 'high'], { value: 'medium' }),
    setting('fast', ['false', 'true'], { kind: 'toggle' }),
  )
  // "max" isn't offered, so the default "medium" replaces it, and "color" is dropped because the
  // model has no such setting.
  expect(settingsFor(model, { effort: 'max', fast: 'true', color: 'red' })).toEqual({
    effort: 'medium',
    fast: 'true',
  })
  const pick = { harness: 'claude', model: 'old', modelSettings: {}, name: 'Mine' }
  expect(withModel(pick, model)).toEqual({
    harness: 'codex',
    model: 'm',
    modelSettings: { effort: 'medium', fast: 'false' },
    name: 'Mine',
  })
  // Without a chosen value the default's label is shown. A chosen value that has no option is
  // shown as it is.
  expect([effortLabel(model, pick), effortLabel(model, { modelSettings: { effort: 'max' } })]).toEqual([
    'MEDIUM',
    'max',
  ])
})

test("a form without its own model shows the model of its task, or else the computer's current model", () => {
  const task = {
    modelSelection: { provider: 'claudeAgent', model: 'claude-opus-5-5', options: { thinking: true } },
  }
  // The provider is turned into a harness, the boolean option into a string, and the model's id
  // stands in for the missing name.
  expect(draftModel({}, task, null)).toEqual({
    harness: 'claude',
    model: 'claude-opus-5-5',
    modelSettings: { thinking: 'true' },
    name: 'claude-opus-5-5',
  })
  const current = {
    harness: 'codex',
    model: 'm',
    modelSettings: {},
    runtimeMode: 'auto',
    interactionMode: 'default',
  } as const
  // The name "M" comes from the entry whose id and harness both match the current model.
  expect(draftModel({}, null, { models: [modelWith()], current })).toMatchObject({ name: 'M' })
  expect(draftModel({}, null, null)).toBeNull()
})
