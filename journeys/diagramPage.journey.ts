// Tests the diagram library in a plain web page, without the app.
import path from 'node:path'
import { expect, test } from '@playwright/test'
import { build } from 'esbuild'

const libraryFile = path.resolve(import.meta.dirname, '../packages/kiva/src/index.ts')
/**
 * The first letter gives an empty line, the second gives `A --> B[Quite a long name]`, and the
 * last gives `G --> H[Quite a long name]`. This makes a row of eight boxes.
 */
const WIDE_DIAGRAM = `flowchart LR\n${'ABCDEFGH'
  .split('')
  .map((name, i, all) => (i ? `${all[i - 1]} --> ${name}[Quite a long name]` : ''))
  .join('\n')}`

/**
 * `Kiva` is set by the bundled script, and `handle` by `beforeEach`. Both exist only in the page.
 */
interface PageGlobals {
  Kiva: typeof import('kiva')
  handle: ReturnType<typeof import('kiva').mount>
}

// Gives each test a new page content with the wide diagram already mounted. Tests that mount again
// use the same element, while `handle` still belongs to the mount made here.
test.beforeEach(async ({ page }) => {
  const { outputFiles } = await build({
    entryPoints: [libraryFile],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'Kiva',
  })
  await page.setContent('<div id="here" style="padding: 10px"></div>')
  await page.addScriptTag({ content: outputFiles[0]!.text })
  await page.evaluate(source => {
    const globals = globalThis as unknown as PageGlobals
    globals.handle = globals.Kiva.mount(document.getElementById('here')!, source)
  }, WIDE_DIAGRAM)
})

/**
 * Playwright sends the source text of this function to the page, so it may use only its argument
 * and globals of the page.
 */
const updateDiagram = (text: string) => (globalThis as unknown as PageGlobals).handle.update(text)

test('a mounted diagram fits its page, and a syntax error is shown together with the last valid drawing', async ({
  page,
}) => {
  const svg = page.locator('#here > svg')
  const widthOf = async () => Number(await svg.getAttribute('width'))
  const narrow = await widthOf()
  expect(narrow).toBeLessThanOrEqual(370)
  await page.setViewportSize({ width: 2400, height: 800 })
  await expect.poll(widthOf).toBeGreaterThan(1000)

  const initialBox = await page.locator('#here').boundingBox()
  await page.evaluate(updateDiagram, 'flowchart TD\nA --> ((')
  await expect(page.locator('.kiva-error')).toContainText('Parse error on line 2:')
  await expect(svg).toHaveCSS('opacity', '0.4')
  // The error must not move or resize the container, because content around it would jump.
  expect(await page.locator('#here').boundingBox()).toEqual(initialBox)
  await page.evaluate(updateDiagram, 'flowchart TD\nA --> B')
  await expect(page.locator('.kiva-error')).toHaveCount(0)
  await expect(svg).toHaveCSS('opacity', '1')
})

test('a diagram that was scaled down can be zoomed and panned, and Escape resets it', async ({ page }) => {
  await page.evaluate(source => {
    const { Kiva } = globalThis as unknown as PageGlobals
    const element = document.getElementById('here')!
    Kiva.mount(element, source, { maxWidth: 5000 })
  }, WIDE_DIAGRAM)
  const svg = page.locator('#here > svg')
  // The four numbers are the left edge, top edge, width and height of the visible section. Zooming
  // in makes the section smaller, so its width must shrink.
  const view = async () => (await svg.getAttribute('viewBox'))!.split(' ').map(Number)
  const initialView = await view()
  await page.getByRole('button', { name: 'Zoom in' }).click()
  const [x0, , width] = await view()
  expect(width).toBeLessThan(initialView[2]!)

  const box = (await svg.boundingBox())!
  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2)
  await page.mouse.down()
  // Dragging 60 pixels to the left pulls the drawing along, so the visible section starts further
  // right and its first number grows.
  await page.mouse.move(box.x + box.width / 2 - 60, box.y + box.height / 2, { steps: 4 })
  await page.mouse.up()
  expect((await view())[0]).toBeGreaterThan(x0!)

  // The browser sends key presses to the focused element, so the drawing needs the focus before
  // Escape is pressed.
  await svg.focus()
  await page.keyboard.press('Escape')
  expect(await view()).toEqual(initialView)
})

test('a diagram that was invalid at first has the font of its page, and its links work while it is zoomed', async ({
  page,
}) => {
  const box = 'flowchart TD\nA[A box to click] --> B\nclick A "https://example.com/"'
  await page.evaluate(source => {
    const { Kiva } = globalThis as unknown as PageGlobals
    const element = document.getElementById('here')!
    element.style.fontFamily = 'Arial'
    // Starts with a syntax error, so there is no earlier drawing to fall back on. The first valid
    // one comes from `update`.
    const handle = Kiva.mount(element, 'flowchart TD\nA --> ((', { zoom: true })
    handle.update(source)
    // Keeps the browser on this page and writes the link's target into the title instead, where
    // the test can read it. A click that hits no link gives "no link".
    addEventListener('click', event => {
      event.preventDefault()
      document.title = (event.target as Element).closest('a')?.getAttribute('href') ?? 'no link'
    })
  }, box)
  await expect(page.locator('#here > svg')).toHaveCSS('font-family', /Arial/)
  await page.getByRole('button', { name: 'Zoom in' }).click()
  await page.getByText('A box to click').click()
  await expect(page).toHaveTitle('https://example.com/')
})

test('`sanitize` can change the text of the SVG, and the result is shown as a drawing', async ({ page }) => {
  await page.evaluate(source => {
    const { Kiva } = globalThis as unknown as PageGlobals
    // `replace` with a string changes only the first match, so one box becomes "Clean long name"
    // and the others keep their text.
    Kiva.mount(document.getElementById('here')!, source, { sanitize: svg => svg.replace('Quite a', 'Clean') })
  }, WIDE_DIAGRAM)
  await expect(page.locator('#here > svg')).toContainText('Clean long name')
})
