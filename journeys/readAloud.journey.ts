// Screen readers read the label of a row instead of what the row shows, and its state as the label's value.
import { everywhere } from './everywhere'

/**
 * One check of the first journey: it opens the address, taps if told to, and then compares label
 * and value.
 */
interface Row {
  address: string
  /** What is tapped there first. */
  taps?: string
  label: string
  /**
   * A pattern leaves open what can vary: `/^Demo computer.* Online$/` accepts anything between the
   * name and the state.
   */
  value: string | RegExp
}

/**
 * Each entry opens its own address, so no entry relies on the page that the one before it left
 * behind. Two rows of one page open it twice.
 */
const rows: readonly Row[] = [
  { address: '/projects/project-lighthouse', label: 'Deploy the new lamp', value: 'Needs you' },
  { address: '/hubs', label: 'Ready for the season', value: 'Needs you' },
  { address: '/computer', label: 'Switch device', value: /^Demo computer.* Online · / },
  { address: '/computer', label: 'Select project', value: 'Lighthouse · main' },
  { address: '/settings', label: 'Change computer', value: /^Demo computer.* Online$/ },
  { address: '/remote-screen', label: 'Switch window', value: 'Demo computer' },
  { address: '/automations', label: 'Try the fog horn', value: / Failed · / },
  { address: '/settings/library', label: 'Lens drawing.png', value: 'Not on this computer' },
  { address: '/settings/models', label: 'Claude Haiku 5', value: 'Fastest for quick answers' },
  {
    address: '/automations/edit',
    taps: 'Works in',
    label: 'The project folder',
    value: "Runs edit the project's own files, alongside your work.",
  },
  { address: '/apps', label: 'Linear', value: 'Find, create, and update issues, projects, and comments.' },
  { address: '/settings/usage', label: 'Weekly limit, 31% used', value: /^Resets in / },
]

everywhere('the state of every row is read with its label', async ({ phone }) => {
  await phone.wasPaired()
  for (const { address, taps, label, value } of rows) {
    await phone.open(address)
    if (taps) await phone.tap(taps)
    await phone.readsAloud(label, value)
  }
  await phone.openChat('What to try here')
  await phone.say('Ask me')
  await phone.readsAloud('At sunset', 'Follows the almanac')
})

// The badge has to be read once before the runs are marked, or the empty value at the end would
// also pass if there had never been a badge. `\d` stands for one digit, so "3 new" matches and "12
// new" doesn't.
everywhere('a state that is gone is no longer read', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.readsAloud('Scheduled tasks', /^\d new$/)
  const { runs } = (await desktop.request('automation.list')) as { runs: { id: string }[] }
  // The runs are marked at the computer, not on the phone, so the phone has to learn of the change
  // from there.
  for (const { id } of runs) await desktop.request('automation.markRunRead', { runId: id })
  await phone.readsAloud('Scheduled tasks', '')
})
