// Decides where a transcript stands and when it first shows itself. The list tells it every measure and every
// movement, and carries out its scrolls.
import { isOnComputer } from '../menus/messageRules'
import { type DrawnRows, type ListLayout, layOutRows, placeAt, rowsBetween } from './listLayout'
import type { Anchor, Destination, DrawnTurns, RememberedScroll, Side, TurnPlace } from './openWindow'
import { AT_END_DISTANCE, afterNewContent, afterScroll, FOLLOW_START, type FollowState } from './scrollRules'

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
  reveal(): void
  /** The rows don't fill the screen yet. */
  drawMore(side: Side): void
  /** So many rows more on the side that the reader nears, if any, and none outside of `near`. */
  slide(side: Side | undefined, near: DrawnTurns, count: number): void
  /** Other rows in place of all that are drawn; hidden until the next `reveal`. */
  drawAround(to: Destination): void
  /** The reader comes near the first turn that there is. */
  nearStart(): void
  followChanged(follow: FollowState): void
}

interface Arrival {
  to: Destination
  animated: boolean
}

/** After a send the message's top edge stands so far above the first row's place: right under the header. */
const ANCHOR_OFFSET = 36
/** How long the place is held while the composer grows or the app comes back. */
const PLACE_HOLD_MS = 400
const SETTLING_MS = 1500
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
  private list: DrawnList | null = null
  private readonly heights = new Map<string, number>()
  private viewport = 0
  private inset = 0
  private slack = Number.NEGATIVE_INFINITY
  private content = 0

  private offset = 0
  private follow: FollowState = FOLLOW_START
  private arrival: Arrival | null
  private revealed = false
  private revealedAt = 0
  private pressedAt = 0
  /** Whether the newest message stands under the header, with room below. Undecided until there is one. */
  private anchored: boolean | undefined
  private held: Destination | null = null
  /** Where the reader was when the list began to show him turns. */
  private left: Destination | null = null
  /** The reader moved the list last, or moves it now. */
  private byPerson = false
  private inHand = false
  private jumping = false

  private stopFrame: (() => void) | null = null
  private jumpTimer: ReturnType<typeof setTimeout> | undefined
  private holdTimer: ReturnType<typeof setTimeout> | undefined
  private readonly view: PlacementView

  constructor(view: PlacementView, to: Destination) {
    this.view = view
    this.arrival = { to, animated: false }
    if (typeof to === 'object') {
      this.anchored = false
      this.follow = { following: false, unseen: false }
    }
  }

  close(): void {
    this.stopFrame?.()
    clearTimeout(this.jumpTimer)
    clearTimeout(this.holdTimer)
  }

  // ---- What is drawn and how tall it is

  /** After every drawing that changed any of it. */
  drawn(next: DrawnList): void {
    const before = this.list
    this.list = next
    // Rows that have gone are measured anew when they come back.
    const ids = new Set(next.turnIds)
    for (const id of this.heights.keys()) if (!ids.has(id)) this.heights.delete(id)
    if (before) {
      const { following } = this.follow
      // What others say in the chat pulls nobody away who reads further up.
      if (isNewMessage(before, next)) {
        if (following || !isOnComputer(next.anchor?.id ?? '')) this.begin(next)
      } else if (this.revealed && following && !this.inHand && before.frameSize !== next.frameSize) {
        this.arrival ??= { to: 'end', animated: false }
      }
    }
    this.update()
  }

  readonly measured = ({ viewport = this.viewport, inset = this.inset }: Measures): void => {
    // A row that shrinks takes the end away for a moment, until there is free room in its place: the list, which
    // could not stand there meanwhile, goes back. A keyboard takes the end away too.
    const returns = (inset > this.inset || viewport < this.viewport) && this.standsAtEnd
    this.viewport = viewport
    this.inset = inset
    this.update()
    if (returns && !this.arrival) this.go(this.endOffset, false)
  }

  readonly rowMeasured = (turnId: string, height: number): void => {
    this.heights.set(turnId, height)
    this.update()
  }

  /** The last turn changed or another one came. */
  newContent(): void {
    this.setFollow(afterNewContent(this.follow))
  }

  private layOut(): ListLayout | null {
    return this.list && layOutRows(this.list, this.heights, this.viewport)
  }

  private update(): void {
    const layout = this.layOut()
    if (!layout || !this.list) return
    const { busy, agent, anchor } = this.list
    const end = this.endOffset
    if (this.anchored === undefined && anchor) this.anchored = !agent && (busy || !isOnComputer(anchor.id))
    this.fitSlack(layout, this.list)
    const grew = layout.content !== this.content
    const follows = this.followsGrowth(this.list)
    // For whoever holds the list the end stays where it was: what came meanwhile is followed once he lets go.
    if (!this.inHand) this.content = layout.content
    if (this.arrival) this.arrive(layout)
    // Right after the opening, formulas and pictures find their size: nobody should see that as movement.
    else if (grew && follows) this.go(this.endOffset, busy || Date.now() - this.revealedAt > SETTLING_MS)
    // Rows came above a message with free room below it. A browser that scrolls in that very frame doesn't hold
    // the place, and the message would stop short of its own.
    else if (this.restsOnEnd && Math.abs(this.endOffset - end) >= 1) this.go(this.endOffset, true)
    this.fill(layout)
  }

  /** A list at its end stays there as it grows, unless a reply has free room or its reader unfolds something. */
  private followsGrowth({ busy, agent }: DrawnList): boolean {
    if (!this.follow.following || this.inHand || this.slack > 0) return false
    if (busy || agent) return true
    const isAtEnd = !this.byPerson || this.distanceFromEnd <= AT_END_DISTANCE
    return isAtEnd && Date.now() - this.pressedAt > UNFOLDING_MS
  }

  /** So much that the list, at its end, shows the newest message right under the header. */
  private fitSlack({ tops, rowsEnd }: ListLayout, list: DrawnList): void {
    const message = list.anchor && tops.get(list.anchor.turnId)
    const used = list.paddingTop - ANCHOR_OFFSET + rowsEnd - (message ?? 0) + list.paddingBottom
    const slack = this.anchored && list.reachesEnd ? this.viewport - used : Number.NEGATIVE_INFINITY
    if (slack === this.slack) return
    this.slack = slack
    this.view.setSlack(slack)
  }

  private get endOffset(): number {
    return this.content + Math.max(this.inset, this.slack, 0) - this.viewport
  }

  readonly staysAtEnd = (): boolean =>
    this.follow.following && !this.inHand && this.distanceFromEnd <= AT_END_DISTANCE

  private get standsAtEnd(): boolean {
    return this.revealed && !this.inHand && this.distanceFromEnd < 2
  }

  /** Nobody but the list itself moved it there, or moves it there now. */
  private get restsOnEnd(): boolean {
    return this.revealed && this.follow.following && this.slack > 0 && !this.byPerson
  }

  private get distanceFromEnd(): number {
    return this.list?.reachesEnd ? this.endOffset - this.offset : Number.POSITIVE_INFINITY
  }

  /** What is far from the reader costs time on every frame, drawn or not changed at all. */
  private fill(layout: ListLayout): void {
    const { list, viewport, offset } = this
    if (!list || (this.arrival && !this.inHand)) return
    const below = layout.content - offset - viewport
    const ahead = (this.inHand ? AHEAD.moving : AHEAD.still) * viewport
    const side =
      !list.reachesStart && offset < ahead ? 'older' : !list.reachesEnd && below < ahead ? 'newer' : undefined
    const isLong = !this.inHand && Math.max(offset, below) > (KEPT + 1) * viewport
    if (side || isLong) {
      const kept = KEPT * viewport
      const count = Math.ceil((STEP * list.turnIds.length) / layout.content)
      this.view.slide(side, rowsBetween(layout, offset - kept, offset + viewport + kept), count)
    }
    if (list.reachesStart && offset <= viewport) this.view.nearStart()
  }

  // ---- Arriving

  private arrive(layout: ListLayout): void {
    const { list, arrival } = this
    if (!list || !arrival || this.stopFrame || (this.inHand && this.revealed)) return
    const y = this.offsetOf(arrival.to, layout)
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
      this.finishArrival()
    })
    if (!isLaidOut) this.stopFrame = stop
  }

  private finishArrival(): void {
    const { arrival } = this
    const layout = this.layOut()
    if (!arrival || !layout) return
    this.arrival = null
    this.go(this.offsetOf(arrival.to, layout), arrival.animated)
    if (this.revealed) return
    this.revealed = true
    this.revealedAt = Date.now()
    this.view.reveal()
  }

  /** Less than 0 where the content is too short. */
  private offsetOf(to: Destination, { tops }: ListLayout): number {
    if (to === 'end') return this.endOffset
    if (to === 'top') return 0
    const top = tops.get(to.turnId)
    return top === undefined ? this.offset : top + to.into + ('down' in to ? to.down() : 0)
  }

  private go(to: number, animated: boolean): void {
    const y = Math.max(0, to)
    this.byPerson = false
    if (!animated) this.offset = y
    this.view.scrollTo(y, animated)
  }

  /** The user sent a message, or a Tarnbot's turn began. */
  private begin({ agent, reachesEnd }: DrawnList): void {
    this.anchored = !agent
    this.held = null
    this.setFollow(FOLLOW_START)
    if (reachesEnd) this.arrival = { to: 'end', animated: this.revealed }
    else this.leap('end')
  }

  /** To rows that are not drawn yet: the list shows itself anew there. */
  private leap(to: Destination): void {
    this.arrival = { to, animated: false }
    this.revealed = false
    this.view.drawAround(to)
  }

  // ---- Movement

  readonly scrolled = (y: number): void => {
    if (this.arrival && !this.inHand) return
    const movedUp = y < this.offset - 1
    this.offset = y
    const { distanceFromEnd } = this
    if (distanceFromEnd <= AT_END_DISTANCE) this.jumping = false
    if (!this.held)
      this.setFollow(afterScroll(this.follow, { distanceFromEnd, byPerson: this.byPerson, movedUp }))
    const layout = this.layOut()
    if (layout) this.fill(layout)
  }

  readonly pressed = (): void => {
    this.pressedAt = Date.now()
  }

  /** The reader takes hold of the list, and decides from now on. */
  taken(): void {
    this.inHand = true
    this.byPerson = true
    this.held = null
    if (this.revealed) this.arrival = null
  }

  /** The list stands still again. */
  rested(): void {
    this.inHand = false
    if (this.revealed && !this.follow.following) this.arrival = null
    this.update()
  }

  readonly readingNow = (): FollowState => this.follow

  private setFollow(next: FollowState): void {
    if (next === this.follow) return
    this.follow = next
    this.view.followChanged(next)
  }

  /** To the newest words, as the button above the composer asks. */
  readonly jumpToEnd = (): void => {
    this.held = null
    this.setFollow(FOLLOW_START)
    if (!this.list?.reachesEnd) {
      this.leap('end')
      return
    }
    this.jumping = true
    this.go(this.endOffset, true)
    clearTimeout(this.jumpTimer)
    this.jumpTimer = setTimeout(() => {
      if (!this.jumping) return
      this.jumping = false
      this.go(this.endOffset, false)
    }, JUMP_MS)
  }

  /** Brings a line of a turn into view, a little above the middle. */
  showTurn(turnId: string, down: () => number): void {
    this.left ??= this.follow.following ? 'end' : this.place
    this.setFollow({ following: false, unseen: this.follow.unseen })
    this.travel({ turnId, into: -0.35 * this.viewport, down })
  }

  /** To where the reader was before he was shown a turn. Who has moved on by himself since then reads there. */
  readonly goBack = (): void => {
    const { left } = this
    this.left = null
    if (!left || this.byPerson) return
    if (left === 'end') this.setFollow(FOLLOW_START)
    this.travel(left)
  }

  private travel(to: Destination): void {
    const isDrawn = typeof to === 'object' ? this.list?.turnIds.includes(to.turnId) : this.list?.reachesEnd
    if (isDrawn) {
      this.arrival = { to, animated: this.revealed }
      this.update()
    } else this.leap(to)
  }

  // ---- Holding the place while something else moves the list

  /** Lets go after a while, unless the reader does so before. */
  readonly holdPlace = (): void => {
    this.holdOpen()
    this.holdTimer = setTimeout(this.releasePlace, PLACE_HOLD_MS)
  }

  readonly holdOpen = (): void => {
    clearTimeout(this.holdTimer)
    this.held ??= this.follow.following ? 'end' : this.place
  }

  private readonly releasePlace = (): void => {
    const { held } = this
    const layout = this.layOut()
    this.held = null
    if (!held || !layout || !this.revealed || this.arrival) return
    // A list that follows a streaming reply is on its way there anyway.
    if (held !== 'end' || !this.list?.busy) this.go(this.offsetOf(held, layout), false)
  }

  // ---- Leaving

  /** What stands right under the header. */
  private get place(): TurnPlace | null {
    const layout = this.layOut()
    return layout && this.list && placeAt(layout, this.offset, this.list.paddingTop)
  }

  /** Null for a list that never showed itself. */
  leave(): Omit<RememberedScroll, 'tailSig'> | null {
    const { list } = this
    if (!this.revealed || !list) return null
    const isWhole = list.reachesStart && list.reachesEnd
    return {
      short: isWhole && this.content <= this.viewport + 4,
      following: this.follow.following,
      place: this.place,
    }
  }
}

/** The computer's copy of a message that was just sent is no new one, and neither is one that is left. */
function isNewMessage(before: DrawnList, { anchor, agent }: DrawnList): boolean {
  const { anchor: last } = before
  if (!anchor || !last || anchor.id === last.id || before.turnIds.includes(anchor.turnId)) return false
  const isEcho = !agent && !isOnComputer(last.id) && isOnComputer(anchor.id) && anchor.text === last.text
  return !isEcho
}
