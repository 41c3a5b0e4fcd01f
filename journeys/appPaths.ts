// Lists the URL path of every page in the app. Parameters in the paths are filled with ids from the demo desktop.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'

const routesFolder = path.resolve(import.meta.dirname, '../src/routes')
const SAMPLE_PARAMS: Record<string, string> = {
  projectId: 'project-lighthouse',
  sessionId: 'thread-welcome',
  automationId: 'task-papers',
  hubId: 'hub-season',
  tarnbotId: 'tarnbot-ada',
  roomId: 'room-watch',
  pageId: 'page-handbook',
}
const NEEDS_PROJECT_ID = /^\/(changes|files)$/

export const appPaths: readonly string[] = readdirSync(routesFolder, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.tsx') && !/(^|\/)[_+]/.test(file))
  .map(file => `/${file.replace(/(^|\/)index\.tsx$|\.tsx$/, '')}`)
  .map(address =>
    address.replace(/\[(\w+)\]/g, (_, name) => {
      const id = SAMPLE_PARAMS[name]
      if (!id) throw new Error(`${address}: no sample of a ${name} is named here`)
      return id
    }),
  )
  .map(address => (NEEDS_PROJECT_ID.test(address) ? `${address}?projectId=project-lighthouse` : address))
  .sort()

const PATHS_PER_RUN = 6

/** Returns six random paths, or all paths if the environment variable `EVERY` is set. */
export function pickPaths(paths: readonly string[], random: () => number): readonly string[] {
  if (process.env.EVERY) return paths
  const shuffled = paths.map(address => ({ address, at: random() })).sort((a, b) => a.at - b.at)
  return shuffled.slice(0, PATHS_PER_RUN).map(({ address }) => address)
}

/** Navigates within the running app. Loading the page again would clear what the app has in memory. */
export const navigateWithoutReload = (page: Page, address: string) =>
  page.evaluate(to => {
    history.pushState(null, '', to)
    dispatchEvent(new PopStateEvent('popstate', { state: null }))
  }, address)
