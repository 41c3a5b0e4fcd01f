// The scrollable list of turns in a conversation.

import { useIsFocused } from 'expo-router'
import { type ComponentRef, memo, type Ref, useImperativeHandle, useState } from 'react'
import { Keyboard, View } from 'react-native'
import { TranscriptTransitionGate } from '@/features/markdown/deferredWorkGate'
import { ChatScrollView, ChatScrollViewRow } from '@/platform/chatScroll'
import { FadeInView } from '@/platform/fadeInView'
import type { ConversationNoticeItem, Turn } from '@/tarn/conversation/conversationTypes'
import { isTurnRunning } from '@/tarn/conversation/isTurnRunning'
import { isFromUser } from '@/tarn/conversation/userMessageDisplay'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { maxContentWidths, sizes, space } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { type RetryTurn, TurnOutcomeOverlay, type TurnOverlay } from '../cards/TurnOutcomeOverlay'
import { useDeletedMessageIds } from '../menus/messagesDeletedOnThisPhone'
import { SessionErrorSheet } from '../sheets/SessionErrorSheet'
import type { TranscriptTarnbot } from '../steps/TarnbotHeader'
import { TranscriptTurn } from '../TranscriptTurn'
import {
  type ShowErrorDetails,
  TranscriptItemViewsContext,
  TranscriptOpened,
  TurnPositionContext,
} from '../transcriptContexts'
import {
  findNewestUserMessage,
  getRememberedScrollPosition,
  initialTurnRange,
  rememberSessionScroll,
  resolveOpenMode,
  tailSignature,
} from './initialTranscriptScroll'
import { OlderMessagesIndicator } from './OlderMessagesIndicator'
import { PressBlocker } from './PressBlocker'
import { prepareTurnsForDisplay } from './prepareTurns'
import { findCompleteTurn } from './splitLongTurns'
import { useAutoLoadOlderMessages } from './useAutoLoadOlderMessages'
import { useScrollController } from './useScrollController'

export interface TranscriptHandle {
  /**
   * Scrolls to a line of an item. `turnIndex` counts only visible turns. `getLineOffset` measures how far the line is
   * below the item's top edge.
   */
  scrollToItem: (
    turnIndex: number,
    itemId: string,
    getLineOffset: (item: ComponentRef<typeof View>) => number,
  ) => void
}

interface TranscriptProps {
  ref?: Ref<TranscriptHandle>
  /** Without an id, the scroll position isn't remembered. */
  sessionId?: string
  /** The visible turns, oldest first. */
  turns: readonly Turn[]
  /**
   * False if the user has hidden the last turn on this phone. The turn before it can't be retried, because for the
   * computer, it isn't the last one. Default true.
   */
  isLastTurnVisible?: boolean
  /** The Tarnbot that the user is chatting with. Absent in ordinary chats. */
  agent?: TranscriptTarnbot
  hasOlder?: boolean
  /** Rejects if the older turns can't be loaded. */
  loadOlder?: () => Promise<void>
  busy?: boolean
  /** Additional space at the top, for elements that float over the list. */
  extraTopPadding?: number
  onRetry?: RetryTurn
}

export function Transcript(props: TranscriptProps) {
  const deletedIds = useDeletedMessageIds(props.sessionId ?? '')
  const [firstTurn] = props.turns
  if (!firstTurn) return null
  // The first turn of a chat always has a time stamp. If the first turn here has none, there are older turns that
  // haven't been loaded.
  const isStartMissing = deletedIds.size === 0 && firstTurn.stampAt === undefined
  // The key resets all state when the list shows another conversation.
  return <OpenTranscript key={props.sessionId} {...props} isStartMissing={isStartMissing} />
}

/** Space between the header and the first turn, in points. It is part of `paddingTop`. */
const FIRST_TURN_GAP = 36

function OpenTranscript(props: TranscriptProps & { isStartMissing: boolean }) {
  const { ref, sessionId, turns, agent, busy = false, extraTopPadding, onRetry } = props
  const { hasOlder = false, isStartMissing, loadOlder, isLastTurnVisible = true } = props
  const olderMessages = useAutoLoadOlderMessages(hasOlder, loadOlder)
  const options = { busy, agent: agent !== undefined }
  const [openMode] = useState(() => resolveOpenMode(getRememberedScrollPosition(sessionId), turns, options))
  const focused = useIsFocused()
  const lastTurn = turns.at(-1)
  const { range, scrollController, appearing, scrollView } = useScrollController({
    ...options,
    turns,
    to: openMode.to,
    isInstant: openMode.instantShort,
    getInitialRange: to => initialTurnRange(turns, to, options),
    anchor: agent
      ? lastTurn && { id: lastTurn.id, turnId: lastTurn.id, text: '' }
      : findNewestUserMessage(turns),
    newestEntry: lastTurn,
    extraTopPadding,
    hasOlder: hasOlder || isStartMissing,
    onNearStart: olderMessages.onNearStart,
    onDragStart: olderMessages.onDragStart,
    onLeave(scrollPosition) {
      if (sessionId) rememberSessionScroll(sessionId, { ...scrollPosition, tailSig: tailSignature(turns) })
    },
  })
  const includesLastTurn = isLastTurnVisible && range.end === turns.length
  // Only prepare the turns that are rendered. Preparing a turn reads its content, which is only built at that time.
  const { turns: renderedTurns, overlays } = prepareTurnsForDisplay(
    turns.slice(range.start, range.end),
    includesLastTurn,
    useComputerTime(),
  )
  const newestTurn = includesLastTurn ? findNewestTurn(renderedTurns, overlays) : undefined
  const [error, setError] = useState<{ notice: ConversationNoticeItem; shown: boolean }>()
  const [showErrorDetails] = useState<ShowErrorDetails>(() => (notice: ConversationNoticeItem) => {
    Keyboard.dismiss()
    setError({ notice, shown: true })
  })
  const [itemViews] = useState(() => new Map<string, ComponentRef<typeof View>>())
  useImperativeHandle(ref, () => ({
    scrollToItem(index, itemId, getLineOffset) {
      const turn = turns[Math.max(0, Math.min(index, turns.length - 1))]
      if (!turn) return
      scrollController.jumpToTurnLine(turn.id, () => {
        const item = itemViews.get(itemId)
        const row = item?.parentElement
        if (!item || !row) return 0
        return item.getBoundingClientRect().top - row.getBoundingClientRect().top + getLineOffset(item)
      })
    },
  }))

  return (
    <TranscriptTransitionGate value={appearing.gate}>
      <TranscriptOpened value={appearing.opened}>
        <TranscriptItemViewsContext value={itemViews}>
          <FadeInView {...appearing.view} testID="transcript">
            <PressBlocker>
              <ChatScrollView {...scrollView}>
                {renderedTurns.map(turn => (
                  <TurnRow
                    key={turn.id}
                    turn={turn}
                    agent={agent}
                    isNewest={newestTurn !== undefined && findCompleteTurn(turn) === newestTurn}
                    overlay={overlays.get(turn.id)}
                    onError={showErrorDetails}
                    onRetry={onRetry}
                    onHeight={scrollController.setRowHeight}
                  />
                ))}
                {/* This must be the last child. The scroll view keeps its position relative to the first visible child, which should be a turn. */}
                {range.start === 0 && (
                  <OlderMessagesIndicator
                    state={olderMessages.state}
                    top={scrollView.paddingTop - FIRST_TURN_GAP}
                    onRetry={olderMessages.load}
                  />
                )}
              </ChatScrollView>
            </PressBlocker>
          </FadeInView>
        </TranscriptItemViewsContext>
      </TranscriptOpened>
      {error && (
        <SessionErrorSheet
          message={error.notice.text}
          isPresented={error.shown && focused}
          onDismiss={() => setError({ ...error, shown: false })}
        />
      )}
    </TranscriptTransitionGate>
  )
}

/**
 * Returns the turn whose buttons are shown. A turn with neither a message nor a reply has none, for example after the
 * user has compacted the conversation. The answer before it then keeps its buttons.
 */
function findNewestTurn(
  turns: readonly Turn[],
  overlays: ReadonlyMap<string, TurnOverlay>,
): Turn | undefined {
  const completeTurns = turns.map(findCompleteTurn)
  const hasContent = (turn: Turn) =>
    turn.footer || isTurnRunning(turn) || overlays.has(turn.id) || turn.items.some(isFromUser)
  return completeTurns.findLast(hasContent) ?? completeTurns.at(-1)
}

interface TurnRowProps {
  turn: Turn
  agent?: TranscriptTarnbot
  isNewest: boolean
  overlay?: TurnOverlay
  onError: ShowErrorDetails
  onRetry?: RetryTurn
  onHeight: (turnId: string, height: number, width?: number) => void
}

const TurnRow = memo(function TurnRow({ turn, agent, isNewest, overlay, ...callbacks }: TurnRowProps) {
  const { onError, onRetry, onHeight } = callbacks
  const hasRetryBelow = !!overlay && !!('stopped' in overlay ? overlay.stopped : overlay.error).retry
  return (
    <ChatScrollViewRow
      testID="transcript-turn"
      maxWidth={maxContentWidths.chat}
      onHeight={(height, width) => onHeight(turn.id, height, width)}
    >
      <RowErrorBoundary style={{ paddingHorizontal: sizes.screenPadding }}>
        <TurnPositionContext value={isNewest ? (agent ? 'newest' : 'open') : 'past'}>
          <TranscriptTurn
            turn={turn}
            agent={agent}
            onError={onError}
            hasRetryBelow={hasRetryBelow && !!onRetry}
          />
        </TurnPositionContext>
        {overlay && (
          <View style={{ paddingTop: space.md }}>
            <TurnOutcomeOverlay overlay={overlay} onError={onError} onRetry={onRetry} />
          </View>
        )}
      </RowErrorBoundary>
    </ChatScrollViewRow>
  )
})
