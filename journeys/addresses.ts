// Every address of the app, with something of the demo desktop in it.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'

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
const IN_PROJECT = /^\/(changes|files)$/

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
  .map(address => (IN_PROJECT.test(address) ? `${address}?projectId=project-lighthouse` : address))
  .sort()

const SOME = 6

/** Each run plays some of them, which its seed chooses; EVERY=1 all. */
export function someOf(all: readonly string[], random: () => number): readonly string[] {
  if (process.env.EVERY) return all
  const shuffled = all.map(address => ({ address, at: random() })).sort((a, b) => a.at - b.at)
  return shuffled.slice(0, SOME).map(({ address }) => address)
}

/** As the app goes itself: a page that is loaded anew would begin with nothing. */
export const goTo = (page: Page, address: string) =>
  page.evaluate(to => {
    history.pushState(null, '', to)
    dispatchEvent(new PopStateEvent('popstate', { state: null }))
  }, address)
