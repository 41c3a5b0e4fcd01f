// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { pageText, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { TarnbotModelStep } from './TarnbotQuestionSteps'
import type { TarnbotDraft } from './tarnbotDraft'

// `SettingsRow` is reduced to its label, so the name of the shown model ends up in the page text.
vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/', useIsFocused: () => true }))
vi.mock('@/ui/settings/SettingsPage', () => ({ SettingsRow: ({ label }: { label: string }) => label }))
afterEach(unmount)

// Both models have the id "default" and the wrong one comes first, so a search by id alone would
// find "Pi default".
test("shows the default agent's model, even if another agent has a model with the same id", async () => {
  const catalog = {
    models: [
      { id: 'default', harness: 'pi', name: 'Pi default', settings: [] },
      { id: 'default', harness: 'codex', name: 'Codex default', settings: [] },
    ],
    current: { harness: 'codex', model: 'default' },
  } as unknown as ModelCatalog
  // The empty draft has no model, which makes the step fall back to `catalog.current`.
  await renderRows(<TarnbotModelStep draft={{} as TarnbotDraft} onChange={() => {}} catalog={catalog} />)
  expect(pageText()).toContain('Codex default')
})
