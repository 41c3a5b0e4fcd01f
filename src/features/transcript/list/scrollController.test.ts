import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isOnComputer } from '../menus/messageRules'
import type { TranscriptScrollTarget } from './initialScroll'
import { type RenderedTurnList, TranscriptScrollController } from './scrollController'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const SCREEN = 800
const TOP = 100
const BOTTOM = 100

/** A list on a screen: it carries out what its placement decides, and tells it what comes of that. */
class FakeList {
  y = 0
  isRevealed = false
  requests: string[] = []
  /** How long the rows that were asked for last are left for later. */
  delay = 0
  /** All that is said on this phone waits before it leaves. */
  sendsQueuedMessages = false
  isJumpButtonVisible = false
  /** Where it glides to: it is there after `finishAnimation`, as on a display, unless `skipsAnimations`. */
  animationTarget: number | null = null
  skipsAnimations = true
  /** A phone shows what was measured a frame or two later, and calls then. */
  isLaidOutInstantly: boolean
  finishLayout = () => {}
  private bottomInset = 0
  private viewportHeight = SCREEN
  private readonly heights: Map<string, number>
  private list: RenderedTurnList
  readonly scrollController: TranscriptScrollController

  constructor(
    heights: Record<string, number>,
    to: TranscriptScrollTarget = 'end',
    list: Partial<RenderedTurnList> = {},
    isLaidOutInstantly = true,
  ) {
    this.isLaidOutInstantly = isLaidOutInstantly
    this.heights = new Map(Object.entries(heights))
    this.list = {
      turnIds: Object.keys(heights),
      reachesStart: true,
      reachesEnd: true,
      anchor: { id: 'm1', turnId: Object.keys(heights)[0]!, text: 'Hi' },
      paddingTop: TOP,
      paddingBottom: BOTTOM,
      standsAtBottom: false,
      frameSize: '',
      busy: false,
      agent: false,
      ...list,
    }
    this.scrollController = new TranscriptScrollController(
      {
        scrollTo: (y, animated) => {
          this.animationTarget = animated && !this.skipsAnimations ? y : null
          if (this.animationTarget === null) this.scroll(Math.min(y, this.endOffset))
        },
        setSlack: points => {
          this.bottomInset = Math.max(0, points)
          queueMicrotask(() => this.scrollController.setMeasures({ inset: this.bottomInset }))
        },
        whenLaidOut: run => {
          if (this.isLaidOutInstantly) run()
          else this.finishLayout = run
          return () => {
            this.finishLayout = () => {}
          }
        },
        isJustWritten: id => !isOnComputer(id) && !this.sendsQueuedMessages,
        reveal: () => {
          this.isRevealed = true
        },
        renderMore: side => this.requests.push(side),
        shiftRange: (side, _near, _count, delay) => {
          this.requests.push(side ?? 'fewer')
          this.delay = delay
        },
        renderAround: to => {
          this.isRevealed = false
          this.requests.push(JSON.stringify(to))
        },
        onNearStart: () => this.requests.push('page'),
        onFollowChange: ({ following }) => {
          this.isJumpButtonVisible = !following
        },
      },
      to,
    )
    this.scrollController.setMeasures({ viewport: SCREEN })
    this.renderAndMeasure({})
  }

  get endOffset(): number {
    const rows = this.list.turnIds.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0)
    return Math.max(0, TOP + rows + this.list.paddingBottom + this.bottomInset - this.viewportHeight)
  }

  resizeViewport(viewport: number): void {
    this.viewportHeight = viewport
    this.scrollController.setMeasures({ viewport })
    this.scroll(Math.min(this.y, this.endOffset))
  }

  finishAnimation(): void {
    if (this.animationTarget !== null) this.scroll(Math.min(this.animationTarget, this.endOffset))
    this.animationTarget = null
  }

  /** Something stands over its end, as a taller composer. */
  coverEnd(points: number): void {
    this.bottomInset = points
    this.scrollController.setMeasures({ inset: points })
  }

  scroll(y: number): void {
    this.y = y
    this.scrollController.onScroll(y)
  }

  /** Where a turn stands on the screen. */
  topOf(turnId: string): number {
    const before = this.list.turnIds.slice(0, this.list.turnIds.indexOf(turnId))
    return TOP + before.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0) - this.y
  }

  render(next: Partial<RenderedTurnList>): void {
    this.list = { ...this.list, ...next }
    this.scrollController.setRenderedList(this.list)
  }

  renderAndMeasure(next: Partial<RenderedTurnList>, heights: Record<string, number> = {}): void {
    this.render(next)
    for (const [id, height] of Object.entries(heights)) this.heights.set(id, height)
    for (const id of this.list.turnIds) this.scrollController.setRowHeight(id, this.heights.get(id) ?? 0)
  }

  async addMessage(id: string, text = 'And then?'): Promise<void> {
    this.renderAndMeasure(
      { turnIds: [...this.list.turnIds, id], anchor: { id, turnId: id, text }, busy: true },
      { [id]: 60 },
    )
    await Promise.resolve()
  }

  dragTo(y: number): void {
    this.scrollController.onDragStart()
    this.scroll(y)
    this.scrollController.onScrollEnd()
  }
}

test('a chat shows itself at its end, once every row of the first screen is measured', () => {
  const list = new FakeList({ a: 600, b: 700 })
  expect(list.isRevealed).toBe(true)
  expect(list.y).toBe(TOP + 1300 + BOTTOM - SCREEN)
})

test('rows are drawn until they fill the screen, before it shows', () => {
  const list = new FakeList({ b: 300 }, 'end', { reachesStart: false })
  expect(list.isRevealed).toBe(false)
  expect(list.requests).toEqual(['older'])
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 500 })
  expect(list.isRevealed).toBe(true)
})

test('a sent message goes under the header, and the list follows its answer only when that fills the screen', async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  const under = TOP - 36
  expect(list.topOf('pending:1')).toBe(under)
  for (const height of [200, 400, 600]) {
    list.renderAndMeasure({}, { 'pending:1': height })
    await Promise.resolve()
    expect(list.topOf('pending:1')).toBe(under)
  }
  list.renderAndMeasure({}, { 'pending:1': 1000 })
  expect(list.y).toBe(list.endOffset)
  expect(list.topOf('pending:1')).toBeLessThan(0)
})

test('a message stays under the header when its answer grows shorter, also where that scrolls the list first', async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  const under = list.topOf('pending:1')
  list.renderAndMeasure({}, { 'pending:1': 200 })
  await Promise.resolve()
  list.renderAndMeasure({}, { 'pending:1': 150 })
  list.scroll(list.y - 50)
  await Promise.resolve()
  expect(list.topOf('pending:1')).toBe(under)
})

test('older rows that come while a message is on its way don’t stop it short of its place', async () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false })
  await list.addMessage('c')
  const place = list.topOf('c')
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c'] }, { a: 400 })
  expect(list.topOf('c')).toBe(place)
})

test("the computer's copy of a message moves nothing, and neither does a deleted one", async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  list.dragTo(300)
  list.renderAndMeasure(
    { turnIds: ['a', 'b', 'c'], anchor: { id: 'm3', turnId: 'c', text: 'And then?' } },
    { c: 60 },
  )
  expect(list.y).toBe(300)
  list.renderAndMeasure({ turnIds: ['a', 'b'], anchor: { id: 'm2', turnId: 'b', text: 'Hi' } })
  expect(list.y).toBe(300)
})

test('who scrolls away is left alone while the agent writes, and is offered the way back', () => {
  const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
  list.dragTo(list.endOffset - 139)
  list.renderAndMeasure({}, { b: 1720 })
  expect(list.y).toBe(list.endOffset)
  list.dragTo(list.endOffset - 140)
  expect(list.isJumpButtonVisible).toBe(true)
  const { y } = list
  list.renderAndMeasure({}, { b: 2000 })
  expect(list.y).toBe(y)
  list.scrollController.jumpToEnd()
  expect(list.y).toBe(list.endOffset)
  expect(list.isJumpButtonVisible).toBe(false)
})

test.each(['from-the-desktop', 'pending:1'])(
  'a message of somebody else, or one that waited (%s), pulls only those along who are at the end',
  async message => {
    const list = new FakeList({ a: 600, b: 700 })
    list.sendsQueuedMessages = true
    list.dragTo(200)
    await list.addMessage(message)
    expect(list.y).toBe(200)
    list.dragTo(list.endOffset)
    await list.addMessage(`${message}2`)
    expect(list.topOf(`${message}2`)).toBe(TOP - 36)
  },
)

test('nothing moves the list while a hand is on it, and what came meanwhile is followed then', async () => {
  const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
  list.scrollController.onDragStart()
  list.scroll(list.endOffset - 20)
  const { y } = list
  list.renderAndMeasure({}, { b: 1900 })
  list.scrollController.onScrollEnd()
  expect(list.y).toBe(list.endOffset)
  list.scrollController.onDragStart()
  await list.addMessage('c')
  expect(list.y).toBe(y + 220)
  list.scrollController.onScrollEnd()
  expect(list.topOf('c')).toBe(TOP - 36)
})

test('a place is found again among other turns, and is kept while the app is away', () => {
  const left = new FakeList({ a: 600, b: 700, c: 900 })
  left.dragTo(750)
  const place = left.scrollController.getScrollPositionToRemember()?.place
  expect(place).toEqual({ turnId: 'b', offset: 50 })
  if (!place) return
  const again = new FakeList({ z: 400, a: 600, b: 700, c: 900 }, place)
  expect(again.topOf('b')).toBe(-50)
  again.scrollController.holdPlaceUntilReleased()
  again.scroll(0)
  again.scrollController.holdPlace()
  vi.advanceTimersByTime(400)
  expect(again.topOf('b')).toBe(-50)
})

test('a list that follows its end returns there when the frame around it changes', () => {
  const list = new FakeList({ a: 600, b: 700 })
  list.resizeViewport(SCREEN - 300)
  expect(list.y).toBe(list.endOffset)
  list.resizeViewport(SCREEN)
  list.renderAndMeasure({ paddingBottom: BOTTOM, frameSize: 'another' })
  expect(list.y).toBe(list.endOffset)
  list.dragTo(100)
  list.renderAndMeasure({ frameSize: 'a third' })
  expect(list.y).toBe(100)
})

test('rows that are drawn above while a finger pulls don’t throw it back to the end', () => {
  const list = new FakeList({ y: 600, z: 700 }, 'end', { reachesStart: false })
  list.scrollController.onDragStart()
  list.renderAndMeasure({ turnIds: ['w', 'x', 'y', 'z'] }, { w: 900, x: 900 })
  const y = list.endOffset - 1200
  list.scroll(y)
  list.scrollController.onScrollEnd()
  expect(list.y).toBe(y)
  expect(list.isJumpButtonVisible).toBe(true)
})

test('who pulled a busy chat up a little goes on with new words, not with rows that are drawn above', () => {
  const list = new FakeList({ b: 600, c: 700 }, 'end', { reachesStart: false, busy: true })
  list.dragTo(list.endOffset - 100)
  const { y } = list
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c'] }, { a: 900 })
  expect(list.y).toBe(y)
  // The scroll view holds the rows in sight.
  list.scroll(y + 900)
  list.renderAndMeasure({}, { c: 720 })
  expect(list.y).toBe(list.endOffset)
})

test('a question that covers the end of a busy chat brings it up, also while the list still glides', () => {
  const list = new FakeList({ a: 600, b: 700 }, 'end', { busy: true, agent: true })
  list.skipsAnimations = false
  list.renderAndMeasure({}, { b: 760 })
  list.scrollController.holdPlace()
  list.coverEnd(400)
  list.finishAnimation()
  vi.advanceTimersByTime(400)
  list.finishAnimation()
  expect(list.y).toBe(list.endOffset)
})

test('a phone that is turned leaves its reader where he reads', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.dragTo(500)
  // The rows have grown in the narrower window, and are not measured yet.
  list.scroll(3000)
  list.renderAndMeasure({}, { a: 1800, b: 1800, c: 1800 })
  list.scroll(1000)
  list.renderAndMeasure({}, { c: 1900 })
  expect(list.y).toBe(1000)
  expect(list.isJumpButtonVisible).toBe(true)
})

test('what its reader unfolds at the end stays in view, and the way down is offered until it is folded', () => {
  const list = new FakeList({ a: 600, b: 700 })
  vi.advanceTimersByTime(5000)
  const { y } = list
  list.scrollController.onPress()
  list.renderAndMeasure({}, { b: 1500 })
  vi.advanceTimersByTime(5000)
  // A picture in it has come.
  list.renderAndMeasure({}, { b: 1600 })
  expect(list.y).toBe(y)
  expect(list.isJumpButtonVisible).toBe(true)
  list.scrollController.onPress()
  list.renderAndMeasure({}, { b: 700 })
  expect(list.isJumpButtonVisible).toBe(false)
})

test('who is led to a line stays there while an agent writes', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.skipsAnimations = false
  list.scrollController.jumpToTurnLine('a', () => 500)
  // On its way it still passes the end.
  list.scroll(list.endOffset)
  list.scroll(list.endOffset - 20)
  list.finishAnimation()
  const { y } = list
  expect(y).toBe(TOP + 500 - 0.35 * SCREEN)
  list.renderAndMeasure({}, { c: 1000 })
  list.finishAnimation()
  expect(list.y).toBe(y)
})

test('a finger stops a list on its way, and a line of a short chat needs no way down', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 })
  list.dragTo(100)
  list.skipsAnimations = false
  list.scrollController.jumpToEnd()
  list.scroll(400)
  list.scrollController.onDragStart()
  list.scrollController.onScrollEnd()
  vi.advanceTimersByTime(1000)
  expect(list.y).toBe(400)
  expect(list.isJumpButtonVisible).toBe(true)

  const short = new FakeList({ a: 300 })
  short.scrollController.jumpToTurnLine('a', () => 20)
  expect(short.isJumpButtonVisible).toBe(false)
})

test('who asks for another line before the first one is measured sees the other', () => {
  const list = new FakeList({ c: 900, d: 900 }, 'end', { reachesStart: false })
  list.scrollController.jumpToTurnLine('a', () => 0)
  expect(list.isRevealed).toBe(false)
  list.render({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true })
  list.scrollController.jumpToTurnLine('b', () => 0)
  list.renderAndMeasure({}, { a: 900, b: 900 })
  expect(list.topOf('b')).toBe(0.35 * SCREEN)
  expect(list.isRevealed).toBe(true)
})

test('who asks for a line while the list is on its way to new words is led there', () => {
  const list = new FakeList({ c: 900, d: 900 }, 'end', { reachesStart: false, busy: true })
  list.isLaidOutInstantly = false
  list.renderAndMeasure({}, { d: 1000 })
  list.scrollController.jumpToTurnLine('a', () => 0)
  list.finishLayout()
  expect(list.isRevealed).toBe(false)
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true }, { a: 900, b: 900 })
  list.finishLayout()
  expect(list.topOf('a')).toBe(TOP)
  expect(list.isRevealed).toBe(true)
})

test.each([100, 300])('who pulls a keyboard away (%s) while an agent writes is at the end', pulled => {
  const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
  list.coverEnd(300)
  list.scrollController.onDragStart()
  list.scroll(list.endOffset - pulled)
  list.coverEnd(0)
  // A list that needn't move for that tells nothing.
  if (list.y > list.endOffset) list.scroll(list.endOffset)
  list.scrollController.onScrollEnd()
  expect(list.isJumpButtonVisible).toBe(false)
  list.renderAndMeasure({}, { b: 1800 })
  expect(list.y).toBe(list.endOffset)
})

test('a pull that ends while rows are drawn above is no stay at the end', () => {
  const list = new FakeList({ y: 600, z: 900 }, 'end', { reachesStart: false, busy: true })
  list.scrollController.onDragStart()
  list.scroll(list.endOffset - 60)
  list.render({ turnIds: ['x', 'y', 'z'] })
  list.scroll(list.endOffset - 400)
  list.renderAndMeasure({}, { x: 900 })
  list.scrollController.onScrollEnd()
  expect(list.isJumpButtonVisible).toBe(true)
})

test('on a phone, rows that come above a line lead nobody past it', () => {
  const list = new FakeList({ b: 900, c: 900, d: 900 }, 'end', { reachesStart: false })
  list.skipsAnimations = false
  list.requests = []
  list.scrollController.jumpToTurnLine('b', () => 500)
  list.scroll(list.endOffset - 300)
  expect(list.requests).toEqual([])
  // These were on their way already.
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c', 'd'] }, { a: 400 })
  list.finishAnimation()
  vi.advanceTimersByTime(600)
  expect(list.topOf('b')).toBe(0.35 * SCREEN - 500)
  expect(list.requests).toContain('older')
})

test('on a phone, a keyboard that rises while rows come above leads nobody away from the newest words', () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false })
  const before = list.endOffset
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 400 })
  list.scroll(before)
  list.scrollController.onKeyboardSettled()
  expect(list.y).toBe(list.endOffset)
})

test('on a phone, a chat whose first rows leave room on the screen asks for more', () => {
  const list = new FakeList({ b: 300 }, 'end', { reachesStart: false, standsAtBottom: true }, false)
  list.requests = []
  list.finishLayout()
  expect(list.isRevealed).toBe(true)
  expect(list.requests).toEqual(['older'])
  // They come above, and the list goes on to stand at its end.
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 500 })
  list.requests = []
  list.finishLayout()
  expect(list.requests).toEqual(['older'])
})

test('on a phone that tells places a little rounded, a chat whose agent works in silence asks for more, too', () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false, busy: true }, false)
  list.skipsAnimations = false
  list.finishLayout()
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 300 })
  list.scroll(list.endOffset + 0.0001)
  list.renderAndMeasure({ turnIds: ['z', 'a', 'b'] }, { z: 300 })
  list.requests = []
  list.finishLayout()
  expect(list.requests).toEqual(['older'])
})

test('on a phone, a chat that fits on the screen asks for the page before it as soon as there is one', () => {
  const list = new FakeList({ a: 300 }, 'end', {}, false)
  list.skipsAnimations = false
  list.finishLayout()
  vi.advanceTimersByTime(2000)
  list.requests = []
  list.renderAndMeasure({ standsAtBottom: true })
  list.finishLayout()
  expect(list.requests).toEqual(['page'])
})

test('only rows out of sight wait until the list has appeared: bare room above the first ones is filled at once', () => {
  const more = { reachesStart: false, standsAtBottom: true }
  expect(new FakeList({ a: 500, b: 300 }, 'end', more).delay).toBe(320)
  expect(new FakeList({ a: 100, b: 100 }, 'end', more).delay).toBe(0)
})

test('rows far from the reader go, and a tall reply that reaches there stays without being asked to go', () => {
  expect(new FakeList({ a: 500, b: 9000, c: 300 }).requests).toContain('fewer')
  expect(new FakeList({ b: 9000, c: 300 }, 'end', { reachesStart: false }).requests).toEqual([])
})
