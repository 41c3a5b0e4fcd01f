// The browser that an agent drives for one chat. Whoever is in control operates it, everybody else watches.
import type { BrowserTab } from '@tarn/shared/serverBrowser/serverMessages'
import { type Box, fill, newCanvas, outline, write } from './canvas.ts'
import { drawPointer } from './computerScreen.ts'
import { type Page, pageAt } from './pages.ts'
import type { Held, Panel, Spot } from './panel.ts'

export const VIEWPORT = { width: 1024, height: 768 }

export interface Dialog {
  id: string
  kind: 'alert' | 'confirm' | 'prompt'
  message: string
  defaultPrompt: string
  /** Where the page is that asks: another tab may be in front by now. */
  tabId: string
  answered(accept: boolean, text: string): void
}

export type PageQuestion = Omit<Dialog, 'id' | 'tabId'>

interface Tab {
  id: string
  /** Where it was, and where "back" and "forward" lead. */
  visited: Page[]
  at: number
}

export type BrowserNews =
  | { kind: 'picture' }
  | { kind: 'tabs' }
  | { kind: 'control' }
  | { kind: 'dialog opened'; dialog: Dialog }
  | { kind: 'dialog closed'; id: string }
  | { kind: 'clipboard' }
  | { kind: 'blocked'; host: string }

/** Hosts that the person at this computer doesn't let agents visit. */
const BLOCKED = /(?:^|\.)bank\.example$/

export class AgentBrowser {
  readonly clipboard = { text: '' }
  dialog: Dialog | null = null
  /** "agent", or the viewer who took over. */
  controller: 'agent' | symbol = 'agent'
  /** Rises with every change of control. */
  generation = 1
  private readonly tabs: Tab[] = []
  private selected = ''
  /** The tab in which another page comes just now. */
  private loading = ''
  private cursor: Spot = { x: 512, y: 300 }
  private lastId = 0
  private readonly listeners = new Set<(news: BrowserNews) => void>()

  onNews(listener: (news: BrowserNews) => void): () => void {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  // ---- Who operates it

  giveControl(to: 'agent' | symbol): void {
    if (this.controller === to) return
    this.controller = to
    this.generation++
    this.tell({ kind: 'control' })
  }

  // ---- Tabs and pages

  get tabList(): { tabs: BrowserTab[]; selectedTabId: string | null } {
    const tabs = this.tabs.map(({ id, visited, at }) => {
      const { title, url } = visited[at]!
      return { tabId: id, title, url, loading: id === this.loading }
    })
    return { tabs, selectedTabId: this.selected || null }
  }

  open(url: string): void {
    const page = this.load(url)
    if (!page) return
    this.tabs.push({ id: `tab-${++this.lastId}`, visited: [page], at: 0 })
    this.selected = `tab-${this.lastId}`
    this.tell({ kind: 'tabs' }, { kind: 'picture' })
  }

  /** False when there is no such tab. */
  select(tabId: string): boolean {
    if (!this.tabs.some(({ id }) => id === tabId)) return false
    this.selected = tabId
    this.tell({ kind: 'tabs' }, { kind: 'picture' })
    return true
  }

  closeTab(tabId: string): boolean {
    const place = this.tabs.findIndex(({ id }) => id === tabId)
    if (place < 0) return false
    this.tabs.splice(place, 1)
    if (this.selected === tabId) this.selected = this.tabs.at(-1)?.id ?? ''
    this.tell({ kind: 'tabs' }, { kind: 'picture' })
    return true
  }

  navigate(url: string): void {
    const { tab } = this
    if (!tab) {
      this.open(url)
      return
    }
    const page = this.load(url)
    if (!page) return
    tab.visited.splice(++tab.at, tab.visited.length, page)
    this.tellOfPage(tab)
  }

  history(delta: -1 | 1): void {
    const { tab } = this
    if (!tab?.visited[tab.at + delta]) return
    tab.at += delta
    this.tellOfPage(tab)
  }

  private tellOfPage({ id }: Tab): void {
    this.loading = id
    this.tell({ kind: 'tabs' })
    this.loading = ''
    this.tell({ kind: 'tabs' }, { kind: 'picture' })
  }

  reload(): void {
    const { tab } = this
    const page = tab && this.load(tab.visited[tab.at]!.url)
    if (page) tab.visited[tab.at] = page
    this.tell({ kind: 'tabs' }, { kind: 'picture' })
  }

  private get tab(): Tab | undefined {
    return this.tabs.find(({ id }) => id === this.selected)
  }

  private get panel(): Panel | null {
    const { tab } = this
    return tab?.visited[tab.at]?.panel ?? null
  }

  private load(url: string): Page | null {
    const address = URL.parse(url)
    if (address && BLOCKED.test(address.hostname)) {
      this.tell({ kind: 'blocked', host: address.hostname })
      return null
    }
    const page: Page = pageAt(url, {
      go: next => this.navigate(next),
      open: next => this.open(next),
      ask: dialog => this.ask(page, dialog),
      copy: text => {
        this.clipboard.text = text
        this.tell({ kind: 'clipboard' })
      },
      clipboard: this.clipboard,
    })
    return page
  }

  // ---- Dialogs: nothing else of the page reacts while one is open

  private ask(page: Page, question: PageQuestion): void {
    const tabId = this.tabs.find(({ visited }) => visited.includes(page))?.id ?? ''
    this.dialog = { id: `dialog-${++this.lastId}`, tabId, ...question }
    this.tell({ kind: 'dialog opened', dialog: this.dialog }, { kind: 'picture' })
  }

  /** False when no such dialog waits. */
  answer(id: string, accept: boolean, text: string): boolean {
    const { dialog } = this
    if (dialog?.id !== id) return false
    this.dialog = null
    dialog.answered(accept, text)
    this.tell({ kind: 'dialog closed', id }, { kind: 'picture' })
    return true
  }

  // ---- Mouse and keyboard

  move(at: Spot): void {
    this.cursor = at
    this.panel?.move(at)
    this.tell({ kind: 'picture' })
  }

  down(at: Spot): void {
    this.cursor = at
    if (!this.dialog) this.panel?.down(at)
    this.tell({ kind: 'picture' })
  }

  up(at: Spot, clicks: number): void {
    this.cursor = at
    if (!this.dialog) this.panel?.up(at, clicks)
    this.tell({ kind: 'picture' })
  }

  scroll(by: number): void {
    this.panel?.scroll(by, VIEWPORT.height)
    this.tell({ kind: 'picture' })
  }

  type(text: string): void {
    if (!this.dialog) this.panel?.type(text)
    this.tell({ kind: 'picture' })
  }

  press(key: string, held: Held): void {
    const copied = this.clipboard.text
    if (!this.dialog) this.panel?.press(key, held)
    this.tell({ kind: 'picture' })
    if (this.clipboard.text !== copied) this.tell({ kind: 'clipboard' })
  }

  // ---- Its picture

  picture({
    maxWidth,
    maxHeight,
    quality,
  }: {
    maxWidth: number
    maxHeight: number
    quality: number
  }): Buffer {
    const { width, height } = VIEWPORT
    const scale = Math.min(1, maxWidth / width, maxHeight / height)
    const canvas = newCanvas(width * scale, height * scale)
    const pen = canvas.getContext('2d')
    pen.scale(scale, scale)
    fill(pen, { x: 0, y: 0, ...VIEWPORT }, '#ffffff')
    this.panel?.draw(pen, { x: 0, y: 0, ...VIEWPORT })
    if (this.dialog) {
      const box: Box = { x: width / 2 - 220, y: 90, width: 440, height: 110 }
      fill(pen, { x: 0, y: 0, ...VIEWPORT }, 'rgba(0, 0, 0, 0.35)')
      fill(pen, box, '#ffffff', 12)
      outline(pen, box, '#c9d2da', 12)
      write(pen, this.dialog.message, box.x + 24, box.y + 55)
    }
    drawPointer(pen, this.cursor, this.controller === 'agent' ? '#7b4fd0' : '#111111')
    return canvas.toBuffer('image/jpeg', quality)
  }

  private tell(...news: BrowserNews[]): void {
    for (const each of news) for (const listener of [...this.listeners]) listener(each)
  }
}
