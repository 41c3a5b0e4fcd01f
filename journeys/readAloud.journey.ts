// Screen readers read the label of a row instead of what the row shows, and its state as the label's value.
import { everywhere } from './everywhere'

everywhere('a state that is gone is no longer read', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.readsAloud('Scheduled tasks', /^\d new$/)
  const { runs } = (await desktop.ask('automation.list')) as { runs: { id: string }[] }
  for (const { id } of runs) await desktop.ask('automation.markRunRead', { runId: id })
  await phone.readsAloud('Scheduled tasks', '')
})
