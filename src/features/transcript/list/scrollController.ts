// Decides where a transcript stands and when it first shows itself. The list tells it every measure and every
// movement, and carries out its scrolls.
import { isOnComputer } from '../menus/messageRules'
import type {
  HistoryDirection,
  RememberedScroll,
  ScrollAnchorMessage,
  TranscriptScrollTarget,
  TurnIdRange,
  TurnScrollOffset,
} from './initialScroll'
import {
  calculateListLayout,
  findTurnsBetween,
  type RenderedTurnRows,
  type TurnListLayout,
  turnOffsetAt,
} from './listLayout'
import { AT_END_DISTANCE, type FollowState } from './scrollRules'
import {
  afterTargetReached,
  createScrollToTargetState,
  followStateOf,
  openAt,
  scrollStateAfterDragEnd,
  scrollStateAfterDragStart,
  scrollStateAfterLayoutChange,
  scrollStateAfterNewContent,
  scrollStateAfterNewMessage,
  scrollStateAfterScroll,
  type TranscriptScrollState,
  wasLastScrolledByApp,
} from './scrollState'

/** What is drawn right now. */
export interface RenderedTurnList extends RenderedTurnRows {
  /** Whether the first or last turn of the conversation is among them. */
  reachesStart: boolean
  reachesEnd: boolean
  anchor: ScrollAnchorMessage | undefined
  /** What the frame takes of the screen: a list at its end stays there when this changes. */
  frameSize: string
  busy: boolean
  agent: boolean
}

export interface ListMeasurements {
  viewport?: number
  /** Room below the content that the scroll view keeps for now. */
  inset?: number
}

export interface ScrollViewOperations {
  scrollTo(y: number, animated: boolean): void
  /** Free room under the content, into which a reply grows. Less than 0: none. */
  setSlack(points: number): void
  /** Calls back once the measures that were just told are on the display, which may be at once. */
  whenLaidOut(run: () => void): () => void
  /** Nothing but a hand or the placement leads it away from the words that are read. */
  readonly keepsScrollPosition?: boolean
  /** The reader has written this message himself, and just now. */
  isJustWritten(messageId: string): boolean
  reveal(): void
  /** The rows don't fill the screen yet. */
  renderMore(direction: HistoryDirection): void
  /** After `delay`, so many rows more on the side that the reader nears, if any, and none outside of `near`. */
  shiftRange(direction: HistoryDirection | undefined, near: TurnIdRange, count: number, delay: number): void
  /** Other rows in place of all that are drawn; hidden until the next `reveal`. */
  renderAround(to: TranscriptScrollTarget): void
  /** The reader comes near the first turn that there is. */
  onNearStart(): void
  onFollowChange(follow: FollowState): void
}

/** After a send the message's top edge stands so far above the first row's place: right under the header. */
const ANCHOR_OFFSET = 36
/** What floats over the list while it is searched may reach so far below the first row's place. */
const SEARCH_OFFSET = 16
/** How long the place is held while the composer grows or the app comes back. */
const PLACE_HOLD_MS = 400
const CONTENT_SETTLING_MS = 1500
/** From the list's first sight to the first rows out of sight, so that they don't hold it up. */
const PRERENDER_DELAY_MS = 320
/** What grows so soon after a press was unfolded by it. */
const EXPANSION_MS = 600
/** A jump that takes longer is finished at once. */
const MAX_JUMP_MS = 600
/**
 * How far rows are drawn ahead of the reader, in screens: far while the list stands still, so that a pull finds
 * them there and no frame of it is spent on drawing.
 */
const PRERENDERED_SCREENS = { still: 4, moving: 1 }
/** How far rows are kept. */
const KEPT_SCREENS = 6
/** About as much is drawn at a time, in points: one turn of a chat, or a few lines of a room. */
const RENDER_STEP_HEIGHT = 240

export class TranscriptScrollController {
  private state: TranscriptScrollState
  private list: RenderedTurnList | null = null
  private readonly rowHeights = new Map<string, number>()
  private viewport = 0
  private inset = 0
  private slack = Number.NEGATIVE_INFINITY
  /** Whether the newest message stands under the header, with room below. Undecided until there is one. */
  private isAnchored: boolean | undefined

  /** The last time when every row was measured, and how far the list was scrolled in it. */
  private layout: TurnListLayout | null = null
  private offset = 0
  /** Told by a finger while rows waited to be measured, which may stand above that or not yet. */
  private unmeasuredOffset: number | null = null
  /** How far that is at the end. */
  private endOffset = Number.POSITIVE_INFINITY
  private revealedAt = 0
  private pressedAt = 0

  private cancelArrival: (() => void) | null = null
  private jumpTimer: ReturnType<typeof setTimeout> | undefined
  private holdTimer: ReturnType<typeof setTimeout> | undefined
  private readonly host: ScrollViewOperations

  constructor(host: ScrollViewOperations, to: TranscriptScrollTarget) {
    this.host = host
    this.state = openAt(to)
    if (typeof to === 'object') this.isAnchored = false
  }

  dispose(): void {
    this.cancelArrival?.()
    clearTimeout(this.jumpTimer)
    clearTimeout(this.holdTimer)
  }

  private setState(next: TranscriptScrollState): void {
    const before = followStateOf(this.state)
    const follow = followStateOf(next)
    this.state = next
    if (follow.following !== before.following || follow.unseen !== before.unseen)
      this.host.onFollowChange(follow)
  }

  readonly getFollowState = (): FollowState => followStateOf(this.state)

  // ---- What is drawn and how tall it is

  /** After every drawing that changed any of it. */
  setRenderedList(next: RenderedTurnList): void {
    const previousList = this.list
    this.list = next
    // Rows that have gone are measured anew when they come back.
    const renderedIds = new Set(next.turnIds)
    for (const id of this.rowHeights.keys()) if (!renderedIds.has(id)) this.rowHeights.delete(id)
    // What others say in the chat pulls nobody away who reads further up, nor does what waited and leaves by itself.
    const shouldScrollToMessage =
      previousList !== null &&
      isNewMessage(previousList, next) &&
      (followStateOf(this.state).following || this.host.isJustWritten(next.anchor?.id ?? ''))
    if (shouldScrollToMessage) {
      this.isAnchored = !next.agent
      this.setState(scrollStateAfterNewMessage(this.state))
    }
    this.updateLayout(previousList?.frameSize !== next.frameSize)
  }

  readonly setMeasures = ({ viewport = this.viewport, inset = this.inset }: ListMeasurements): void => {
    // A row that shrinks takes the end away for a moment, until there is free room in its place: the list, which
    // could not stand there meanwhile, goes back. A keyboard takes the end away too.
    const isEndCovered = (inset > this.inset || viewport < this.viewport) && this.distanceFromEnd < 2
    this.viewport = viewport
    this.inset = inset
    if (isEndCovered && this.state.is === 'following') this.setState(createScrollToTargetState('end', false))
    this.updateLayout(true)
  }

  readonly setRowHeight = (turnId: string, height: number): void => {
    this.rowHeights.set(turnId, height)
    this.updateLayout()
  }

  /** The last turn changed or another one came. */
  markUnseenContent(): void {
    this.setState(scrollStateAfterNewContent(this.state))
  }

  private updateLayout(isInstant = false): void {
    const { list } = this
    const layout = list && calculateListLayout(list, this.rowHeights, this.viewport)
    if (!list || !layout) return
    const { busy, agent, anchor } = list
    if (this.isAnchored === undefined && anchor)
      this.isAnchored = !agent && (busy || !isOnComputer(anchor.id))
    const distanceBefore = this.distanceFromEnd
    const previousLayout = this.layout
    this.offset = adjustOffset(layout, previousLayout, this.offset)
    this.layout = layout
    const slack = this.calculateBottomSpace(layout, list)
    const isSlackUnchanged = slack === this.slack
    this.slack = slack
    this.endOffset = list.reachesEnd
      ? layout.contentHeight + Math.max(this.inset, slack, 0) - this.viewport
      : Number.POSITIVE_INFINITY
    const addedBelow = this.distanceFromEnd - distanceBefore
    // The scroll view may tell of it before this returns.
    if (!isSlackUnchanged) this.host.setSlack(slack)
    this.setState(
      scrollStateAfterLayoutChange(this.state, {
        ...this.getLayoutChange(isInstant),
        addedBelow: Number.isFinite(addedBelow) ? addedBelow : 0,
      }),
    )
    this.applyPendingDragOffset(layout, previousLayout)
    this.scrollToTargetWhenReady(layout)
    this.renderNearbyRows(layout)
  }

  private get distanceFromEnd(): number {
    return this.endOffset - this.offset
  }

  private getLayoutChange(isInstant = false) {
    const { endOffset, distanceFromEnd } = this
    const busy = this.list?.busy === true
    return {
      end: endOffset,
      distance: distanceFromEnd,
      busy,
      isExpanding: !busy && Date.now() - this.pressedAt <= EXPANSION_MS,
      // Right after the opening, formulas and pictures find their size: nobody should see that as movement.
      animated: !isInstant && (busy || Date.now() - this.revealedAt > CONTENT_SETTLING_MS),
    }
  }

  /** So much that the list, at its end, shows the newest message right under the header. */
  private calculateBottomSpace({ rowTops, lastRowBottom }: TurnListLayout, list: RenderedTurnList): number {
    if (!this.isAnchored || !list.reachesEnd) return Number.NEGATIVE_INFINITY
    const messageTop = list.anchor && rowTops.get(list.anchor.turnId)
    return (
      this.viewport -
      (list.paddingTop - ANCHOR_OFFSET + lastRowBottom - (messageTop ?? 0) + list.paddingBottom)
    )
  }

  /** What is far from the reader costs time on every frame, drawn or not changed at all. */
  private renderNearbyRows(layout: TurnListLayout): void {
    const { list, viewport, offset, state } = this
    const isMoving = state.is === 'inHand'
    // Phones don't glide on to the same row when others come above it.
    const isScrollingToTarget =
      state.is === 'coming' || state.is === 'led' || (this.jumpTimer !== undefined && !isMoving)
    if (!list || isScrollingToTarget) return
    const heightBelow = layout.contentHeight - offset - viewport
    const prerenderedHeight = (isMoving ? PRERENDERED_SCREENS.moving : PRERENDERED_SCREENS.still) * viewport
    const direction =
      !list.reachesStart && offset < prerenderedHeight
        ? 'older'
        : !list.reachesEnd && heightBelow < prerenderedHeight
          ? 'newer'
          : undefined
    const hasDistantRows = !isMoving && Math.max(offset, heightBelow) > (KEPT_SCREENS + 1) * viewport
    if (direction || hasDistantRows) {
      const keptHeight = KEPT_SCREENS * viewport
      const keptRange = findTurnsBetween(layout, offset - keptHeight, offset + viewport + keptHeight)
      const [first, last] = [list.turnIds[0], list.turnIds.at(-1)]
      // What is far may belong to one tall row: asked to leave it out, the list would be drawn again without end.
      const canRemoveRows = keptRange.from !== first || (keptRange.to ?? last) !== last
      const count = Math.ceil((RENDER_STEP_HEIGHT * list.turnIds.length) / layout.contentHeight)
      // A list that can't move yet has bare room above its rows.
      const delay = this.endOffset < 1 ? 0 : this.revealedAt + PRERENDER_DELAY_MS - Date.now()
      if (direction || canRemoveRows) this.host.shiftRange(direction, keptRange, count, delay)
    }
    if (list.reachesStart && offset <= viewport) this.host.onNearStart()
  }

  // ---- The list moves by itself

  /** Once all is measured that it takes. */
  private scrollToTargetWhenReady(layout: TurnListLayout): void {
    const { list, state } = this
    if (!list || this.cancelArrival || (state.is !== 'coming' && state.is !== 'led')) return
    const { to } = state
    if (state.is === 'led' && !this.isTargetRendered(to)) {
      this.hideListAndRenderAround(to)
      return
    }
    const y = this.offsetOfTarget(to, layout)
    const needsOlderRows = y < 0 && !list.reachesStart
    if (needsOlderRows || (y + this.viewport > layout.contentHeight && !list.reachesEnd)) {
      this.host.renderMore(needsOlderRows ? 'older' : 'newer')
      return
    }
    if (this.inset + 1 < this.slack) return
    let isLaidOut = false
    const stop = this.host.whenLaidOut(() => {
      isLaidOut = true
      this.cancelArrival = null
      this.completeScrollToTarget()
    })
    if (!isLaidOut) this.cancelArrival = stop
  }

  private isTargetRendered(scrollTarget: TranscriptScrollTarget): boolean {
    if (typeof scrollTarget === 'object') return this.layout?.rowTops.has(scrollTarget.turnId) === true
    return scrollTarget === 'top' || this.list?.reachesEnd === true
  }

  private completeScrollToTarget(): void {
    const { state, layout } = this
    if (!layout || (state.is !== 'coming' && state.is !== 'led')) return
    // Its rows may have gone since.
    if (state.is === 'led' && !this.isTargetRendered(state.to)) {
      this.hideListAndRenderAround(state.to)
      return
    }
    const y = Math.max(0, Math.min(this.offsetOfTarget(state.to, layout), this.endOffset))
    this.scrollToOffset(y, state.is === 'led' && state.animated)
    this.setState(afterTargetReached(state, { end: this.endOffset, distance: this.endOffset - y }))
    if (state.is === 'coming') {
      this.revealedAt = Date.now()
      this.host.reveal()
    }
    // A scroll view that stood there already, but for a rounding, tells nothing that would ask for more rows, and
    // neither does one that can't move.
    if (this.endOffset < 1 || Math.abs(this.offset - y) < 1) this.renderNearbyRows(layout)
  }

  /** Less than 0 where the content is too short. */
  private offsetOfTarget(scrollTarget: TranscriptScrollTarget, { rowTops }: TurnListLayout): number {
    if (scrollTarget === 'end') return this.endOffset
    if (scrollTarget === 'top') return 0
    const top = rowTops.get(scrollTarget.turnId)
    return top === undefined
      ? this.offset
      : top + scrollTarget.offset + ('down' in scrollTarget ? scrollTarget.down() : 0)
  }

  private scrollToOffset(y: number, animated: boolean): void {
    if (!animated) this.offset = y
    this.host.scrollTo(y, animated)
  }

  private scrollToTarget(scrollTarget: TranscriptScrollTarget, animated = true): void {
    const isRevealed = this.state.is !== 'coming'
    // It was on its way somewhere else.
    this.cancelArrival?.()
    this.cancelArrival = null
    this.setState(createScrollToTargetState(scrollTarget, animated, followStateOf(this.state).unseen))
    if (isRevealed) this.updateLayout()
    else this.hideListAndRenderAround(scrollTarget)
  }

  private hideListAndRenderAround(scrollTarget: TranscriptScrollTarget): void {
    this.setState(openAt(scrollTarget, followStateOf(this.state)))
    // What is drawn until then is none of it.
    this.list = null
    this.host.renderAround(scrollTarget)
  }

  // ---- The reader moves it

  readonly onScroll = (y: number): void => {
    const { state, layout } = this
    if (!layout || state.is === 'coming' || (state.is === 'reading' && state.isHeld)) return
    // Safari tells first where rows that grew shorter have left it. With the room in their place, the list goes back.
    if (state.is === 'following' && this.distanceFromEnd < 2 && this.inset + 1 < this.slack) return
    // Where that is can't be told while rows wait to be measured, as after a phone was turned: but by a finger, no list
    // gets beyond its end. Another scroll follows.
    const isBelowEnd = state.is !== 'inHand' && y > Math.max(0, this.endOffset) + AT_END_DISTANCE
    const isMeasured = this.list?.turnIds.every(id => this.rowHeights.has(id))
    this.unmeasuredOffset = state.is === 'inHand' && !isMeasured ? y : null
    if (isBelowEnd || !isMeasured) return
    const movedUp = y < this.offset - 1
    this.offset = y
    this.setState(scrollStateAfterScroll(state, this.distanceFromEnd, movedUp))
    this.renderNearbyRows(layout)
  }

  /** No other scroll follows where the finger has stopped. It was nearer to where it had been before. */
  private applyPendingDragOffset(layout: TurnListLayout, previousLayout: TurnListLayout | null): void {
    const { unmeasuredOffset, offset } = this
    if (unmeasuredOffset === null) return
    this.unmeasuredOffset = null
    const adjustedOffset = adjustOffset(layout, previousLayout, unmeasuredOffset)
    this.onScroll(
      Math.abs(adjustedOffset - offset) < Math.abs(unmeasuredOffset - offset)
        ? adjustedOffset
        : unmeasuredOffset,
    )
  }

  readonly onPress = (): void => {
    this.pressedAt = Date.now()
  }

  /** The reader takes hold of the list, and decides from now on. */
  onDragStart(): void {
    this.setState(scrollStateAfterDragStart(this.state, this.distanceFromEnd))
  }

  /** The list stands still again. */
  onScrollEnd(): void {
    this.setState(scrollStateAfterDragEnd(this.state, this.getLayoutChange()))
    this.updateLayout()
  }

  readonly isStayingAtEnd = (): boolean =>
    this.state.is !== 'inHand' &&
    followStateOf(this.state).following &&
    this.distanceFromEnd <= AT_END_DISTANCE

  // ---- He asks to be led

  private jumpToTarget(scrollTarget: TranscriptScrollTarget): void {
    clearTimeout(this.jumpTimer)
    this.jumpTimer = setTimeout(() => {
      this.jumpTimer = undefined
      const isAtEnd = this.distanceFromEnd <= AT_END_DISTANCE
      if (wasLastScrolledByApp(this.state) && !isAtEnd)
        this.scrollToTarget(this.state.is === 'following' ? 'end' : scrollTarget, false)
      else this.updateLayout()
    }, MAX_JUMP_MS)
    this.scrollToTarget(scrollTarget)
  }

  /** To the newest words, as the button above the composer asks. */
  readonly jumpToEnd = (): void => this.jumpToTarget('end')

  /** Brings a line of a turn into view, a little above the middle. */
  jumpToTurnLine(turnId: string, getLineOffset: () => number): void {
    const coveredHeight = (this.list?.paddingTop ?? 0) + SEARCH_OFFSET
    this.jumpToTarget({ turnId, offset: -Math.max(0.35 * this.viewport, coveredHeight), down: getLineOffset })
  }

  // ---- Holding the place while something else moves the list

  /** Lets go after a while, unless the reader does so before. */
  readonly holdPlace = (): void => {
    this.holdPlaceUntilReleased()
    this.holdTimer = setTimeout(this.releasePlace, PLACE_HOLD_MS)
  }

  readonly holdPlaceUntilReleased = (): void => {
    clearTimeout(this.holdTimer)
    if (this.state.is === 'reading' && !this.host.keepsScrollPosition)
      this.setState({ ...this.state, isHeld: true })
  }

  private readonly releasePlace = (): void => {
    const { state } = this
    // A list that follows a streaming reply is on its way there anyway.
    if (state.is === 'following') this.scrollToTarget('end', this.list?.busy === true)
    if (state.is !== 'reading' || !state.isHeld) return
    this.setState({ ...state, isHeld: false })
    this.scrollToOffset(this.offset, false)
  }

  /** On its way it moves the list by where that stood before, also when rows have come above since. */
  readonly onKeyboardSettled = (): void => {
    if (this.state.is === 'following' && wasLastScrolledByApp(this.state))
      this.scrollToTarget('end', this.getLayoutChange().animated)
  }

  // ---- Leaving

  /** What stands right under the header. */
  private get topTurnOffset(): TurnScrollOffset | null {
    return this.layout && this.list && turnOffsetAt(this.layout, this.offset, this.list.paddingTop)
  }

  /** Null for a list that never showed itself. */
  getScrollPositionToRemember(): Omit<RememberedScroll, 'tailSig'> | null {
    const { list, layout } = this
    if (this.state.is === 'coming' || !list || !layout) return null
    const isFullyRendered = list.reachesStart && list.reachesEnd
    return {
      short: isFullyRendered && layout.contentHeight <= this.viewport + 4,
      following: followStateOf(this.state).following,
      place: this.topTurnOffset,
    }
  }
}

/** The scroll view holds the row at its top: what comes and goes above moves the list with it. */
function adjustOffset(layout: TurnListLayout, previousLayout: TurnListLayout | null, offset: number): number {
  const row = previousLayout && turnOffsetAt(previousLayout, offset, 0)
  const top = row ? layout.rowTops.get(row.turnId) : undefined
  return row && top !== undefined ? Math.max(0, top + row.offset) : offset
}

/** The computer's copy of a message that was just sent is no new one, and neither is one that is left. */
function isNewMessage(previousList: RenderedTurnList, { anchor, agent }: RenderedTurnList): boolean {
  const { anchor: previousAnchor } = previousList
  if (
    !anchor ||
    !previousAnchor ||
    anchor.id === previousAnchor.id ||
    previousList.turnIds.includes(anchor.turnId)
  )
    return false
  const isComputersCopy =
    !agent &&
    !isOnComputer(previousAnchor.id) &&
    isOnComputer(anchor.id) &&
    anchor.text === previousAnchor.text
  return !isComputersCopy
}
