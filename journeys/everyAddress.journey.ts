// Every address of the app is opened once in both phone apps: what a phone would complain about there has its name.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { expect, onPhones } from './everywhere'

const routes = path.resolve(import.meta.dirname, '../src/routes')
const SAMPLES: Record<string, string> = {
  projectId: 'project-lighthouse',
  sessionId: 'thread-welcome',
  automationId: 'task-papers',
  hubId: 'hub-season',
  tarnbotId: 'tarnbot-ada',
  roomId: 'room-watch',
  pageId: 'page-handbook',
}

const addresses = readdirSync(routes, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.tsx') && !/(^|\/)[_+]/.test(file))
  .map(file => `/${file.replace(/(^|\/)index\.tsx$|\.tsx$/, '')}`)
  .map(address =>
    address.replace(/\[(\w+)\]/g, (_, name) => {
      const id = SAMPLES[name]
      if (!id) throw new Error(`${address}: no sample of a ${name} is named here`)
      return id
    }),
  )
  .sort()

const AT_ONCE = 25

for (let first = 0; first < addresses.length; first += AT_ONCE) {
  const some = addresses.slice(first, first + AT_ONCE)
  onPhones(`every address from ${some[0]} to ${some.at(-1)} opens`, async ({ phone }) => {
    await phone.pair()
    const complaints: string[] = []
    for (const address of some) {
      const before = phone.complaints.length
      await phone.open(address)
      await phone.app.rest()
      complaints.push(...phone.complaints.slice(before).map(complaint => `${address}: ${complaint}`))
    }
    expect(complaints).toEqual([])
  })
}
