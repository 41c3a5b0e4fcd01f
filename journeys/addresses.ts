// Every address of the app, with something of the demo desktop in it.
import { readdirSync } from 'node:fs'
import path from 'node:path'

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

export const addresses: readonly string[] = readdirSync(routes, { recursive: true, encoding: 'utf8' })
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
