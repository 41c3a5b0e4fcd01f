/*
 * Plays a scroll view against `Placement` in plain numbers, with no renderer. `ListOnScreen` is
 * both sides of the talk: it carries out the scrolls and the free room that the placement decides
 * on, and reports rows, measures and movements back to it. The tests change rows or heights, move
 * the list as a hand or the platform would, and read where it stands and what it asked for. The
 * free room is reported in a microtask, so tests that depend on it await one. Time moves only
 * where a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isOnComputer } from '../menus/messageRules'
import type { Destination } from './openWindow'
import { type DrawnList, Placement } from './placement'

// The placement reads `Date.now()` for its delays and for what it glides to, so the clock has to
// stand still as well as the timers.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * With these three, a list's end is its rows + 200 − 800: rows of 600 and 700 give 700.
 */
const SCREEN = 800
const TOP = 100
const BOTTOM = 100

/** A list on a screen: it carries out what its placement decides, and tells it what comes of that. */
class ListOnScreen {
  y = 0
  shown = false
  /**
   * Every request in order: a side for more rows, `fewer` for a slide that names no side, `page`
   * for `nearStart`, and a destination as JSON for `drawAround`.
   */
  asked: string[] = []
  /** How long the rows that were asked for last are left for later. */
  delay = 0
  /** All that is said on this phone waits before it leaves. */
  waits = false
  /**
   * Changes only when `followChanged` is called, so a placement that never calls it counts as
   * following.
   */
  jumpOffered = false
  /** Where it glides to: it is there after `land`, as on a display, unless `glidesAtOnce`. */
  way: number | null = null
  glidesAtOnce = true
  /** A phone shows what was measured a frame or two later, and calls then. */
  displaysAtOnce: boolean
  displayed = () => {}
  /**
   * Free room under the content. `end` counts it at once, while the placement hears of it later.
   */
  private room = 0
  private screen = SCREEN
  private readonly heights: Map<string, number>
  private list: DrawnList
  readonly placement: Placement

  constructor(
    heights: Record<string, number>,
    to: Destination = 'end',
    list: Partial<DrawnList> = {},
    displaysAtOnce = true,
  ) {
    this.displaysAtOnce = displaysAtOnce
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
    this.placement = new Placement(
      {
        scrollTo: (y, animated) => {
          // A glide only notes its goal. Until `land`, the placement gets no scroll from it and
          // `y` stays where it was.
          this.way = animated && !this.glidesAtOnce ? y : null
          // No scroll view goes past its end, even if the placement still reckons with room that
          // has just been taken away.
          if (this.way === null) this.scroll(Math.min(y, this.end))
        },
        setSlack: points => {
          this.room = Math.max(0, points)
          // Told after the current update has returned, as a real view would. Until then the
          // placement knows that the room is too small and waits to travel.
          queueMicrotask(() => this.placement.measured({ inset: this.room }))
        },
        whenLaidOut: run => {
          if (this.displaysAtOnce) run()
          else this.displayed = run
          // Cancelling drops the callback, so a later `displayed()` does nothing.
          return () => {
            this.displayed = () => {}
          }
        },
        // Stands for a message written here just now: its id is not one of the computer's, and
        // nothing holds it back.
        hasJustWritten: id => !isOnComputer(id) && !this.waits,
        reveal: () => {
          this.shown = true
        },
        drawMore: side => this.asked.push(side),
        slide: (side, _near, _count, delay) => {
          this.asked.push(side ?? 'fewer')
          this.delay = delay
        },
        drawAround: to => {
          this.shown = false
          this.asked.push(JSON.stringify(to))
        },
        nearStart: () => this.asked.push('page'),
        followChanged: ({ following }) => {
          this.jumpOffered = !following
        },
      },
      to,
    )
    // Only now, with `placement` assigned, may measures be told: the callbacks above answer by
    // calling into it.
    this.placement.measured({ viewport: SCREEN })
    this.draw({})
  }

  /**
   * Rows without a height count as 0 here, whereas the placement makes no layout until each has
   * one.
   */
  get end(): number {
    const rows = this.list.turnIds.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0)
    return Math.max(0, TOP + rows + this.list.paddingBottom + this.room - this.screen)
  }

  hasRoomFor(viewport: number): void {
    this.screen = viewport
    this.placement.measured({ viewport })
    // A taller window leaves less to scroll, so a position past the new end is pulled back and
    // reported.
    this.scroll(Math.min(this.y, this.end))
  }

  land(): void {
    if (this.way !== null) this.scroll(Math.min(this.way, this.end))
    this.way = null
  }

  /** Something stands over its end, as a taller composer. */
  cover(points: number): void {
    this.room = points
    this.placement.measured({ inset: points })
  }

  scroll(y: number): void {
    this.y = y
    this.placement.scrolled(y)
  }

  /** Where a turn stands on the screen. */
  topOf(turnId: string): number {
    const before = this.list.turnIds.slice(0, this.list.turnIds.indexOf(turnId))
    return TOP + before.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0) - this.y
  }

  render(next: Partial<DrawnList>): void {
    this.list = { ...this.list, ...next }
    this.placement.drawn(this.list)
  }

  /**
   * Drawn first and measured after, as on a screen. Each row is told again, because the placement
   * forgets the heights of rows that have gone.
   */
  draw(next: Partial<DrawnList>, heights: Record<string, number> = {}): void {
    this.render(next)
    for (const [id, height] of Object.entries(heights)) this.heights.set(id, height)
    for (const id of this.list.turnIds) this.placement.rowMeasured(id, this.heights.get(id) ?? 0)
  }

  /**
   * The message is a turn of its own with the same id, 60 high, and the agent starts to work.
   * Waiting one microtask lets the room under it be reported.
   */
  async say(id: string, text = 'And then?'): Promise<void> {
    this.draw(
      { turnIds: [...this.list.turnIds, id], anchor: { id, turnId: id, text }, busy: true },
      { [id]: 60 },
    )
    await Promise.resolve()
  }

  /**
   * The order of a real pull: the hand takes hold, the list moves, then it comes to rest and the
   * placement decides whether it still follows.
   */
  pull(y: number): void {
    this.placement.taken()
    this.scroll(y)
    this.placement.rested()
  }
}

test('a chat shows itself at its end, once every row of the first screen is measured', () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  expect(list.shown).toBe(true)
  expect(list.y).toBe(TOP + 1300 + BOTTOM - SCREEN)
})

test('rows are drawn until they fill the screen, before it shows', () => {
  const list = new ListOnScreen({ b: 300 }, 'end', { reachesStart: false })
  expect(list.shown).toBe(false)
  // 100 + 300 + 100 is 300 short of the screen, so the end lies above the start and older rows are
  // needed first. With `a` the content is 1000.
  expect(list.asked).toEqual(['older'])
  list.draw({ turnIds: ['a', 'b'] }, { a: 500 })
  expect(list.shown).toBe(true)
})

test('a sent message goes under the header, and the list follows its answer only when that fills the screen', async () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  await list.say('pending:1')
  // The free room is 800 − 64 − 60 − 100 = 576 at first and shrinks as the answer grows. It is
  // used up once the turn is 636 high, so 600 still leaves it in place and 1000 doesn't.
  const under = TOP - 36
  expect(list.topOf('pending:1')).toBe(under)
  for (const height of [200, 400, 600]) {
    list.draw({}, { 'pending:1': height })
    await Promise.resolve()
    expect(list.topOf('pending:1')).toBe(under)
  }
  list.draw({}, { 'pending:1': 1000 })
  expect(list.y).toBe(list.end)
  expect(list.topOf('pending:1')).toBeLessThan(0)
})

test('a message stays under the header when its answer grows shorter, also where that scrolls the list first', async () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  await list.say('pending:1')
  const under = list.topOf('pending:1')
  list.draw({}, { 'pending:1': 200 })
  await Promise.resolve()
  list.draw({}, { 'pending:1': 150 })
  // The row lost 50 points while the room is still 436 of the 486 now needed, so the scroll view
  // slips back. The placement ignores that and returns when the room is there.
  list.scroll(list.y - 50)
  await Promise.resolve()
  expect(list.topOf('pending:1')).toBe(under)
})

test('older rows that come while a message is on its way don’t stop it short of its place', async () => {
  const list = new ListOnScreen({ b: 900 }, 'end', { reachesStart: false })
  await list.say('c')
  const place = list.topOf('c')
  list.draw({ turnIds: ['a', 'b', 'c'] }, { a: 400 })
  // `a` pushes `c` down by 400, so it keeps its place only if the list scrolls 400 further, from
  // 936 to 1336.
  expect(list.topOf('c')).toBe(place)
})

test("the computer's copy of a message moves nothing, and neither does a deleted one", async () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  await list.say('pending:1')
  list.pull(300)
  // The text equals that of the pending message, which marks `m3` as its copy and not as a new
  // one.
  list.draw({ turnIds: ['a', 'b', 'c'], anchor: { id: 'm3', turnId: 'c', text: 'And then?' } }, { c: 60 })
  expect(list.y).toBe(300)
  // The anchor falls back to a turn that was drawn before, which is no new message either.
  list.draw({ turnIds: ['a', 'b'], anchor: { id: 'm2', turnId: 'b', text: 'Hi' } })
  expect(list.y).toBe(300)
})

test('who scrolls away is left alone while the agent writes, and is offered the way back', () => {
  const list = new ListOnScreen({ a: 600, b: 1700 }, 'end', { busy: true })
  // The border of being at the end: 139 points away still follows, 140 no longer does.
  list.pull(list.end - 139)
  list.draw({}, { b: 1720 })
  expect(list.y).toBe(list.end)
  list.pull(list.end - 140)
  expect(list.jumpOffered).toBe(true)
  const { y } = list
  list.draw({}, { b: 2000 })
  expect(list.y).toBe(y)
  list.placement.jumpToEnd()
  expect(list.y).toBe(list.end)
  expect(list.jumpOffered).toBe(false)
})

test.each(['from-the-desktop', 'pending:1'])(
  'a message of somebody else, or one that waited (%s), pulls only those along who are at the end',
  async message => {
    const list = new ListOnScreen({ a: 600, b: 700 })
    // Makes `hasJustWritten` false for both ids, so only following can pull the reader along.
    list.waits = true
    list.pull(200)
    await list.say(message)
    expect(list.y).toBe(200)
    list.pull(list.end)
    await list.say(`${message}2`)
    expect(list.topOf(`${message}2`)).toBe(TOP - 36)
  },
)

test('nothing moves the list while a hand is on it, and what came meanwhile is followed then', async () => {
  const list = new ListOnScreen({ a: 600, b: 1700 }, 'end', { busy: true })
  list.placement.taken()
  list.scroll(list.end - 20)
  const { y } = list
  list.draw({}, { b: 1900 })
  list.placement.rested()
  expect(list.y).toBe(list.end)
  list.placement.taken()
  await list.say('c')
  // `y` was 1680, so this is 1900: the end before `c` came, where the list was when the hand took
  // it.
  expect(list.y).toBe(y + 220)
  list.placement.rested()
  expect(list.topOf('c')).toBe(TOP - 36)
})

test('a place is found again among other turns, and is kept while the app is away', () => {
  const left = new ListOnScreen({ a: 600, b: 700, c: 900 })
  left.pull(750)
  const place = left.placement.leave()?.place
  // `b` begins at 100 + 600 = 700, and the list stands at 750. With `z` above, the same place is
  // at 1150.
  expect(place).toEqual({ turnId: 'b', into: 50 })
  if (!place) return
  const again = new ListOnScreen({ z: 400, a: 600, b: 700, c: 900 }, place)
  expect(again.topOf('b')).toBe(-50)
  again.placement.holdOpen()
  // While the place is held, a scroll from elsewhere isn't taken for the reader's. When the hold
  // ends after 400 ms, the list is sent back to the offset it had.
  again.scroll(0)
  again.placement.holdPlace()
  vi.advanceTimersByTime(400)
  expect(again.topOf('b')).toBe(-50)
})

test('a list that follows its end returns there when the frame around it changes', () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  list.hasRoomFor(SCREEN - 300)
  // The content is 1500 high, so the end moves from 700 to 1000 as the window loses 300.
  expect(list.y).toBe(list.end)
  list.hasRoomFor(SCREEN)
  list.draw({ paddingBottom: BOTTOM, frameSize: 'another' })
  expect(list.y).toBe(list.end)
  list.pull(100)
  list.draw({ frameSize: 'a third' })
  expect(list.y).toBe(100)
})

test('rows that are drawn above while a finger pulls don’t throw it back to the end', () => {
  const list = new ListOnScreen({ y: 600, z: 700 }, 'end', { reachesStart: false })
  list.placement.taken()
  list.draw({ turnIds: ['w', 'x', 'y', 'z'] }, { w: 900, x: 900 })
  // The rows above moved the end from 700 to 2500. Measured against the old end, 1300 would seem
  // to lie beyond it.
  const y = list.end - 1200
  list.scroll(y)
  list.placement.rested()
  expect(list.y).toBe(y)
  expect(list.jumpOffered).toBe(true)
})

test('who pulled a busy chat up a little goes on with new words, not with rows that are drawn above', () => {
  const list = new ListOnScreen({ b: 600, c: 700 }, 'end', { reachesStart: false, busy: true })
  list.pull(list.end - 100)
  const { y } = list
  list.draw({ turnIds: ['a', 'b', 'c'] }, { a: 900 })
  // Both the end and the reader's place move by 900, from 600 to 1500 for the latter. The distance
  // stays 100, so nothing has grown below him.
  expect(list.y).toBe(y)
  // The scroll view holds the rows in sight.
  list.scroll(y + 900)
  list.draw({}, { c: 720 })
  expect(list.y).toBe(list.end)
})

test('a question that covers the end of a busy chat brings it up, also while the list still glides', () => {
  const list = new ListOnScreen({ a: 600, b: 700 }, 'end', { busy: true, agent: true })
  list.glidesAtOnce = false
  list.draw({}, { b: 760 })
  list.placement.holdPlace()
  list.cover(400)
  list.land()
  // When the hold ends, a list that follows is led to its end. It glides there because the chat is
  // busy, hence the second landing.
  vi.advanceTimersByTime(400)
  list.land()
  expect(list.y).toBe(list.end)
})

test('a phone that is turned leaves its reader where he reads', () => {
  const list = new ListOnScreen({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.pull(500)
  // The rows have grown in the narrower window, and are not measured yet.
  list.scroll(3000)
  list.draw({}, { a: 1800, b: 1800, c: 1800 })
  list.scroll(1000)
  list.draw({}, { c: 1900 })
  expect(list.y).toBe(1000)
  expect(list.jumpOffered).toBe(true)
})

test('what its reader unfolds at the end stays in view, and the way down is offered until it is folded', () => {
  const list = new ListOnScreen({ a: 600, b: 700 })
  vi.advanceTimersByTime(5000)
  const { y } = list
  list.placement.pressed()
  list.draw({}, { b: 1500 })
  // Long past the 600 ms in which growth counts as unfolded by the press: the list has to remember
  // that it stays.
  vi.advanceTimersByTime(5000)
  // A picture in it has come.
  list.draw({}, { b: 1600 })
  expect(list.y).toBe(y)
  expect(list.jumpOffered).toBe(true)
  list.placement.pressed()
  // Folded again, the end is back at 700, where the list has stood all along.
  list.draw({}, { b: 700 })
  expect(list.jumpOffered).toBe(false)
})

test('who is led to a line stays there while an agent writes', () => {
  const list = new ListOnScreen({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.glidesAtOnce = false
  list.placement.showTurn('a', () => 500)
  // On its way it still passes the end.
  list.scroll(list.end)
  list.scroll(list.end - 20)
  list.land()
  const { y } = list
  // 35% of the screen is 280, so the line at 100 + 500 is reached at 320.
  expect(y).toBe(TOP + 500 - 0.35 * SCREEN)
  list.draw({}, { c: 1000 })
  list.land()
  expect(list.y).toBe(y)
})

test('a finger stops a list on its way, and a line of a short chat needs no way down', () => {
  const list = new ListOnScreen({ a: 900, b: 900, c: 900 })
  list.pull(100)
  list.glidesAtOnce = false
  list.placement.jumpToEnd()
  list.scroll(400)
  list.placement.taken()
  list.placement.rested()
  // Runs past the 600 ms after which an unfinished jump would be completed. The hand has ended
  // this one.
  vi.advanceTimersByTime(1000)
  expect(list.y).toBe(400)
  expect(list.jumpOffered).toBe(true)

  const short = new ListOnScreen({ a: 300 })
  short.placement.showTurn('a', () => 20)
  // The content is 500 high and can't scroll, so the line's place is cut to 0, which is also the
  // end.
  expect(short.jumpOffered).toBe(false)
})

test('who asks for another line before the first one is measured sees the other', () => {
  const list = new ListOnScreen({ c: 900, d: 900 }, 'end', { reachesStart: false })
  list.placement.showTurn('a', () => 0)
  expect(list.shown).toBe(false)
  // Rendered without heights: the first line is still awaited when the second is asked for.
  list.render({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true })
  list.placement.showTurn('b', () => 0)
  list.draw({}, { a: 900, b: 900 })
  expect(list.topOf('b')).toBe(0.35 * SCREEN)
  expect(list.shown).toBe(true)
})

test('who asks for a line while the list is on its way to new words is led there', () => {
  const list = new ListOnScreen({ c: 900, d: 900 }, 'end', { reachesStart: false, busy: true })
  list.displaysAtOnce = false
  list.draw({}, { d: 1000 })
  list.placement.showTurn('a', () => 0)
  // The way to the new words was cancelled by `showTurn`, so this display neither moves nor
  // reveals anything.
  list.displayed()
  expect(list.shown).toBe(false)
  list.draw({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true }, { a: 900, b: 900 })
  list.displayed()
  // The line would need an offset of −180, which is cut to 0 at the start of the chat.
  expect(list.topOf('a')).toBe(TOP)
  expect(list.shown).toBe(true)
})

test.each([100, 300])('who pulls a keyboard away (%s) while an agent writes is at the end', pulled => {
  const list = new ListOnScreen({ a: 600, b: 1700 }, 'end', { busy: true })
  list.cover(300)
  list.placement.taken()
  list.scroll(list.end - pulled)
  list.cover(0)
  // A list that needn't move for that tells nothing.
  if (list.y > list.end) list.scroll(list.end)
  list.placement.rested()
  expect(list.jumpOffered).toBe(false)
  list.draw({}, { b: 1800 })
  expect(list.y).toBe(list.end)
})

test('a pull that ends while rows are drawn above is no stay at the end', () => {
  const list = new ListOnScreen({ y: 600, z: 900 }, 'end', { reachesStart: false, busy: true })
  list.placement.taken()
  list.scroll(list.end - 60)
  list.render({ turnIds: ['x', 'y', 'z'] })
  // Reported as 500 while `x` has no height. Once it has, the placement takes this for 1400,
  // nearer to its own 1740 than 500 is, and so 400 away from the end at 1800.
  list.scroll(list.end - 400)
  list.draw({}, { x: 900 })
  list.placement.rested()
  expect(list.jumpOffered).toBe(true)
})

test('on a phone, rows that come above a line lead nobody past it', () => {
  const list = new ListOnScreen({ b: 900, c: 900, d: 900 }, 'end', { reachesStart: false })
  list.glidesAtOnce = false
  list.asked = []
  list.placement.showTurn('b', () => 500)
  list.scroll(list.end - 300)
  // No rows are asked for during a jump, though 1800 is within the four screens that are otherwise
  // drawn ahead.
  expect(list.asked).toEqual([])
  // These were on their way already.
  list.draw({ turnIds: ['a', 'b', 'c', 'd'] }, { a: 400 })
  // The glide was aimed at 320, but with `a` above the line's place is 720. The jump's timer, at
  // 600 ms, makes up the rest.
  list.land()
  vi.advanceTimersByTime(600)
  expect(list.topOf('b')).toBe(0.35 * SCREEN - 500)
  expect(list.asked).toContain('older')
})

test('on a phone, a keyboard that rises while rows come above leads nobody away from the newest words', () => {
  const list = new ListOnScreen({ b: 900 }, 'end', { reachesStart: false })
  const before = list.end
  list.draw({ turnIds: ['a', 'b'] }, { a: 400 })
  // The keyboard puts the list back to 300, the end before `a` came. It is 700 now.
  list.scroll(before)
  list.placement.keyboardRested()
  expect(list.y).toBe(list.end)
})

test('on a phone, a chat whose first rows leave room on the screen asks for more', () => {
  const list = new ListOnScreen({ b: 300 }, 'end', { reachesStart: false, standsAtBottom: true }, false)
  list.asked = []
  list.displayed()
  expect(list.shown).toBe(true)
  // With its end at 0 the list can't scroll, so no movement would ever ask for rows: arriving has
  // to do it.
  expect(list.asked).toEqual(['older'])
  // They come above, and the list goes on to stand at its end.
  list.draw({ turnIds: ['a', 'b'] }, { a: 500 })
  list.asked = []
  list.displayed()
  expect(list.asked).toEqual(['older'])
})

test('on a phone that tells places a little rounded, a chat whose agent works in silence asks for more, too', () => {
  const list = new ListOnScreen({ b: 900 }, 'end', { reachesStart: false, busy: true }, false)
  list.glidesAtOnce = false
  list.displayed()
  list.draw({ turnIds: ['a', 'b'] }, { a: 300 })
  // Less than a point off counts as being there already. No scroll would follow, so the arrival
  // itself asks.
  list.scroll(list.end + 0.0001)
  list.draw({ turnIds: ['z', 'a', 'b'] }, { z: 300 })
  list.asked = []
  list.displayed()
  expect(list.asked).toEqual(['older'])
})

test('on a phone, a chat that fits on the screen asks for the page before it as soon as there is one', () => {
  const list = new ListOnScreen({ a: 300 }, 'end', {}, false)
  list.glidesAtOnce = false
  list.displayed()
  vi.advanceTimersByTime(2000)
  list.asked = []
  list.draw({ standsAtBottom: true })
  list.displayed()
  // The first turn is drawn already, so there are no rows to slide in, only an earlier page to
  // load.
  expect(list.asked).toEqual(['page'])
})

test('only rows out of sight wait until the list has appeared: bare room above the first ones is filled at once', () => {
  const more = { reachesStart: false, standsAtBottom: true }
  // The first list can scroll by 200 and waits the full 320 ms, as the clock hasn't moved since it
  // appeared. The second has its end at 0, with bare room in sight.
  expect(new ListOnScreen({ a: 500, b: 300 }, 'end', more).delay).toBe(320)
  expect(new ListOnScreen({ a: 100, b: 100 }, 'end', more).delay).toBe(0)
})

test('rows far from the reader go, and a tall reply that reaches there stays without being asked to go', () => {
  // At offset 9200, rows are kept from 4400 on. That point lies in `b`, so `a` can go.
  expect(new ListOnScreen({ a: 500, b: 9000, c: 300 }).asked).toContain('fewer')
  // Here the tall `b` is the first row itself. Leaving out nothing would only draw the same list
  // again, without end.
  expect(new ListOnScreen({ b: 9000, c: 300 }, 'end', { reachesStart: false }).asked).toEqual([])
})
