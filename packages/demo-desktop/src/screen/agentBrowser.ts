// The browser that an agent uses for one chat. Either the agent or one of the viewers controls it, and all other
// viewers watch.
import type { BrowserTab } from '@tarn/shared/serverBrowser/serverMessages'
import { createCanvas, drawText, fillRect, type Rect, strokeRect } from './canvas.ts'
import { drawMousePointer } from './demoComputerScreen.ts'
import { type DemoWebPage, loadDemoWebPage } from './demoWebPages.ts'
import type { ModifierKeys, Point, ScrollableWidgetPanel } from './scrollableWidgetPanel.ts'

/**
 * Mouse positions, scrolling and drawing all use this size, whatever size a screenshot is scaled
 * to.
 */
export const BROWSER_VIEWPORT_SIZE = { width: 1024, height: 768 }

/**
 * A page supplies the text and the callback; `showDialog` adds `id` and `tabId`.
 */
export interface PageDialog {
  id: string
  kind: 'alert' | 'confirm' | 'prompt'
  message: string
  defaultPrompt: string
  /** The tab that opened the dialog. It may no longer be the selected tab. */
  tabId: string
  /**
   * Called by `answerDialog` after the dialog has been removed. Closing the tab removes the dialog
   * without calling it.
   */
  onAnswer(accept: boolean, text: string): void
}

/**
 * What a page can decide about its dialog. Leaving out the two ids keeps a page from overwriting
 * them when the request is spread in `showDialog`.
 */
export type PageDialogRequest = Omit<PageDialog, 'id' | 'tabId'>

/**
 * `pages` has at least one entry and `index` always points into it, which the `!` assertions below
 * rely on.
 */
interface BrowserTabState {
  id: string
  /** The tab's history, including pages that the user can go forward to. */
  pages: DemoWebPage[]
  /** Index of the displayed page in `pages`. */
  index: number
}

/**
 * Most events only say what kind of state has changed, and listeners read the new state from the
 * browser. A blocked host is stored nowhere, so its event has to carry it.
 */
export type AgentBrowserEvent =
  | { kind: 'picture' }
  | { kind: 'tabs' }
  | { kind: 'control' }
  | { kind: 'dialog opened'; dialog: PageDialog }
  | { kind: 'dialog closed'; id: string }
  | { kind: 'clipboard' }
  | { kind: 'blocked'; host: string }

/** Hosts that the user at the computer doesn't let agents visit. */
const BLOCKED_HOSTS = /(?:^|\.)bank\.example$/

/**
 * Keeps the tabs, the open dialog, the pointer and the clipboard of one browser. Input goes to the
 * panel of the selected tab's current page, and page callbacks come back through
 * `loadAllowedPage`. Each change is announced through `notify`, after which listeners fetch the
 * tab list or a new screenshot. The class records who has control but doesn't check it: input
 * methods act for any caller.
 */
export class AgentBrowser {
  /**
   * Pages hold this same object, so only its `text` may change. Replacing the object would cut
   * them off from the browser's clipboard.
   */
  readonly clipboard = { text: '' }
  dialog: PageDialog | null = null
  /** Either "agent", or the viewer who has taken control. */
  controller: 'agent' | symbol = 'agent'
  /** Increases whenever control passes between the agent and a viewer, or between viewers. */
  generation = 1
  private readonly tabs: BrowserTabState[] = []
  /**
   * Empty if no tab is open; `tabList` reports that as null.
   */
  private selectedTabId = ''
  /** Id of the tab that is loading a page; empty if there is none. */
  private loadingTabId = ''
  private cursor: Point = { x: 512, y: 300 }
  /**
   * Shared by tabs and dialogs, so a number is never used twice: after `tab-1`, a dialog becomes
   * `dialog-2` and the next tab `tab-3`.
   */
  private lastId = 0
  private readonly listeners = new Set<(event: AgentBrowserEvent) => void>()

  subscribe(listener: (event: AgentBrowserEvent) => void): () => void {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  // ---- Control

  transferControl(agentOrViewer: 'agent' | symbol): void {
    // Taking control twice must not raise `generation`, since nothing has passed to anybody else.
    if (this.controller === agentOrViewer) return
    this.controller = agentOrViewer
    this.generation++
    this.notify({ kind: 'control' })
  }

  // ---- Tabs and pages

  get tabList(): { tabs: BrowserTab[]; selectedTabId: string | null } {
    const tabs = this.tabs.map(({ id, pages, index }) => {
      const { title, url } = pages[index]!
      return { tabId: id, title, url, loading: id === this.loadingTabId }
    })
    return { tabs, selectedTabId: this.selectedTabId || null }
  }

  /**
   * Loads the page first, so that a blocked address leaves tabs and selection untouched.
   */
  openTab(url: string): void {
    const page = this.loadAllowedPage(url)
    if (!page) return
    this.tabs.push({ id: `tab-${++this.lastId}`, pages: [page], index: 0 })
    this.selectedTabId = `tab-${this.lastId}`
    this.notify({ kind: 'tabs' }, { kind: 'picture' })
  }

  /** Returns false if the tab doesn't exist. */
  selectTab(tabId: string): boolean {
    if (!this.tabs.some(({ id }) => id === tabId)) return false
    this.selectedTabId = tabId
    this.notify({ kind: 'tabs' }, { kind: 'picture' })
    return true
  }

  closeTab(tabId: string): boolean {
    const index = this.tabs.findIndex(({ id }) => id === tabId)
    if (index < 0) return false
    this.tabs.splice(index, 1)
    // The last tab in the list takes over, not the neighbour: if the first of three tabs is
    // selected and closed, the third is selected. Closing a tab in the background leaves the
    // selection alone.
    if (this.selectedTabId === tabId) this.selectedTabId = this.tabs.at(-1)?.id ?? ''
    // Without this, a dialog whose page is gone would go on blocking clicks and keys in the other
    // tabs.
    if (this.dialog?.tabId === tabId) {
      const { id } = this.dialog
      this.dialog = null
      this.notify({ kind: 'dialog closed', id })
    }
    this.notify({ kind: 'tabs' }, { kind: 'picture' })
    return true
  }

  /** Opens a URL in the selected tab, or in `tab`. */
  navigate(url: string, tab = this.selectedTab): void {
    // Also reached when a page navigates but is no longer in any tab's history: `undefined` then
    // selects the default for `tab`, and without a selected tab a new one opens.
    if (!tab) {
      this.openTab(url)
      return
    }
    const page = this.loadAllowedPage(url)
    if (!page) return
    // Drops the pages ahead, as browsers do. With the pages A, B, C and index 0, opening D makes
    // the index 1, removes B and C, and leaves A, D. The delete count may exceed what is left,
    // because `splice` stops at the end.
    tab.pages.splice(++tab.index, tab.pages.length, page)
    this.notifyNavigation(tab)
  }

  navigateHistory(delta: -1 | 1): void {
    const { selectedTab } = this
    // Before the first page and after the last, the lookup gives undefined, so going too far does
    // nothing.
    if (!selectedTab?.pages[selectedTab.index + delta]) return
    selectedTab.index += delta
    this.notifyNavigation(selectedTab)
  }

  /** Shows the tab as loading, and then its new page. Demo pages load immediately. */
  private notifyNavigation({ id }: BrowserTabState): void {
    // Listeners run synchronously, so one that reads `tabList` during the first event sees
    // `loading: true`. One that reads it later sees only the finished state.
    this.loadingTabId = id
    this.notify({ kind: 'tabs' })
    this.loadingTabId = ''
    this.notify({ kind: 'tabs' }, { kind: 'picture' })
  }

  reload(): void {
    const { selectedTab } = this
    // Goes through the host check again and replaces only the current entry, so the history in
    // both directions is kept.
    const page = selectedTab && this.loadAllowedPage(selectedTab.pages[selectedTab.index]!.url)
    if (page) selectedTab.pages[selectedTab.index] = page
    this.notify({ kind: 'tabs' }, { kind: 'picture' })
  }

  private get selectedTab(): BrowserTabState | undefined {
    return this.tabs.find(({ id }) => id === this.selectedTabId)
  }

  private findTabOfPage(page: DemoWebPage): BrowserTabState | undefined {
    // Compares page objects, not URLs, and searches the whole history. So a page that the user has
    // left can still be traced to its tab, but one that a reload has replaced can't.
    return this.tabs.find(({ pages }) => pages.includes(page))
  }

  private get selectedPagePanel(): ScrollableWidgetPanel | null {
    const { selectedTab } = this
    return selectedTab?.pages[selectedTab.index]?.panel ?? null
  }

  private loadAllowedPage(url: string): DemoWebPage | null {
    const address = URL.parse(url)
    if (address && BLOCKED_HOSTS.test(address.hostname)) {
      this.notify({ kind: 'blocked', host: address.hostname })
      return null
    }
    const page: DemoWebPage = loadDemoWebPage(url, {
      navigate: next => this.navigate(next, this.findTabOfPage(page)),
      openTab: next => this.openTab(next),
      showDialog: dialog => this.showDialog(page, dialog),
      copy: text => {
        this.clipboard.text = text
        this.notify({ kind: 'clipboard' })
      },
      clipboard: this.clipboard,
    })
    return page
  }

  // ---- Dialogs. While one is open, the page ignores clicks and keys.

  private showDialog(page: DemoWebPage, request: PageDialogRequest): void {
    const tabId = this.findTabOfPage(page)?.id ?? ''
    this.dialog = { id: `dialog-${++this.lastId}`, tabId, ...request }
    this.notify({ kind: 'dialog opened', dialog: this.dialog }, { kind: 'picture' })
  }

  /** Returns false if the dialog is no longer open. */
  answerDialog(id: string, accept: boolean, text: string): boolean {
    const { dialog } = this
    // An answer names its dialog, so a late one can't close a newer dialog by mistake.
    if (dialog?.id !== id) return false
    // Cleared before the callback, because the callback may open the next dialog, which clearing
    // afterwards would remove. In that case, `dialog opened` for the new one arrives before
    // `dialog closed` for the old one, so listeners should compare ids.
    this.dialog = null
    dialog.onAnswer(accept, text)
    this.notify({ kind: 'dialog closed', id }, { kind: 'picture' })
    return true
  }

  // ---- Mouse and keyboard

  mouseMove(at: Point): void {
    this.cursor = at
    this.selectedPagePanel?.mouseMove(at)
    this.notify({ kind: 'picture' })
  }

  mouseDown(at: Point): void {
    // The pointer moves even while a dialog keeps the click from the page, because screenshots
    // draw it at this position.
    this.cursor = at
    if (!this.dialog) this.selectedPagePanel?.mouseDown(at)
    this.notify({ kind: 'picture' })
  }

  mouseUp(at: Point, clicks: number): void {
    this.cursor = at
    if (!this.dialog) this.selectedPagePanel?.mouseUp(at, clicks)
    this.notify({ kind: 'picture' })
  }

  scroll(deltaY: number): void {
    this.selectedPagePanel?.scroll(deltaY, BROWSER_VIEWPORT_SIZE.height)
    this.notify({ kind: 'picture' })
  }

  typeText(text: string): void {
    if (!this.dialog) this.selectedPagePanel?.typeTextIfFocused(text)
    this.notify({ kind: 'picture' })
  }

  pressKey(key: string, modifiers: ModifierKeys): void {
    // Text fields write to the shared clipboard object without telling anybody, so a copy or cut
    // is noticed by comparing the text before and after the key. Copying the same text again sends
    // no event.
    const clipboardBefore = this.clipboard.text
    if (!this.dialog) this.selectedPagePanel?.pressKeyIfFocused(key, modifiers)
    this.notify({ kind: 'picture' })
    if (this.clipboard.text !== clipboardBefore) this.notify({ kind: 'clipboard' })
  }

  // ---- Screenshots

  screenshot({
    maxWidth,
    maxHeight,
    quality,
  }: {
    maxWidth: number
    maxHeight: number
    quality: number
  }): Buffer {
    const { width, height } = BROWSER_VIEWPORT_SIZE
    // The 1 prevents enlarging, and the smallest ratio keeps the proportions. Limits of 512 × 768
    // give a scale of 0.5 and a picture of 512 × 384.
    const scale = Math.min(1, maxWidth / width, maxHeight / height)
    const canvas = createCanvas(width * scale, height * scale)
    const pen = canvas.getContext('2d')
    // From here on, everything is drawn in viewport coordinates, the same as those of the mouse.
    pen.scale(scale, scale)
    fillRect(pen, { x: 0, y: 0, ...BROWSER_VIEWPORT_SIZE }, '#ffffff')
    this.selectedPagePanel?.draw(pen, { x: 0, y: 0, ...BROWSER_VIEWPORT_SIZE })
    if (this.dialog) {
      // Centered horizontally: 440 wide, from 292 to 732 in the 1024 wide viewport.
      const box: Rect = { x: width / 2 - 220, y: 90, width: 440, height: 110 }
      fillRect(pen, { x: 0, y: 0, ...BROWSER_VIEWPORT_SIZE }, 'rgba(0, 0, 0, 0.35)')
      fillRect(pen, box, '#ffffff', 12)
      strokeRect(pen, box, '#c9d2da', 12)
      drawText(pen, this.dialog.message, box.x + 24, box.y + 55)
    }
    // Drawn last, so that neither the page nor a dialog covers it. Its color tells viewers whether
    // the agent has control.
    drawMousePointer(pen, this.cursor, this.controller === 'agent' ? '#7b4fd0' : '#111111')
    return canvas.toBuffer('image/jpeg', quality)
  }

  private notify(...events: AgentBrowserEvent[]): void {
    // All listeners get one event before any gets the next. Copying the set lets a listener
    // unsubscribe or subscribe others while it is being called.
    for (const each of events) for (const listener of [...this.listeners]) listener(each)
  }
}
