// Finds a Chromium browser for journeys, benchmarks and screenshots. Installs one if there is none.
import { existsSync } from 'node:fs'
import path from 'node:path'
import { run } from './run.ts'

/**
 * The headless shell comes first because it needs half the processor time: the others also draw a window with buttons
 * around every page.
 */
const EXECUTABLES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

function findOnPath(): string | null {
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  const files = EXECUTABLES.flatMap(name => folders.map(folder => path.join(folder, name)))
  return files.find(file => existsSync(file)) ?? null
}

/** Returns the path of the browser, or null if Playwright should use the browser that it has downloaded. */
export async function findBrowser(): Promise<string | null> {
  const found = process.env.TARN_BROWSER ?? findOnPath()
  if (found) return found
  console.log('Installing a browser for the journeys…')
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    const env = { DEBIAN_FRONTEND: 'noninteractive' }
    await run('apt-get', ['update'], env)
    // Some Debian and Ubuntu releases don't have the headless shell.
    for (const names of [['chromium', 'chromium-headless-shell'], ['chromium']]) {
      const installed = await run('apt-get', ['install', '-y', ...names, 'fonts-noto-cjk'], env)
      if (installed.ok) return findOnPath()
    }
  }
  const downloaded = await run('playwright', ['install', 'chromium'])
  if (!downloaded.ok) throw new Error(`No browser could be installed.\n${downloaded.output.slice(-2000)}`)
  return null
}
