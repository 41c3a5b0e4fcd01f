// What lists leave out, and what they tell of things that are still on their way.

import { cutConnection } from './chatOptions'
import { everywhere } from './everywhere'

everywhere('a chat that no list has is called by its name, and has its menu', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/settings/workspace')
  await phone.tap('Lighthouse')
  await phone.open('/projects')
  await phone.sees('Logbook')
  await phone.seesNoMore('Lighthouse')
  for (const [chat, title] of [
    ['thread-old', 'An old idea'],
    ['thread-welcome', 'Why does the lamp flicker?'],
  ] as const) {
    await phone.open(`/project/project-lighthouse/session/${chat}`)
    await phone.sees(title)
    await phone.tap('Chat options')
    await phone.tap('Rename')
    await phone.sees('Rename chat')
    await phone.tap('Cancel')
  }
  // Archived here a moment ago, and opened again by a link.
  for (const name of ['Chat options', 'Archive', 'Archive']) await phone.tap(name)
  await phone.sees(/^What should we build/)
  await phone.open('/project/project-lighthouse/session/thread-welcome')
  await phone.sees('Archived')
  await phone.sees('Why does the lamp flicker?')
})

everywhere('a to-do that waits for the computer is taken back', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.sees('To do')
  // A page of its own tells of a lost link only after a while.
  await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
  await desktop.dropConnections()
  await phone.fill('New to-do', 'Wind the clock')
  await phone.tap('Add')
  await phone.sees('Waiting for your computer')
  await phone.tap('Cancel this message')
  await phone.seesNoMore('Waiting for your computer')
})

everywhere('what was said in chats can’t be searched without the computer', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/')
  await phone.sees('Needs your approval')
  await cutConnection(phone, desktop)
  await phone.openDrawer()
  await phone.tap('Search')
  await phone.fill('Search conversations', 'omelette')
  await phone.sees('No matches on this phone. Your computer couldn’t be searched.')
  await phone.seesNoMore('Nothing matches.')
  await desktop.clearFaults('GET /ws/negotiate')
  await phone.sees('Three eggs and an onion')
})
