// Decides where a transcript is scrolled to, and when it first appears. The list reports all measurements and scroll
// events to this class, and carries out the scrolls that it requests.
import { isOnComputer } from '../menus/messageToRetryOrFork'
import { AT_END_DISTANCE, type FollowState } from './autoScrollState'
import type {
  HistoryDirection,
  RememberedScroll,
  ScrollAnchorMessage,
  TranscriptScrollTarget,
  TurnIdRange,
  TurnScrollOffset,
} from './initialTranscriptScroll'
import {
  calculateListLayout,
  findTurnsBetween,
  type TurnListLayout,
  type TurnListLayoutInput,
  turnOffsetAt,
} from './listLayout'
import {
  createOpeningState,
  createScrollToTargetState,
  followStateOf,
  scrollStateAfterDragEnd,
  scrollStateAfterDragStart,
  scrollStateAfterLayoutChange,
  scrollStateAfterNewContent,
  scrollStateAfterNewMessage,
  scrollStateAfterScroll,
  scrollStateAfterTargetReached,
  type TranscriptScrollState,
  wasLastScrolledByApp,
} from './scrollState'

export interface RenderedTurnList extends TurnListLayoutInput {
  /** Whether the first turn (`reachesStart`) and the last turn (`reachesEnd`) of the conversation are rendered. */
  reachesStart: boolean
  reachesEnd: boolean
  anchor: ScrollAnchorMessage | undefined
  /**
   * The heights that the header and the composer cover, for example "96 120". When they change, a list that is at its
   * end stays there.
   */
  frameSize: string
  busy: boolean
  agent: boolean
}

export interface ListMeasurements {
  viewport?: number
  /** Free space that the scroll view currently has below its content. It changes a moment after `setSlack`. */
  inset?: number
}

export interface ScrollViewOperations {
  scrollTo(y: number, animated: boolean): void
  /**
   * Sets the height of the free space below the content, into which a reply can grow. If it is negative, there is no
   * such space.
   */
  setSlack(points: number): void
  /**
   * Calls `run` when the layout that was just measured is visible, perhaps immediately. Returns a function that cancels
   * this.
   */
  whenLayoutApplied(run: () => void): () => void
  /** True if the scroll view always keeps the visible text in place by itself, as browsers do. */
  readonly hasAutomaticScrollAnchoring?: boolean
  /** True if the user wrote this message on this phone a moment ago. */
  isJustWritten(messageId: string): boolean
  reveal(): void
  /** Called when the rendered rows don't fill the screen yet. */
  renderMore(direction: HistoryDirection): void
  /**
   * After `delay` milliseconds, renders `count` more rows in the given direction, if any. Also removes all rows outside
   * of `near`.
   */
  shiftRange(direction: HistoryDirection | undefined, near: TurnIdRange, count: number, delay: number): void
  /** Replaces all rendered rows by those around the target. The list stays hidden until the next `reveal`. */
  renderAround(to: TranscriptScrollTarget): void
  /** Called when the reader comes close to the first loaded turn. */
  onNearStart(): void
  onFollowChange(follow: FollowState): void
}

/**
 * The gap between the header and the first row, in points. A message that was just sent is moved directly below the
 * header, without this gap.
 */
const ANCHOR_OFFSET = 36
/**
 * Additional space for the search bar, in points. The bar floats over the list, and must not cover the line that the
 * user jumps to.
 */
const SEARCH_OFFSET = 16
/**
 * How long the scroll position is held after the composer has grown, or after the app has returned to the foreground.
 */
const PLACE_HOLD_MS = 400
const CONTENT_SETTLING_MS = 1500
/**
 * Rows outside the screen are rendered only after this delay. Otherwise, they would slow down the appearance of the
 * list.
 */
const PRERENDER_DELAY_MS = 320
/** If content grows within this time after a press, the user has probably expanded something. */
const EXPANSION_MS = 600
/** Maximum duration of an animated jump. After that, the list moves to the target without an animation. */
const MAX_JUMP_MS = 600
/**
 * Number of screens above and below the visible area in which rows are rendered in advance. It is lower during a scroll
 * (`moving`), because rendering would make the scroll less smooth.
 */
const PRERENDERED_SCREENS = { still: 4, moving: 1 }
/** Rows that are more than this number of screens away from the reader are removed. */
const KEPT_SCREENS = 6
/** Approximate height of the rows that are rendered at once, in points. This is about the height of one turn. */
const RENDER_STEP_HEIGHT = 240

export class TranscriptScrollController {
  private state: TranscriptScrollState
  private list: RenderedTurnList | null = null
  private readonly rowHeights = new Map<string, number>()
  private readonly rowWidths = new Map<string, number>()
  /**
   * Rows whose text was wrapped again since `layout` was calculated, because their width has changed. The values are
   * their new heights divided by the previous ones.
   */
  private readonly rewrapFactors = new Map<string, number>()
  private viewport = 0
  private inset = 0
  private slack = Number.NEGATIVE_INFINITY
  /**
   * Whether the newest message is kept directly below the header, with free space for the reply. Undefined if there is
   * no message yet.
   */
  private isAnchored: boolean | undefined

  /** `layout` is the latest layout in which all rows were measured. `offset` is the scroll offset in this layout. */
  private layout: TurnListLayout | null = null
  private offset = 0
  /**
   * A scroll offset that was reported during a drag, before all rows were measured. It may refer to the previous layout
   * or to the new one.
   */
  private pendingDragOffset: number | null = null
  private endOffset = Number.POSITIVE_INFINITY
  private revealedAt = 0
  private pressedAt = 0

  private cancelPendingScroll: (() => void) | null = null
  private jumpTimer: ReturnType<typeof setTimeout> | undefined
  private holdTimer: ReturnType<typeof setTimeout> | undefined
  private readonly scrollView: ScrollViewOperations

  constructor(scrollView: ScrollViewOperations, to: TranscriptScrollTarget) {
    this.scrollView = scrollView
    this.state = createOpeningState(to)
    if (typeof to === 'object') this.isAnchored = false
  }

  dispose(): void {
    this.cancelPendingScroll?.()
    clearTimeout(this.jumpTimer)
    clearTimeout(this.holdTimer)
  }

  private setState(next: TranscriptScrollState): void {
    const before = followStateOf(this.state)
    const follow = followStateOf(next)
    this.state = next
    if (follow.following !== before.following || follow.unseen !== before.unseen)
      this.scrollView.onFollowChange(follow)
  }

  readonly getFollowState = (): FollowState => followStateOf(this.state)

  // ---- Rendered rows and their heights

  /** Must be called after each render that has changed any value in `RenderedTurnList`. */
  setRenderedList(next: RenderedTurnList): void {
    const previousList = this.list
    this.list = next
    // Delete the heights of rows that are no longer rendered. These rows are measured again when they come back.
    const renderedIds = new Set(next.turnIds)
    for (const id of this.rowHeights.keys()) {
      if (renderedIds.has(id)) continue
      this.rowHeights.delete(id)
      this.rowWidths.delete(id)
    }
    // Don't interrupt a reader who is further up, unless the new message was just written on this phone.
    const shouldScrollToMessage =
      previousList !== null &&
      isNewMessage(previousList, next) &&
      (followStateOf(this.state).following || this.scrollView.isJustWritten(next.anchor?.id ?? ''))
    if (shouldScrollToMessage) {
      this.isAnchored = !next.agent
      this.setState(scrollStateAfterNewMessage(this.state))
    }
    this.updateLayoutAndScroll(previousList?.frameSize !== next.frameSize)
  }

  readonly setMeasurements = ({ viewport = this.viewport, inset = this.inset }: ListMeasurements): void => {
    // True if the list was at its end, and the end has just been covered, for example by a keyboard. In this case,
    // scroll back to the end. A row that shrinks also causes this for a moment.
    const isEndCovered = (inset > this.inset || viewport < this.viewport) && this.distanceFromEnd < 2
    this.viewport = viewport
    this.inset = inset
    if (isEndCovered && this.state.is === 'following') this.setState(createScrollToTargetState('end', false))
    this.updateLayoutAndScroll(true)
  }

  /** `width` is only needed if the scroll view has no `hasAutomaticScrollAnchoring`. */
  readonly setRowHeight = (turnId: string, height: number, width = 0): void => {
    const { state } = this
    const previousHeight = this.rowHeights.get(turnId)
    const isRewrapped =
      state.is === 'reading' && previousHeight !== undefined && width !== this.rowWidths.get(turnId)
    this.rowHeights.set(turnId, height)
    this.rowWidths.set(turnId, width)
    // The phone was rotated. The scroll view then keeps the reader's distance from the top of the row, in points. Hold
    // the position instead, and scroll to the same text after all rows have been measured.
    if (isRewrapped) {
      const factor = height / Math.max(1, previousHeight)
      this.rewrapFactors.set(turnId, factor * (this.rewrapFactors.get(turnId) ?? 1))
      if (!state.isHeld) this.holdPlace()
    }
    this.updateLayoutAndScroll()
  }

  /** Called when the last turn has changed, or when another one was added. */
  onNewContent(): void {
    this.setState(scrollStateAfterNewContent(this.state))
  }

  private updateLayoutAndScroll(shouldSkipAnimation = false): void {
    const { list } = this
    const layout = list && calculateListLayout(list, this.rowHeights, this.viewport)
    if (!list || !layout) return
    const { busy, agent, anchor } = list
    if (this.isAnchored === undefined && anchor)
      this.isAnchored = !agent && (busy || !isOnComputer(anchor.id))
    const distanceBefore = this.distanceFromEnd
    const previousLayout = this.layout
    this.offset = adjustOffset(layout, previousLayout, this.offset, this.rewrapFactors)
    this.rewrapFactors.clear()
    this.layout = layout
    const slack = this.calculateSlackAtEnd(layout, list)
    const isSlackUnchanged = slack === this.slack
    this.slack = slack
    this.endOffset = list.reachesEnd
      ? layout.contentHeight + Math.max(this.inset, slack, 0) - this.viewport
      : Number.POSITIVE_INFINITY
    const addedBelow = this.distanceFromEnd - distanceBefore
    // The scroll view may report the new space during this call, so update all fields before it.
    if (!isSlackUnchanged) this.scrollView.setSlack(slack)
    this.setState(
      scrollStateAfterLayoutChange(this.state, {
        ...this.getAutoScrollParameters(shouldSkipAnimation),
        addedBelow: Number.isFinite(addedBelow) ? addedBelow : 0,
      }),
    )
    this.applyPendingDragOffset(layout, previousLayout)
    this.scrollToTargetWhenReady(layout)
    this.renderNearbyRows(layout)
  }

  private get areRowsMeasured(): boolean {
    return this.list?.turnIds.every(id => this.rowHeights.has(id)) === true
  }

  private get distanceFromEnd(): number {
    return this.endOffset - this.offset
  }

  private getAutoScrollParameters(shouldSkipAnimation = false) {
    const { endOffset, distanceFromEnd } = this
    const busy = this.list?.busy === true
    return {
      end: endOffset,
      distance: distanceFromEnd,
      busy,
      isExpanding: !busy && Date.now() - this.pressedAt <= EXPANSION_MS,
      // Right after the list has opened, formulas and images still change their size. Adjust the position without an
      // animation.
      animated: !shouldSkipAnimation && (busy || Date.now() - this.revealedAt > CONTENT_SETTLING_MS),
    }
  }

  /**
   * Returns the free space that is needed so that the newest message is directly below the header when the list is at
   * its end.
   */
  private calculateSlackAtEnd({ rowTops, lastRowBottom }: TurnListLayout, list: RenderedTurnList): number {
    if (!this.isAnchored || !list.reachesEnd) return Number.NEGATIVE_INFINITY
    const messageTop = list.anchor && rowTops.get(list.anchor.turnId)
    return (
      this.viewport -
      (list.paddingTop - ANCHOR_OFFSET + lastRowBottom - (messageTop ?? 0) + list.paddingBottom)
    )
  }

  /** Renders rows close to the reader, and removes distant ones, which would cost time in every frame. */
  private renderNearbyRows(layout: TurnListLayout): void {
    const { list, viewport, offset, state } = this
    const isMoving = state.is === 'inHand'
    // Don't add rows while the list is scrolling to a target. On phones, the animation would end in the wrong place if
    // rows were added above the target.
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
      // Only complete rows can be removed, not a part of a tall row. Without this check, the list would request the
      // same removal again and again.
      const canRemoveRows = keptRange.from !== first || (keptRange.to ?? last) !== last
      const count = Math.ceil((RENDER_STEP_HEIGHT * list.turnIds.length) / layout.contentHeight)
      // If the list is too short to scroll, there is empty space above its rows. Fill it immediately.
      const delay = this.endOffset < 1 ? 0 : this.revealedAt + PRERENDER_DELAY_MS - Date.now()
      if (direction || canRemoveRows) this.scrollView.shiftRange(direction, keptRange, count, delay)
    }
    if (list.reachesStart && offset <= viewport) this.scrollView.onNearStart()
  }

  // ---- Automatic scrolling

  /** Scrolls to the target as soon as all required rows are measured. */
  private scrollToTargetWhenReady(layout: TurnListLayout): void {
    const { list, state } = this
    if (!list || this.cancelPendingScroll || (state.is !== 'coming' && state.is !== 'led')) return
    const { to } = state
    if (state.is === 'led' && !this.isTargetRendered(to)) {
      this.renderListAround(to)
      return
    }
    const y = this.offsetOfTarget(to, layout)
    const needsOlderRows = y < 0 && !list.reachesStart
    if (needsOlderRows || (y + this.viewport > layout.contentHeight && !list.reachesEnd)) {
      this.scrollView.renderMore(needsOlderRows ? 'older' : 'newer')
      return
    }
    // Wait until the scroll view has added the free space. Without it, the target may be out of reach.
    if (this.inset + 1 < this.slack) return
    let isLaidOut = false
    const stop = this.scrollView.whenLayoutApplied(() => {
      isLaidOut = true
      this.cancelPendingScroll = null
      this.scrollToTargetNow()
    })
    if (!isLaidOut) this.cancelPendingScroll = stop
  }

  private isTargetRendered(scrollTarget: TranscriptScrollTarget): boolean {
    if (typeof scrollTarget === 'object') return this.layout?.rowTops.has(scrollTarget.turnId) === true
    return scrollTarget === 'top' || this.list?.reachesEnd === true
  }

  private scrollToTargetNow(): void {
    const { state, layout } = this
    if (!layout || (state.is !== 'coming' && state.is !== 'led')) return
    // The rows of the target may have been removed in the meantime.
    if (state.is === 'led' && !this.isTargetRendered(state.to)) {
      this.renderListAround(state.to)
      return
    }
    const y = Math.max(0, Math.min(this.offsetOfTarget(state.to, layout), this.endOffset))
    this.scrollToOffset(y, state.is === 'led' && state.animated)
    this.setState(scrollStateAfterTargetReached(state, { end: this.endOffset, distance: this.endOffset - y }))
    if (state.is === 'coming') {
      this.revealedAt = Date.now()
      this.scrollView.reveal()
    }
    // Usually, `onScroll` requests more rows. It isn't called if the list is already at this position or can't scroll,
    // so request them here.
    if (this.endOffset < 1 || Math.abs(this.offset - y) < 1) this.renderNearbyRows(layout)
  }

  /**
   * Returns the scroll offset that shows the target in the right position. Negative if there isn't enough content above
   * the target.
   */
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
    this.scrollView.scrollTo(y, animated)
  }

  private scrollToTarget(scrollTarget: TranscriptScrollTarget, animated = true): void {
    const isRevealed = this.state.is !== 'coming'
    // Cancel the scroll to the previous target.
    this.cancelPendingScroll?.()
    this.cancelPendingScroll = null
    this.setState(createScrollToTargetState(scrollTarget, animated, followStateOf(this.state).unseen))
    if (isRevealed) this.updateLayoutAndScroll()
    else this.renderListAround(scrollTarget)
  }

  private renderListAround(scrollTarget: TranscriptScrollTarget): void {
    this.setState(createOpeningState(scrollTarget, followStateOf(this.state)))
    // Ignore the current rows until those around the target are rendered.
    this.list = null
    this.scrollView.renderAround(scrollTarget)
  }

  // ---- Scrolling by the reader

  readonly onScroll = (y: number): void => {
    const { state, layout } = this
    if (!layout || state.is === 'coming' || (state.is === 'reading' && state.isHeld)) return
    // When rows at the end shrink, Safari briefly reports an offset that is too small. Ignore it, because the list
    // returns to its end right afterwards.
    if (state.is === 'following' && this.distanceFromEnd < 2 && this.inset + 1 < this.slack) return
    // Ignore offsets while some rows aren't measured, and offsets beyond the end that don't come from a drag. In both
    // cases, another scroll event follows.
    const isBelowEnd = state.is !== 'inHand' && y > Math.max(0, this.endOffset) + AT_END_DISTANCE
    const isMeasured = this.areRowsMeasured
    this.pendingDragOffset = state.is === 'inHand' && !isMeasured ? y : null
    if (isBelowEnd || !isMeasured) return
    const movedUp = y < this.offset - 1
    this.offset = y
    this.setState(scrollStateAfterScroll(state, this.distanceFromEnd, movedUp))
    this.renderNearbyRows(layout)
  }

  /**
   * Applies the last offset of a drag that ended before all rows were measured. The offset may refer to the previous
   * layout or to the new one. The result that is closer to the previous position is probably right.
   */
  private applyPendingDragOffset(layout: TurnListLayout, previousLayout: TurnListLayout | null): void {
    const { pendingDragOffset, offset } = this
    if (pendingDragOffset === null) return
    this.pendingDragOffset = null
    const adjustedOffset = adjustOffset(layout, previousLayout, pendingDragOffset)
    this.onScroll(
      Math.abs(adjustedOffset - offset) < Math.abs(pendingDragOffset - offset)
        ? adjustedOffset
        : pendingDragOffset,
    )
  }

  readonly onPress = (): void => {
    this.pressedAt = Date.now()
  }

  /** Called when the reader starts to drag the list. Until the drag ends, nothing else moves the list. */
  onDragStart(): void {
    this.setState(scrollStateAfterDragStart(this.state, this.distanceFromEnd))
  }

  /** Called when the list stands still after a drag. */
  onScrollEnd(): void {
    this.setState(scrollStateAfterDragEnd(this.state, this.getAutoScrollParameters()))
    this.updateLayoutAndScroll()
  }

  readonly isPinnedToEnd = (): boolean =>
    this.state.is !== 'inHand' &&
    followStateOf(this.state).following &&
    this.distanceFromEnd <= AT_END_DISTANCE

  // ---- Jumps that the reader requests

  private jumpToTarget(scrollTarget: TranscriptScrollTarget): void {
    clearTimeout(this.jumpTimer)
    this.jumpTimer = setTimeout(() => {
      this.jumpTimer = undefined
      const isAtEnd = this.distanceFromEnd <= AT_END_DISTANCE
      if (wasLastScrolledByApp(this.state) && !isAtEnd)
        this.scrollToTarget(this.state.is === 'following' ? 'end' : scrollTarget, false)
      else this.updateLayoutAndScroll()
    }, MAX_JUMP_MS)
    this.scrollToTarget(scrollTarget)
  }

  /** Jumps to the newest content. Called by the button above the composer. */
  readonly jumpToEnd = (): void => this.jumpToTarget('end')

  /** Scrolls to a line of a turn, so that the line is a little above the middle of the screen. */
  jumpToTurnLine(turnId: string, getLineOffset: () => number): void {
    const coveredHeight = (this.list?.paddingTop ?? 0) + SEARCH_OFFSET
    this.jumpToTarget({ turnId, offset: -Math.max(0.35 * this.viewport, coveredHeight), down: getLineOffset })
  }

  // ---- Holding the scroll position while something else moves the list

  /** Holds the position for a short time, or until the reader drags the list. */
  readonly holdPlace = (): void => {
    this.holdPlaceUntilReleased()
    this.holdTimer = setTimeout(this.releasePlace, PLACE_HOLD_MS)
  }

  readonly holdPlaceUntilReleased = (): void => {
    clearTimeout(this.holdTimer)
    if (this.state.is === 'reading' && !this.scrollView.hasAutomaticScrollAnchoring)
      this.setState({ ...this.state, isHeld: true })
  }

  private readonly releasePlace = (): void => {
    const { state } = this
    // While a reply is streaming, the list follows it with animations. So animate this scroll, too.
    if (state.is === 'following' && wasLastScrolledByApp(state))
      this.scrollToTarget('end', this.list?.busy === true)
    if (state.is !== 'reading' || !state.isHeld) return
    // Rows have just been added. Hold the position until their heights are known, because they may have moved the text.
    if (!this.areRowsMeasured) {
      this.holdPlace()
      return
    }
    this.setState({ ...state, isHeld: false })
    this.scrollToOffset(this.offset, false)
  }

  /**
   * Returns to the end after the keyboard has opened or closed. The keyboard may have moved the list to a wrong
   * position if rows were added in the meantime.
   */
  readonly onKeyboardSettled = (): void => {
    if (this.state.is === 'following' && wasLastScrolledByApp(this.state))
      this.scrollToTarget('end', this.getAutoScrollParameters().animated)
  }

  // ---- Closing the list

  /** The turn directly below the header, and how far the list is scrolled past its top edge. */
  private get topTurnOffset(): TurnScrollOffset | null {
    return this.layout && this.list && turnOffsetAt(this.layout, this.offset, this.list.paddingTop)
  }

  /** Returns null if the list has never appeared. */
  getScrollPositionToRemember(): Omit<RememberedScroll, 'tailSig'> | null {
    const { list, layout } = this
    if (this.state.is === 'coming' || !list || !layout) return null
    const isFullyRendered = list.reachesStart && list.reachesEnd
    return {
      short: isFullyRendered && layout.contentHeight <= this.viewport + 4,
      following: followStateOf(this.state).following,
      turnOffset: this.topTurnOffset,
    }
  }
}

/**
 * Converts a scroll offset to the new layout, in which rows above may have been added or removed. The row at the top of
 * the screen stays in place. If its text was wrapped again, the same part of the text stays there.
 */
function adjustOffset(
  layout: TurnListLayout,
  previousLayout: TurnListLayout | null,
  offset: number,
  rewrapFactors?: ReadonlyMap<string, number>,
): number {
  const row = previousLayout && turnOffsetAt(previousLayout, offset, 0)
  const top = row ? layout.rowTops.get(row.turnId) : undefined
  if (!row || top === undefined) return offset
  const factor = row.offset > 0 ? (rewrapFactors?.get(row.turnId) ?? 1) : 1
  return Math.max(0, top + row.offset * factor)
}

/**
 * Whether the newest message is really new. It may also be the computer's copy of a message that was just sent, or an
 * older message after a newer one was deleted.
 */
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
