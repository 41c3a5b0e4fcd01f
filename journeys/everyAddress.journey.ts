// Every address of the app is opened once in both phone apps: what a phone would complain about there has its name.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { expect, onPhones } from './everywhere'

const routes = path.resolve(import.meta.dirname, '../src/routes')
const SAMPLES: Record<string, string> = { projectId: 'project-lighthouse', sessionId: 'thread-welcome' }

const addresses = readdirSync(routes, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.tsx') && !/(^|\/)[_+]/.test(file))
  .map(file => `/${file.replace(/(^|\/)index\.tsx$|\.tsx$/, '')}`)
  .map(address => address.replace(/\[(\w+)\]/g, (_, name) => SAMPLES[name] ?? 'some'))

onPhones('every address opens', async ({ phone }) => {
  await phone.pair()
  expect(addresses.length).toBeGreaterThan(50)
  const complaints: string[] = []
  for (const address of addresses) {
    const before = phone.complaints.length
    phone.open(address)
    await phone.app.rest()
    complaints.push(...phone.complaints.slice(before).map(complaint => `${address}: ${complaint}`))
  }
  expect(complaints).toEqual([])
})
