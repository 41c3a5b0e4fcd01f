// Decides where a transcript stands and when it first shows itself. The list tells it every measure and every
// movement, and carries out its scrolls.
import { isOnComputer } from '../menus/messageRules'
import { type DrawnRows, type ListLayout, layOutRows, placeAt, rowsBetween } from './listLayout'
import type { Anchor, Destination, DrawnTurns, RememberedScroll, Side, TurnPlace } from './openWindow'
import { AT_END_DISTANCE, type FollowState } from './scrollRules'
import {
  arrived,
  called,
  coming,
  followOf,
  grown,
  isOwnDoing,
  ledTo,
  letGo,
  newContent,
  type Situation,
  scrolled,
  taken,
} from './situations'

/** What is drawn right now. */
export interface DrawnList extends DrawnRows {
  /** Whether the first or last turn of the conversation is among them. */
  reachesStart: boolean
  reachesEnd: boolean
  anchor: Anchor | undefined
  /** What the frame takes of the screen: a list at its end stays there when this changes. */
  frameSize: string
  busy: boolean
  agent: boolean
}

export interface Measures {
  viewport?: number
  /** Room below the content that the scroll view keeps for now. */
  inset?: number
}

export interface PlacementView {
  scrollTo(y: number, animated: boolean): void
  /** Free room under the content, into which a reply grows. Less than 0: none. */
  setSlack(points: number): void
  /** Calls back once the measures that were just told are on the display, which may be at once. */
  whenLaidOut(run: () => void): () => void
  /** Nothing but a hand or the placement leads it away from the words that are read. */
  readonly keepsWords?: boolean
  /** The reader has written this message himself, and just now. */
  hasJustWritten(messageId: string): boolean
  reveal(): void
  /** The rows don't fill the screen yet. */
  drawMore(side: Side): void
  /** After `delay`, so many rows more on the side that the reader nears, if any, and none outside of `near`. */
  slide(side: Side | undefined, near: DrawnTurns, count: number, delay: number): void
  /** Other rows in place of all that are drawn; hidden until the next `reveal`. */
  drawAround(to: Destination): void
  /** The reader comes near the first turn that there is. */
  nearStart(): void
  followChanged(follow: FollowState): void
}

/** After a send the message's top edge stands so far above the first row's place: right under the header. */
const ANCHOR_OFFSET = 36
/** What floats over the list while it is searched may reach so far below the first row's place. */
const SEARCH_OFFSET = 16
/** How long the place is held while the composer grows or the app comes back. */
const PLACE_HOLD_MS = 400
const SETTLING_MS = 1500
/** From the list's first sight to the first rows out of sight, so that they don't hold it up. */
const FIRST_DELAY_MS = 320
/** What grows so soon after a press was unfolded by it. */
const UNFOLDING_MS = 600
/** A jump that takes longer is finished at once. */
const JUMP_MS = 600
/**
 * How far rows are drawn ahead of the reader, in screens: far while the list stands still, so that a pull finds
 * them there and no frame of it is spent on drawing.
 */
const AHEAD = { still: 4, moving: 1 }
/** How far rows are kept. */
const KEPT = 6
/** About as much is drawn at a time, in points: one turn of a chat, or a few lines of a room. */
const STEP = 240

export class Placement {
  private now: Situation
  private list: DrawnList | null = null
  private readonly heights = new Map<string, number>()
  private viewport = 0
  private inset = 0
  private slack = Number.NEGATIVE_INFINITY
  /** Whether the newest message stands under the header, with room below. Undecided until there is one. */
  private anchored: boolean | undefined

  /** The last time when every row was measured, and how far the list was scrolled in it. */
  private layout: ListLayout | null = null
  private offset = 0
  /** Told by a finger while rows waited to be measured, which may stand above that or not yet. */
  private told: number | null = null
  /** How far that is at the end. */
  private end = Number.POSITIVE_INFINITY
  private revealedAt = 0
  private pressedAt = 0

  private stopFrame: (() => void) | null = null
  private jumpTimer: ReturnType<typeof setTimeout> | undefined
  private holdTimer: ReturnType<typeof setTimeout> | undefined
  private readonly view: PlacementView

  constructor(view: PlacementView, to: Destination) {
    this.view = view
    this.now = coming(to)
    if (typeof to === 'object') this.anchored = false
  }

  close(): void {
    this.stopFrame?.()
    clearTimeout(this.jumpTimer)
    clearTimeout(this.holdTimer)
  }

  private become(next: Situation): void {
    const before = followOf(this.now)
    const follow = followOf(next)
    this.now = next
    if (follow.following !== before.following || follow.unseen !== before.unseen)
      this.view.followChanged(follow)
  }

  readonly readingNow = (): FollowState => followOf(this.now)

  // ---- What is drawn and how tall it is

  /** After every drawing that changed any of it. */
  drawn(next: DrawnList): void {
    const before = this.list
    this.list = next
    // Rows that have gone are measured anew when they come back.
    const ids = new Set(next.turnIds)
    for (const id of this.heights.keys()) if (!ids.has(id)) this.heights.delete(id)
    // What others say in the chat pulls nobody away who reads further up, nor does what waited and leaves by itself.
    const isCalled =
      before !== null &&
      isNewMessage(before, next) &&
      (followOf(this.now).following || this.view.hasJustWritten(next.anchor?.id ?? ''))
    if (isCalled) {
      this.anchored = !next.agent
      this.become(called(this.now))
    }
    this.update(before?.frameSize !== next.frameSize)
  }

  readonly measured = ({ viewport = this.viewport, inset = this.inset }: Measures): void => {
    // A row that shrinks takes the end away for a moment, until there is free room in its place: the list, which
    // could not stand there meanwhile, goes back. A keyboard takes the end away too.
    const isTaken = (inset > this.inset || viewport < this.viewport) && this.distance < 2
    this.viewport = viewport
    this.inset = inset
    if (isTaken && this.now.is === 'following') this.become(ledTo('end', false))
    this.update(true)
  }

  readonly rowMeasured = (turnId: string, height: number): void => {
    this.heights.set(turnId, height)
    this.update()
  }

  /** The last turn changed or another one came. */
  newContent(): void {
    this.become(newContent(this.now))
  }

  private update(atOnce = false): void {
    const { list } = this
    const layout = list && layOutRows(list, this.heights, this.viewport)
    if (!list || !layout) return
    const { busy, agent, anchor } = list
    if (this.anchored === undefined && anchor) this.anchored = !agent && (busy || !isOnComputer(anchor.id))
    const before = this.distance
    const known = this.layout
    this.offset = offsetIn(layout, known, this.offset)
    this.layout = layout
    const slack = this.slackFor(layout, list)
    const isFitted = slack === this.slack
    this.slack = slack
    this.end = list.reachesEnd
      ? layout.content + Math.max(this.inset, slack, 0) - this.viewport
      : Number.POSITIVE_INFINITY
    const below = this.distance - before
    // The scroll view may tell of it before this returns.
    if (!isFitted) this.view.setSlack(slack)
    this.become(grown(this.now, { ...this.growth(atOnce), below: Number.isFinite(below) ? below : 0 }))
    this.hearAgain(layout, known)
    this.travel(layout)
    this.fill(layout)
  }

  private get distance(): number {
    return this.end - this.offset
  }

  private growth(atOnce = false) {
    const { end, distance } = this
    const busy = this.list?.busy === true
    return {
      end,
      distance,
      busy,
      unfolds: !busy && Date.now() - this.pressedAt <= UNFOLDING_MS,
      // Right after the opening, formulas and pictures find their size: nobody should see that as movement.
      glides: !atOnce && (busy || Date.now() - this.revealedAt > SETTLING_MS),
    }
  }

  /** So much that the list, at its end, shows the newest message right under the header. */
  private slackFor({ tops, rowsEnd }: ListLayout, list: DrawnList): number {
    if (!this.anchored || !list.reachesEnd) return Number.NEGATIVE_INFINITY
    const message = list.anchor && tops.get(list.anchor.turnId)
    return this.viewport - (list.paddingTop - ANCHOR_OFFSET + rowsEnd - (message ?? 0) + list.paddingBottom)
  }

  /** What is far from the reader costs time on every frame, drawn or not changed at all. */
  private fill(layout: ListLayout): void {
    const { list, viewport, offset, now } = this
    const isMoving = now.is === 'inHand'
    // Phones don't glide on to the same row when others come above it.
    const isOnItsWay = now.is === 'coming' || now.is === 'led' || (this.jumpTimer !== undefined && !isMoving)
    if (!list || isOnItsWay) return
    const below = layout.content - offset - viewport
    const ahead = (isMoving ? AHEAD.moving : AHEAD.still) * viewport
    const side =
      !list.reachesStart && offset < ahead ? 'older' : !list.reachesEnd && below < ahead ? 'newer' : undefined
    const isLong = !isMoving && Math.max(offset, below) > (KEPT + 1) * viewport
    if (side || isLong) {
      const kept = KEPT * viewport
      const near = rowsBetween(layout, offset - kept, offset + viewport + kept)
      const [first, last] = [list.turnIds[0], list.turnIds.at(-1)]
      // What is far may belong to one tall row: asked to leave it out, the list would be drawn again without end.
      const isLess = near.from !== first || (near.to ?? last) !== last
      const count = Math.ceil((STEP * list.turnIds.length) / layout.content)
      // A list that can't move yet has bare room above its rows.
      const delay = this.end < 1 ? 0 : this.revealedAt + FIRST_DELAY_MS - Date.now()
      if (side || isLess) this.view.slide(side, near, count, delay)
    }
    if (list.reachesStart && offset <= viewport) this.view.nearStart()
  }

  // ---- The list moves by itself

  /** Once all is measured that it takes. */
  private travel(layout: ListLayout): void {
    const { list, now } = this
    if (!list || this.stopFrame || (now.is !== 'coming' && now.is !== 'led')) return
    const { to } = now
    if (now.is === 'led' && !this.isDrawn(to)) {
      this.showAnew(to)
      return
    }
    const y = this.offsetOf(to, layout)
    const isShortAbove = y < 0 && !list.reachesStart
    if (isShortAbove || (y + this.viewport > layout.content && !list.reachesEnd)) {
      this.view.drawMore(isShortAbove ? 'older' : 'newer')
      return
    }
    if (this.inset + 1 < this.slack) return
    let isLaidOut = false
    const stop = this.view.whenLaidOut(() => {
      isLaidOut = true
      this.stopFrame = null
      this.arrive()
    })
    if (!isLaidOut) this.stopFrame = stop
  }

  private isDrawn(to: Destination): boolean {
    if (typeof to === 'object') return this.layout?.tops.has(to.turnId) === true
    return to === 'top' || this.list?.reachesEnd === true
  }

  private arrive(): void {
    const { now, layout } = this
    if (!layout || (now.is !== 'coming' && now.is !== 'led')) return
    // Its rows may have gone since.
    if (now.is === 'led' && !this.isDrawn(now.to)) {
      this.showAnew(now.to)
      return
    }
    const y = Math.max(0, Math.min(this.offsetOf(now.to, layout), this.end))
    this.go(y, now.is === 'led' && now.glides)
    this.become(arrived(now, { end: this.end, distance: this.end - y }))
    if (now.is === 'coming') {
      this.revealedAt = Date.now()
      this.view.reveal()
    }
    // A scroll view that stood there already, but for a rounding, tells nothing that would ask for more rows, and
    // neither does one that can't move.
    if (this.end < 1 || Math.abs(this.offset - y) < 1) this.fill(layout)
  }

  /** Less than 0 where the content is too short. */
  private offsetOf(to: Destination, { tops }: ListLayout): number {
    if (to === 'end') return this.end
    if (to === 'top') return 0
    const top = tops.get(to.turnId)
    return top === undefined ? this.offset : top + to.into + ('down' in to ? to.down() : 0)
  }

  private go(y: number, animated: boolean): void {
    if (!animated) this.offset = y
    this.view.scrollTo(y, animated)
  }

  private lead(to: Destination, glides = true): void {
    const isSeen = this.now.is !== 'coming'
    // It was on its way somewhere else.
    this.stopFrame?.()
    this.stopFrame = null
    this.become(ledTo(to, glides, followOf(this.now).unseen))
    if (isSeen) this.update()
    else this.showAnew(to)
  }

  private showAnew(to: Destination): void {
    this.become(coming(to, followOf(this.now)))
    // What is drawn until then is none of it.
    this.list = null
    this.view.drawAround(to)
  }

  // ---- The reader moves it

  readonly scrolled = (y: number): void => {
    const { now, layout } = this
    if (!layout || now.is === 'coming' || (now.is === 'reading' && now.held)) return
    // Safari tells first where rows that grew shorter have left it. With the room in their place, the list goes back.
    if (now.is === 'following' && this.distance < 2 && this.inset + 1 < this.slack) return
    // Where that is can't be told while rows wait to be measured, as after a phone was turned: but by a finger, no list
    // gets beyond its end. Another scroll follows.
    const isBeyond = now.is !== 'inHand' && y > Math.max(0, this.end) + AT_END_DISTANCE
    const isMeasured = this.list?.turnIds.every(id => this.heights.has(id))
    this.told = now.is === 'inHand' && !isMeasured ? y : null
    if (isBeyond || !isMeasured) return
    const movedUp = y < this.offset - 1
    this.offset = y
    this.become(scrolled(now, this.distance, movedUp))
    this.fill(layout)
  }

  /** No other scroll follows where the finger has stopped. It was nearer to where it had been before. */
  private hearAgain(layout: ListLayout, before: ListLayout | null): void {
    const { told, offset } = this
    if (told === null) return
    this.told = null
    const held = offsetIn(layout, before, told)
    this.scrolled(Math.abs(held - offset) < Math.abs(told - offset) ? held : told)
  }

  readonly pressed = (): void => {
    this.pressedAt = Date.now()
  }

  /** The reader takes hold of the list, and decides from now on. */
  taken(): void {
    this.become(taken(this.now, this.distance))
  }

  /** The list stands still again. */
  rested(): void {
    this.become(letGo(this.now, this.growth()))
    this.update()
  }

  readonly staysAtEnd = (): boolean =>
    this.now.is !== 'inHand' && followOf(this.now).following && this.distance <= AT_END_DISTANCE

  // ---- He asks to be led

  private jump(to: Destination): void {
    clearTimeout(this.jumpTimer)
    this.jumpTimer = setTimeout(() => {
      this.jumpTimer = undefined
      const isAtEnd = this.distance <= AT_END_DISTANCE
      if (isOwnDoing(this.now) && !isAtEnd) this.lead(this.now.is === 'following' ? 'end' : to, false)
      else this.update()
    }, JUMP_MS)
    this.lead(to)
  }

  /** To the newest words, as the button above the composer asks. */
  readonly jumpToEnd = (): void => this.jump('end')

  /** Brings a line of a turn into view, a little above the middle. */
  showTurn(turnId: string, down: () => number): void {
    const covered = (this.list?.paddingTop ?? 0) + SEARCH_OFFSET
    this.jump({ turnId, into: -Math.max(0.35 * this.viewport, covered), down })
  }

  // ---- Holding the place while something else moves the list

  /** Lets go after a while, unless the reader does so before. */
  readonly holdPlace = (): void => {
    this.holdOpen()
    this.holdTimer = setTimeout(this.releasePlace, PLACE_HOLD_MS)
  }

  readonly holdOpen = (): void => {
    clearTimeout(this.holdTimer)
    if (this.now.is === 'reading' && !this.view.keepsWords) this.become({ ...this.now, held: true })
  }

  private readonly releasePlace = (): void => {
    const { now } = this
    // A list that follows a streaming reply is on its way there anyway.
    if (now.is === 'following') this.lead('end', this.list?.busy === true)
    if (now.is !== 'reading' || !now.held) return
    this.become({ ...now, held: false })
    this.go(this.offset, false)
  }

  /** On its way it moves the list by where that stood before, also when rows have come above since. */
  readonly keyboardRested = (): void => {
    if (this.now.is === 'following' && isOwnDoing(this.now)) this.lead('end', this.growth().glides)
  }

  // ---- Leaving

  /** What stands right under the header. */
  private get place(): TurnPlace | null {
    return this.layout && this.list && placeAt(this.layout, this.offset, this.list.paddingTop)
  }

  /** Null for a list that never showed itself. */
  leave(): Omit<RememberedScroll, 'tailSig'> | null {
    const { list, layout } = this
    if (this.now.is === 'coming' || !list || !layout) return null
    const isWhole = list.reachesStart && list.reachesEnd
    return {
      short: isWhole && layout.content <= this.viewport + 4,
      following: followOf(this.now).following,
      place: this.place,
    }
  }
}

/** The scroll view holds the row at its top: what comes and goes above moves the list with it. */
function offsetIn(layout: ListLayout, before: ListLayout | null, offset: number): number {
  const row = before && placeAt(before, offset, 0)
  const top = row ? layout.tops.get(row.turnId) : undefined
  return row && top !== undefined ? Math.max(0, top + row.into) : offset
}

/** The computer's copy of a message that was just sent is no new one, and neither is one that is left. */
function isNewMessage(before: DrawnList, { anchor, agent }: DrawnList): boolean {
  const { anchor: last } = before
  if (!anchor || !last || anchor.id === last.id || before.turnIds.includes(anchor.turnId)) return false
  const isEcho = !agent && !isOnComputer(last.id) && isOnComputer(anchor.id) && anchor.text === last.text
  return !isEcho
}
