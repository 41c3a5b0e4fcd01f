/*
 * Tests the scroll controller against a simulated list. `FakeList` tells the controller about
 * rendered rows, measurements and scroll positions. The controller answers through callbacks that
 * move `y`, add slack below the rows or log a request for rows, and each move is reported back as
 * a scroll event. The tests then compare `y`, `topOf` and `endOffset`. Timers are fake, so delayed
 * work runs when a test advances the clock, while slack is reported in a microtask that the test
 * has to await. Layout and animations finish instantly unless a test turns this off.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isOnComputer } from '../menus/messageToRetryOrFork'
import type { TranscriptScrollTarget } from './initialTranscriptScroll'
import { type RenderedTurnList, TranscriptScrollController } from './scrollController'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const SCREEN = 800
const TOP = 100
const BOTTOM = 100

/** A simulated list. It scrolls as its controller requests, and reports its measurements and scroll positions back. */
class FakeList {
  y = 0
  isRevealed = false
  /**
   * Row requests in the order of the calls. Tests clear it when just the later requests matter.
   */
  requests: string[] = []
  /** The delay of the last request to render or remove rows. */
  delay = 0
  /** True if new messages come from the queue, instead of having just been written on this phone. */
  sendsQueuedMessages = false
  isJumpButtonVisible = false
  /**
   * Target of the running scroll animation, which ends when `finishAnimation` is called. With `skipsAnimations`, there
   * are no animations.
   */
  animationTarget: number | null = null
  skipsAnimations = true
  /**
   * If false, new measurements take effect only when `finishLayout` is called. On a phone, this takes one or two
   * frames.
   */
  isLaidOutInstantly: boolean
  finishLayout = () => {}
  /**
   * Space below the rows. The controller's slack and `coverEnd` write to the same field, so the
   * later value replaces the earlier one.
   */
  private bottomInset = 0
  private viewportHeight = SCREEN
  private width = 400
  private readonly heights: Map<string, number>
  private list: RenderedTurnList
  readonly scrollController: TranscriptScrollController

  constructor(
    heights: Record<string, number>,
    to: TranscriptScrollTarget = 'end',
    list: Partial<RenderedTurnList> = {},
    isLaidOutInstantly = true,
  ) {
    // Must be set before the controller exists, because measuring the first rows below can already
    // lead to `whenLayoutApplied`.
    this.isLaidOutInstantly = isLaidOutInstantly
    this.heights = new Map(Object.entries(heights))
    this.list = {
      turnIds: Object.keys(heights),
      reachesStart: true,
      reachesEnd: true,
      anchor: { id: 'm1', turnId: Object.keys(heights)[0]!, text: 'Hi' },
      paddingTop: TOP,
      paddingBottom: BOTTOM,
      isBottomAligned: false,
      frameSize: '',
      busy: false,
      agent: false,
      ...list,
    }
    this.scrollController = new TranscriptScrollController(
      {
        // An animated scroll just stores its target, and `y` stays until `finishAnimation`. Any
        // other scroll drops a running animation, moves at once, and goes no further than the end
        // of the content.
        scrollTo: (y, animated) => {
          this.animationTarget = animated && !this.skipsAnimations ? y : null
          if (this.animationTarget === null) this.scroll(Math.min(y, this.endOffset))
        },
        setSlack: points => {
          this.bottomInset = Math.max(0, points)
          // Reported after the current call has returned, like a real measurement. Tests therefore
          // await a microtask before they rely on the slack.
          queueMicrotask(() => this.scrollController.setMeasurements({ inset: this.bottomInset }))
        },
        whenLayoutApplied: run => {
          if (this.isLaidOutInstantly) run()
          else this.finishLayout = run
          // One callback is kept at a time: a newer one replaces it, and cancelling clears it, so
          // that `finishLayout` then does nothing.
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
        // The list counts as hidden again until the controller calls `reveal` for the new rows.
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
    this.scrollController.setMeasurements({ viewport: SCREEN })
    this.renderAndMeasure({})
  }

  /**
   * The largest scroll offset. Rows without a height count as 0, and content that is shorter than
   * the screen gives 0. Rows of 600 and 700 give 100 + 1300 + 100 - 800 = 700, and an inset of 300
   * raises this to 1000.
   */
  get endOffset(): number {
    const rows = this.list.turnIds.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0)
    return Math.max(0, TOP + rows + this.list.paddingBottom + this.bottomInset - this.viewportHeight)
  }

  /**
   * Reports the new height first and then limits `y`, because a taller window can leave `y` beyond
   * the new end.
   */
  resizeViewport(viewport: number): void {
    this.viewportHeight = viewport
    this.scrollController.setMeasurements({ viewport })
    this.scroll(Math.min(this.y, this.endOffset))
  }

  /**
   * The target is limited to the end as it is now, which may have moved since the animation
   * started.
   */
  finishAnimation(): void {
    if (this.animationTarget !== null) this.scroll(Math.min(this.animationTarget, this.endOffset))
    this.animationTarget = null
  }

  /** Covers the end of the list, like a composer that gets taller. */
  coverEnd(points: number): void {
    this.bottomInset = points
    this.scrollController.setMeasurements({ inset: points })
  }

  /**
   * Doesn't limit `y`, so a test can also put the list beyond the end that the known heights give.
   */
  scroll(y: number): void {
    this.y = y
    this.scrollController.onScroll(y)
  }

  /** Distance from the top of the screen to a turn. */
  topOf(turnId: string): number {
    // The turn must be among the rendered ones. A negative result means that its top is above the
    // screen.
    const before = this.list.turnIds.slice(0, this.list.turnIds.indexOf(turnId))
    return TOP + before.reduce((sum, id) => sum + (this.heights.get(id) ?? 0), 0) - this.y
  }

  /**
   * Changes the rows without reporting heights, for tests in which new rows are still unmeasured.
   */
  render(next: Partial<RenderedTurnList>): void {
    this.list = { ...this.list, ...next }
    this.scrollController.setRenderedList(this.list)
  }

  /**
   * Reports the rows first and then the height of every rendered row, not just of the changed
   * ones. Heights and width stay in force for later calls.
   */
  renderAndMeasure(
    next: Partial<RenderedTurnList>,
    heights: Record<string, number> = {},
    width = this.width,
  ): void {
    this.width = width
    this.render(next)
    for (const [id, height] of Object.entries(heights)) this.heights.set(id, height)
    for (const id of this.list.turnIds)
      this.scrollController.setRowHeight(id, this.heights.get(id) ?? 0, width)
  }

  /**
   * The new turn is 60 points tall and becomes the anchor of a busy chat. The wait at the end lets
   * the slack measurement arrive.
   */
  async addMessage(id: string, text = 'And then?'): Promise<void> {
    this.renderAndMeasure(
      { turnIds: [...this.list.turnIds, id], anchor: { id, turnId: id, text }, busy: true },
      { [id]: 60 },
    )
    await Promise.resolve()
  }

  /**
   * A complete drag with a single scroll event. Tests that need something to happen during the
   * drag make these three calls themselves.
   */
  dragTo(y: number): void {
    this.scrollController.onDragStart()
    this.scroll(y)
    this.scrollController.onScrollEnd()
  }
}

test('a chat appears at its end as soon as all rows of the first screen are measured', () => {
  const list = new FakeList({ a: 600, b: 700 })
  expect(list.isRevealed).toBe(true)
  expect(list.y).toBe(TOP + 1300 + BOTTOM - SCREEN)
})

test('before the list appears, more rows are rendered until they fill the screen', () => {
  // The content is 100 + 300 + 100 = 500 points tall, less than the screen's 800. The second row
  // makes it 1000.
  const list = new FakeList({ b: 300 }, 'end', { reachesStart: false })
  expect(list.isRevealed).toBe(false)
  expect(list.requests).toEqual(['older'])
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 500 })
  expect(list.isRevealed).toBe(true)
})

test('a sent message moves below the header, and the list follows the reply only after the reply has filled the screen', async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  // To show the message at 64, `y` has to be 100 + 1300 - 64 = 1336. With the message at 60
  // points, the rows alone put the end at 760, so 576 points of slack are needed to get there. At
  // heights of 200, 400 and 600, the end without slack is 900, 1100 and 1300, still short of 1336.
  // At 1000 it is 1700, so the list moves on with the text.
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

test('a message stays below the header when its reply gets shorter, even if this scrolls the list first', async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  const under = list.topOf('pending:1')
  list.renderAndMeasure({}, { 'pending:1': 200 })
  await Promise.resolve()
  list.renderAndMeasure({}, { 'pending:1': 150 })
  // The row has lost 50 points, and this stands for the list moving up by the same amount before
  // new slack is measured.
  list.scroll(list.y - 50)
  await Promise.resolve()
  expect(list.topOf('pending:1')).toBe(under)
})

test('a sent message reaches its position even if older rows are added during the scroll', async () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false })
  await list.addMessage('c')
  const top = list.topOf('c')
  // The new row pushes the message down by 400 points, so `y` has to grow by 400 as well.
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c'] }, { a: 400 })
  expect(list.topOf('c')).toBe(top)
})

test("the list doesn't scroll when the computer's copy replaces a message, or when a message is deleted", async () => {
  const list = new FakeList({ a: 600, b: 700 })
  await list.addMessage('pending:1')
  list.dragTo(300)
  // The copy has another id and another turn but the same text, and must not count as a new
  // message.
  list.renderAndMeasure(
    { turnIds: ['a', 'b', 'c'], anchor: { id: 'm3', turnId: 'c', text: 'And then?' } },
    { c: 60 },
  )
  expect(list.y).toBe(300)
  // After the deletion, an earlier message becomes the anchor. It isn't new either.
  list.renderAndMeasure({ turnIds: ['a', 'b'], anchor: { id: 'm2', turnId: 'b', text: 'Hi' } })
  expect(list.y).toBe(300)
})

test("a reader who has scrolled up isn't moved while the agent writes, and gets a button to return to the end", () => {
  const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
  // In a busy chat, a reader less than 140 points above the end still counts as being there: at
  // 139 the list follows new text, at 140 it stays and the button appears.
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
  'a message that was sent elsewhere or waited in the queue (%s) only scrolls readers who are at the end',
  async message => {
    const list = new FakeList({ a: 600, b: 700 })
    // Makes `isJustWritten` false for both ids, so the reader's position decides whether the list
    // scrolls.
    list.sendsQueuedMessages = true
    list.dragTo(200)
    await list.addMessage(message)
    expect(list.y).toBe(200)
    list.dragTo(list.endOffset)
    await list.addMessage(`${message}2`)
    expect(list.topOf(`${message}2`)).toBe(TOP - 36)
  },
)

test('nothing scrolls the list while the reader drags it, and new content is followed afterwards', async () => {
  const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
  list.scrollController.onDragStart()
  list.scroll(list.endOffset - 20)
  const { y } = list
  // The end moves from 1700 to 1900 during the drag. The list stays at 1680 and catches up when
  // the drag ends.
  list.renderAndMeasure({}, { b: 1900 })
  list.scrollController.onScrollEnd()
  expect(list.y).toBe(list.endOffset)
  list.scrollController.onDragStart()
  await list.addMessage('c')
  // 1680 + 220 = 1900 is where the list was before the message came. The move to the message waits
  // for the end of the drag.
  expect(list.y).toBe(y + 220)
  list.scrollController.onScrollEnd()
  expect(list.topOf('c')).toBe(TOP - 36)
})

test('a scroll position is restored among other turns, and kept while the app is in the background', () => {
  const list = new FakeList({ a: 600, b: 700, c: 900 })
  list.dragTo(750)
  const position = list.scrollController.getScrollPositionToRemember()?.turnOffset
  // Turn b starts at 100 + 600 = 700, so a scroll offset of 750 is 50 points into it. In the
  // second list, z moves the start of b to 1100, and the same place is at 1150.
  expect(position).toEqual({ turnId: 'b', offset: 50 })
  if (!position) return
  const again = new FakeList({ z: 400, a: 600, b: 700, c: 900 }, position)
  expect(again.topOf('b')).toBe(-50)
  again.scrollController.holdPlaceUntilReleased()
  // Stands for the list being moved while its place is held. The place from before has to win.
  again.scroll(0)
  again.scrollController.holdPlace()
  vi.advanceTimersByTime(400)
  expect(again.topOf('b')).toBe(-50)
})

test('a list that follows its end returns there when the space around it changes', () => {
  const list = new FakeList({ a: 600, b: 700 })
  // A window that is 300 points shorter moves the end from 700 to 1000.
  list.resizeViewport(SCREEN - 300)
  expect(list.y).toBe(list.endOffset)
  list.resizeViewport(SCREEN)
  list.renderAndMeasure({ paddingBottom: BOTTOM, frameSize: 'another' })
  expect(list.y).toBe(list.endOffset)
  // After this drag the list no longer follows its end, so another frame size must leave it where
  // it is.
  list.dragTo(100)
  list.renderAndMeasure({ frameSize: 'a third' })
  expect(list.y).toBe(100)
})

test("rows that are rendered above during a drag don't send the reader back to the end", () => {
  const list = new FakeList({ y: 600, z: 700 }, 'end', { reachesStart: false })
  list.scrollController.onDragStart()
  list.renderAndMeasure({ turnIds: ['w', 'x', 'y', 'z'] }, { w: 900, x: 900 })
  // The new rows move the end from 700 to 2500, which puts `y` at 1300. Compared with the old end,
  // this would look like a position past the end.
  const y = list.endOffset - 1200
  list.scroll(y)
  list.scrollController.onScrollEnd()
  expect(list.y).toBe(y)
  expect(list.isJumpButtonVisible).toBe(true)
})

test('a reader slightly above the end of a running chat follows new text, but not rows that are rendered above', () => {
  const list = new FakeList({ b: 600, c: 700 }, 'end', { reachesStart: false, busy: true })
  list.dragTo(list.endOffset - 100)
  const { y } = list
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c'] }, { a: 900 })
  expect(list.y).toBe(y)
  // The scroll view keeps the visible rows in place.
  list.scroll(y + 900)
  // The reader is now at 1500, still 100 points above the end at 1600, and so is taken along to
  // the new end at 1620.
  list.renderAndMeasure({}, { c: 720 })
  expect(list.y).toBe(list.endOffset)
})

test('a reader slightly above the end stays there when the message field grows', () => {
  const list = new FakeList({ b: 600, c: 700 })
  list.dragTo(list.endOffset - 100)
  const { y } = list
  list.scrollController.holdPlace()
  vi.advanceTimersByTime(400)
  // Holding the place must keep the exact offset of 600, and not pull the reader to the end at 700
  // because it is near.
  expect(list.y).toBe(y)
})

test('the end of a running chat moves above a question that covers it, even during another scroll animation', () => {
  const list = new FakeList({ a: 600, b: 700 }, 'end', { busy: true, agent: true })
  list.skipsAnimations = false
  list.renderAndMeasure({}, { b: 760 })
  list.scrollController.holdPlace()
  // The taller row has put the end at 760, and the cover moves it to 1160. An animation that was
  // aimed at 760 would stop short, so the test lets a second one run after the timers.
  list.coverEnd(400)
  list.finishAnimation()
  vi.advanceTimersByTime(400)
  list.finishAnimation()
  expect(list.y).toBe(list.endOffset)
})

test('rotating the phone keeps the reader at the same text', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.dragTo(500)
  // The rows are taller in the narrower window, and haven't been measured again yet.
  list.scroll(3000)
  // With the old heights the end is at 2100, so the offset of 3000 looks like a return to the end.
  // The new heights put the end at 4800, which shows that the reader is far above it.
  list.renderAndMeasure({}, { a: 1800, b: 1800, c: 1800 })
  list.scroll(1000)
  list.renderAndMeasure({}, { c: 1900 })
  expect(list.y).toBe(1000)
  expect(list.isJumpButtonVisible).toBe(true)
})

test('on phones, rotating keeps the reader at the same part of a long reply, even while the reply grows', () => {
  const list = new FakeList({ a: 1000, b: 4000 }, 'end', { busy: true })
  list.dragTo(TOP + 1000 + 2000)
  // The reader was 2000 points into b, which is half of its 4000. At the new width b is 2000 tall,
  // so the same text is 1000 points in.
  list.renderAndMeasure({}, { a: 500, b: 2000 }, 800)
  // The phone keeps the distance from the top of the reply.
  list.scroll(Math.min(TOP + 500 + 2000, list.endOffset))
  vi.advanceTimersByTime(1000)
  expect(-list.topOf('b')).toBe(1000)
  // The place is now 1000 points into b, not half of it: growing to 2400 must not move the reader
  // to 1200.
  list.renderAndMeasure({}, { b: 2400 })
  vi.advanceTimersByTime(1000)
  expect(-list.topOf('b')).toBe(1000)
  expect(list.isJumpButtonVisible).toBe(true)
})

test('on phones, rotating keeps the reader at the same part of a long reply if a row is added below meanwhile', () => {
  const list = new FakeList({ a: 1000, b: 4000 }, 'end', { busy: true })
  list.dragTo(TOP + 1000 + 2000)
  // The added row moves the end to 2800, but the reader's place depends on b alone, and half of b
  // is 1000 points.
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c'] }, { a: 500, b: 2000, c: 900 }, 800)
  vi.advanceTimersByTime(1000)
  expect(-list.topOf('b')).toBe(1000)
})

test('a held position waits for the height of rows that were added above', () => {
  const list = new FakeList({ a: 1000, b: 4000 }, 'end', { reachesStart: false })
  list.dragTo(TOP + 1000 + 2000)
  list.scrollController.holdPlace()
  list.render({ turnIds: ['z', 'a', 'b'] })
  // The phone keeps the visible rows in place.
  list.scroll(TOP + 300 + 1000 + 2000)
  // As long as z has no height, the reader seems to be 2300 points into b instead of 2000. A
  // correction at this moment would be off by 300 as soon as z is measured.
  vi.advanceTimersByTime(400)
  list.renderAndMeasure({}, { z: 300 })
  vi.advanceTimersByTime(400)
  expect(-list.topOf('b')).toBe(2000)
})

test('content that the reader expands at the end stays in view, and the button to the end is shown until it is collapsed', () => {
  const list = new FakeList({ a: 600, b: 700 })
  vi.advanceTimersByTime(5000)
  const { y } = list
  // The press comes before the growth and ties it to the reader. The end moves to 1500 and later
  // to 1600, while `y` stays at 700.
  list.scrollController.onPress()
  list.renderAndMeasure({}, { b: 1500 })
  vi.advanceTimersByTime(5000)
  // An image in the expanded content has loaded.
  list.renderAndMeasure({}, { b: 1600 })
  expect(list.y).toBe(y)
  expect(list.isJumpButtonVisible).toBe(true)
  list.scrollController.onPress()
  list.renderAndMeasure({}, { b: 700 })
  expect(list.isJumpButtonVisible).toBe(false)
})

test('a reader who has jumped to a line stays there while an agent writes', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 }, 'end', { busy: true })
  list.skipsAnimations = false
  list.scrollController.jumpToTurnLine('a', () => 500)
  // On the way to the line, the list passes its end.
  list.scroll(list.endOffset)
  // Being at the end for a moment during the jump must not make the list follow new text.
  list.scroll(list.endOffset - 20)
  list.finishAnimation()
  const { y } = list
  // The line is placed at 35% of the screen height, 280 points from the top: 100 + 500 - 280 =
  // 320.
  expect(y).toBe(TOP + 500 - 0.35 * SCREEN)
  list.renderAndMeasure({}, { c: 1000 })
  list.finishAnimation()
  expect(list.y).toBe(y)
})

test('touching the list stops a scroll animation, and jumping to a line of a short chat shows no button to the end', () => {
  const list = new FakeList({ a: 900, b: 900, c: 900 })
  list.dragTo(100)
  list.skipsAnimations = false
  list.scrollController.jumpToEnd()
  // The animation has come to 400 on its way to 2100 when the reader touches the list. Advancing
  // the clock afterwards shows that nothing resumes it.
  list.scroll(400)
  list.scrollController.onDragStart()
  list.scrollController.onScrollEnd()
  vi.advanceTimersByTime(1000)
  expect(list.y).toBe(400)
  expect(list.isJumpButtonVisible).toBe(true)

  // The content is 500 points tall and fits on the screen, so there is no end to return to.
  const short = new FakeList({ a: 300 })
  short.scrollController.jumpToTurnLine('a', () => 20)
  expect(short.isJumpButtonVisible).toBe(false)
})

test("a jump to another line replaces an earlier jump whose rows aren't measured yet", () => {
  const list = new FakeList({ c: 900, d: 900 }, 'end', { reachesStart: false })
  // Turn a isn't rendered yet, so the list is hidden until the rows around it have been rendered
  // and measured.
  list.scrollController.jumpToTurnLine('a', () => 0)
  expect(list.isRevealed).toBe(false)
  list.render({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true })
  // Both targets are rendered by now but have no height. When the heights arrive, the later jump
  // has to be the one that is carried out.
  list.scrollController.jumpToTurnLine('b', () => 0)
  list.renderAndMeasure({}, { a: 900, b: 900 })
  expect(list.topOf('b')).toBe(0.35 * SCREEN)
  expect(list.isRevealed).toBe(true)
})

test('a jump to a line replaces a scroll to new text', () => {
  const list = new FakeList({ c: 900, d: 900 }, 'end', { reachesStart: false, busy: true })
  list.isLaidOutInstantly = false
  // The scroll to the new text now waits for the layout. The jump has to replace it, so that
  // `finishLayout` neither scrolls to the old end nor reveals the list.
  list.renderAndMeasure({}, { d: 1000 })
  list.scrollController.jumpToTurnLine('a', () => 0)
  list.finishLayout()
  expect(list.isRevealed).toBe(false)
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c', 'd'], reachesStart: true }, { a: 900, b: 900 })
  list.finishLayout()
  // Placing the line at 280 would need a scroll offset of 100 - 280 = -180. The list can't go
  // above 0, so the turn stays right below the top padding.
  expect(list.topOf('a')).toBe(TOP)
  expect(list.isRevealed).toBe(true)
})

test.each([100, 300])(
  'a reader who drags the keyboard away (%s points) while an agent writes stays at the end',
  pulled => {
    const list = new FakeList({ a: 600, b: 1700 }, 'end', { busy: true })
    list.coverEnd(300)
    list.scrollController.onDragStart()
    // With the keyboard open, the end is at 2000. Pulling by 100 leaves `y` at 1900, beyond the
    // end at 1700 once the keyboard is gone. Pulling by 300 leaves it exactly at 1700, so no
    // scroll event follows, and the controller has to notice from the inset alone that the reader
    // is at the end.
    list.scroll(list.endOffset - pulled)
    list.coverEnd(0)
    // A list that doesn't have to move doesn't report a scroll event.
    if (list.y > list.endOffset) list.scroll(list.endOffset)
    list.scrollController.onScrollEnd()
    expect(list.isJumpButtonVisible).toBe(false)
    list.renderAndMeasure({}, { b: 1800 })
    expect(list.y).toBe(list.endOffset)
  },
)

test("a drag that ends while rows are being rendered above doesn't count as a return to the end", () => {
  const list = new FakeList({ y: 600, z: 900 }, 'end', { reachesStart: false, busy: true })
  list.scrollController.onDragStart()
  list.scroll(list.endOffset - 60)
  list.render({ turnIds: ['x', 'y', 'z'] })
  // Without a height for x, the end still seems to be at 900, and the reader is at 500. Once x is
  // measured, the end is at 1800, so the drag ends 1300 points above it.
  list.scroll(list.endOffset - 400)
  list.renderAndMeasure({}, { x: 900 })
  list.scrollController.onScrollEnd()
  expect(list.isJumpButtonVisible).toBe(true)
})

test("on phones, rows that are added above a line don't make the jump miss it", () => {
  const list = new FakeList({ b: 900, c: 900, d: 900 }, 'end', { reachesStart: false })
  list.skipsAnimations = false
  list.requests = []
  list.scrollController.jumpToTurnLine('b', () => 500)
  list.scroll(list.endOffset - 300)
  // The jump passes close to the start of the rendered rows, but rows requested now would move its
  // target.
  expect(list.requests).toEqual([])
  // These rows had already been requested before the jump.
  list.renderAndMeasure({ turnIds: ['a', 'b', 'c', 'd'] }, { a: 400 })
  list.finishAnimation()
  // Row a moves the target from 320 to 720. The timers give the jump the time to correct itself
  // after the animation, and older rows may be requested again.
  vi.advanceTimersByTime(600)
  expect(list.topOf('b')).toBe(0.35 * SCREEN - 500)
  expect(list.requests).toContain('older')
})

test('on phones, the newest text stays visible when the keyboard opens while rows are added above', () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false })
  const before = list.endOffset
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 400 })
  // An offset of 300 was the end before the row was added. Now the end is at 700, and the list has
  // to go there once the keyboard has settled.
  list.scroll(before)
  list.scrollController.onKeyboardSettled()
  expect(list.y).toBe(list.endOffset)
})

test('on phones, a chat requests more rows until they fill the screen', () => {
  const list = new FakeList({ b: 300 }, 'end', { reachesStart: false, isBottomAligned: true }, false)
  list.requests = []
  // The list appears although its 500 points don't fill the screen, and asks for older rows once
  // the layout is applied.
  list.finishLayout()
  expect(list.isRevealed).toBe(true)
  expect(list.requests).toEqual(['older'])
  // The new rows are added above, and the list stays at its end.
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 500 })
  list.requests = []
  // The content is 1000 points tall by now, but with just 200 of them above the screen, the next
  // rows are requested too.
  list.finishLayout()
  expect(list.requests).toEqual(['older'])
})

test('on phones that round scroll positions, a running chat requests more rows even while the agent writes nothing', () => {
  const list = new FakeList({ b: 900 }, 'end', { reachesStart: false, busy: true }, false)
  list.skipsAnimations = false
  list.finishLayout()
  list.renderAndMeasure({ turnIds: ['a', 'b'] }, { a: 300 })
  // The end is at 600, and the rounded position lies 0.0001 beyond it. This has to count as being
  // at the end, because no further scroll event is going to correct it.
  list.scroll(list.endOffset + 0.0001)
  list.renderAndMeasure({ turnIds: ['z', 'a', 'b'] }, { z: 300 })
  list.requests = []
  list.finishLayout()
  expect(list.requests).toEqual(['older'])
})

test('on phones, a chat that fits on the screen requests older turns as soon as there are any', () => {
  const list = new FakeList({ a: 300 }, 'end', {}, false)
  list.skipsAnimations = false
  list.finishLayout()
  vi.advanceTimersByTime(2000)
  list.requests = []
  // No height changes here, so the changed alignment alone has to trigger the request.
  // `reachesStart` is still true, which is why a page is requested and not 'older'.
  list.renderAndMeasure({ isBottomAligned: true })
  list.finishLayout()
  expect(list.requests).toEqual(['page'])
})

test('only rows outside the screen wait until the list has appeared, and empty space above the first row is filled immediately', () => {
  const more = { reachesStart: false, isBottomAligned: true }
  // Two rows of 500 and 300 give 1000 points of content, more than the screen, so further rows can
  // wait 320 ms. Two rows of 100 give 400 points and leave a gap that has to be filled without
  // delay.
  expect(new FakeList({ a: 500, b: 300 }, 'end', more).delay).toBe(320)
  expect(new FakeList({ a: 100, b: 100 }, 'end', more).delay).toBe(0)
})

test('rows far from the reader are removed, but a tall reply that reaches close to the reader stays', () => {
  // The list opens at 9200, while a ends at 600, so a is 8600 points above the screen and can go.
  // In the second list, b starts equally far up, but its lower end is on the screen, so it stays,
  // and nothing older is requested.
  expect(new FakeList({ a: 500, b: 9000, c: 300 }).requests).toContain('fewer')
  expect(new FakeList({ b: 9000, c: 300 }, 'end', { reachesStart: false }).requests).toEqual([])
})
