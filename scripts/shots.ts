// npm run shots [address…]: saves screenshots of the app in shots/, at phone size, light and dark, in English and
// Chinese.
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from './findBrowser.ts'
import { root } from './run.ts'
import { buildWeb } from './webBuild.ts'

const addresses = process.argv.slice(2)
if (addresses.length === 0) addresses.push('/')

const folder = path.join(root, 'shots')
mkdirSync(folder, { recursive: true })
const web = await buildWeb({ gallery: true })
/**
 * If no browser is found, `undefined` lets Playwright launch its own.
 */
const executablePath = (await findBrowser()) ?? undefined
const browser = await chromium.launch({ executablePath })
const desktop = await startDemoDesktop({ web })

const APPEARANCES = [
  { scheme: 'light', locale: 'en-US' },
  { scheme: 'dark', locale: 'en-US' },
  { scheme: 'light', locale: 'zh-CN' },
  { scheme: 'dark', locale: 'zh-CN' },
] as const

async function takeScreenshots({ scheme, locale }: (typeof APPEARANCES)[number]): Promise<void> {
  // Each PNG is 780 × 1688 pixels, twice the viewport in both directions.
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    colorScheme: scheme,
    locale,
  })
  const page = await context.newPage()
  // A new context shares no cookies or storage with the others, so each one pairs through its own
  // link, before it opens any address.
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  for (const address of addresses) {
    // Addresses need their leading slash, because they are appended directly to the origin.
    await page.goto(desktop.origin + address)
    await page.waitForLoadState('networkidle')
    // Wait until opening animations and the typesetting of formulas have ended.
    await page.waitForTimeout(800)
    // "/tasks/7?tab=files" becomes "tasks-7-tab-files", and "/" becomes an empty string, hence
    // "home". "/a/b" and "/a-b" share a name, so the later one overwrites the earlier.
    const name = address.replace(/[^\w]+/g, '-').replace(/^-|-$/g, '') || 'home'
    // Scheme and language keep the parallel runs from overwriting each other's files, as in
    // "home.dark.zh.png".
    const file = path.join(folder, `${name}.${scheme}.${locale.slice(0, 2)}.png`)
    await page.screenshot({ path: file })
    console.log(path.relative(root, file))
  }
  await context.close()
}

// All four appearances share the browser and the desktop, which therefore close last.
await Promise.all(APPEARANCES.map(takeScreenshots))
await browser.close()
await desktop.close()
