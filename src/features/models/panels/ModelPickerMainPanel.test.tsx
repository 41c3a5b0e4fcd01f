// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { ModelPickerState } from '../picker/useModelPicker'
import { ModelPickerMainPanel } from './ModelPickerMainPanel'

// Renders the panel into a detached page with codex as its only agent row, then switches the
// chat's agent on the same root to compare an agent missing from the catalog with one that is in
// it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test("if the chat's agent isn't available, the user can choose another one, even if there is only one", async () => {
  const codex = { harness: 'codex', name: 'Codex', line: '', available: true }
  // Without options, accounts or `access`, the agent row is the only control that can appear.
  const picker = {
    catalog: { harnesses: [{ id: 'codex', label: 'Codex' }] },
    options: [],
    providerAccounts: [],
  } as unknown as ModelPickerState
  const page = document.createElement('div')
  const root = createRoot(page)
  const show = (harness: string) =>
    act(async () =>
      root.render(
        <ModelPickerMainPanel
          testIdPrefix="picker"
          picker={picker}
          agents={[codex]}
          choice={{ harness, model: 'm', modelSettings: {} }}
          searching={false}
          primary={[]}
          other={[]}
          onChoose={() => {}}
          onOpen={() => {}}
        />,
      ),
    )
  const agentRow = () => page.querySelector('[role=button]')?.textContent
  await show('claude')
  expect(page.textContent).toContain('Choose another agent.')
  // The label and the value run together. `agents` has no entry for claude, so the name comes from
  // `agentName`.
  expect(agentRow()).toBe('AgentClaude')
  await show('codex')
  expect(agentRow()).toBeUndefined()
  await act(async () => root.unmount())
})
