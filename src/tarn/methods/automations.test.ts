/*
 * Checks that a status pushed over the subscription while a run is being requested outlasts the
 * older status in that request's own response.
 */
import { expect, test } from 'vitest'
import { ScriptedComputer } from '../adapter/scriptedComputer'
import { automationsModule } from './automations'

test('a run that failed before its start was confirmed does not wait for ever', async () => {
  const computer = new ScriptedComputer([automationsModule])
  const { tasks } = computer.adapter.live
  tasks.subscribe(() => {})
  const run = {
    id: 'run',
    automationId: 'task',
    status: 'pending',
    trigger: { type: 'manual' },
    projectId: 'p',
    createdAt: '2026-05-02T07:00:00Z',
  }
  // A function, so that each check reads the snapshot as it is after the latest request.
  const statuses = () => tasks.snapshot().state.runs.map(({ status }) => status)
  computer.link.answer('automation.runNow', () => ({ run }))
  await computer.adapter.request('automations.runNow', { id: 'task' })
  expect(statuses()).toEqual(['pending'])
  computer.link.answer('automation.runNow', () => {
    // The push comes before the response, which still says `pending` for the same run id. If the
    // response overwrote it, the list would stay at `pending`, as no later event corrects it.
    computer.link.push('automation.subscribe', { type: 'run-upserted', run: { ...run, status: 'failed' } })
    return { run }
  })
  await computer.adapter.request('automations.runNow', { id: 'task' })
  expect(statuses()).toEqual(['failed'])
})
