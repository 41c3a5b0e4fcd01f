/*
 * Checks behaviour that only shows after several calls to the browser, a text field or the screen.
 * Both dialog tests start from a helper that leaves a dialog waiting in an unselected tab, and
 * then compare tab titles or events. The others send input to a new field or screen and read its
 * public state.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../clock.ts'
import { AgentBrowser, type AgentBrowserEvent } from './agentBrowser.ts'
import { createTextField } from './canvasWidgets.ts'
import { DemoComputerScreen } from './demoComputerScreen.ts'
import { FERRIES_PAGE_URL, LIGHTHOUSES_PAGE_URL } from './demoWebPages.ts'

/** Opens two tabs. The first one shows a dialog, the second one is selected. */
function openDialogInOtherTab() {
  const browser = new AgentBrowser()
  const events: AgentBrowserEvent['kind'][] = []
  browser.openTab(FERRIES_PAGE_URL)
  // Lies within the first "Book" button, which covers 640 to 750 across and 214 to 254 down.
  const bookButton = { x: 660, y: 230 }
  browser.mouseDown(bookButton)
  browser.mouseUp(bookButton, 1)
  const dialog = browser.dialog!
  browser.openTab(LIGHTHOUSES_PAGE_URL)
  // Subscribing last keeps the events of the setup out of the list.
  browser.subscribe(({ kind }) => events.push(kind))
  return { browser, dialog, events, titles: () => browser.tabList.tabs.map(({ title }) => title) }
}

test('the answer to a dialog changes the tab that has asked, not the selected one', () => {
  const { browser, dialog, titles } = openDialogInOtherTab()
  browser.answerDialog(dialog.id, true, 'Demo')
  expect(titles()).toEqual(['Booked', 'Lights along the coast'])
})

test('a dialog is closed together with its tab', () => {
  const { browser, dialog, events } = openDialogInOtherTab()
  browser.closeTab(dialog.tabId)
  expect(browser.dialog).toBeNull()
  expect(events).toContain('dialog closed')
})

test.each([
  ['arrowright', 'lamp!'],
  ['arrowleft', '!lamp'],
])('after everything was selected, %s moves the cursor to an end of the text', (key, expected) => {
  const field = createTextField({ x: 0, y: 0, width: 200, height: 44 })
  field.type?.('lamp')
  field.pressKey?.('a', { ctrl: true })
  field.pressKey?.(key, {})
  field.type?.('!')
  expect(field.text).toBe(expected)
})

test('the context menu can be used at the edge of the screen', () => {
  const screen = new DemoComputerScreen(new ManualClock(0))
  // The menu would overflow here, so it is moved to (1090, 752). The second click is inside only
  // because of that.
  screen.click({ x: 1275, y: 795 }, 'right', 1)
  screen.click({ x: 1100, y: 760 }, 'left', 1)
  expect(screen.wallpaper.night).toBe(false)
})
