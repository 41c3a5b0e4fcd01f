// The turns of one conversation, to read and to scroll through.

import { useIsFocused } from 'expo-router'
import { type ComponentRef, memo, type Ref, useImperativeHandle, useState } from 'react'
import { Keyboard, View } from 'react-native'
import { TranscriptTransitionGate } from '@/features/markdown/transitionGate'
import { ChatRow, ChatScrollView } from '@/platform/chatScroll'
import { FadeInView } from '@/platform/fadeInView'
import type { ConversationNoticeItem, Turn } from '@/tarn/conversation/types'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { sizes, space, widths } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { type RetryTurn, TurnOutcomeOverlay, type TurnOverlay } from '../cards/TurnOutcomeOverlay'
import {
  type ShowErrorDetails,
  TranscriptItemViewsContext,
  TranscriptOpened,
  TurnRecencyContext,
} from '../contexts'
import { useDeletedMessageIds } from '../menus/deletedMessages'
import { SessionErrorSheet } from '../sheets/SessionErrorSheet'
import type { TranscriptTarnbot } from '../steps/TarnbotHeader'
import { TranscriptTurn } from '../TranscriptTurn'
import {
  findNewestUserMessage,
  getRememberedScrollPosition,
  initialTurnRange,
  rememberSessionScroll,
  resolveOpenMode,
  tailSignature,
} from './initialScroll'
import { OlderMessagesIndicator } from './OlderMessagesIndicator'
import { PressBlocker } from './PressBlocker'
import { prepareTurnsForDisplay } from './prepareTurns'
import { removeDeletedMessages } from './removeDeletedMessages'
import { findCompleteTurn } from './splitLongTurns'
import { useLoadOlderMessages } from './useLoadOlderMessages'
import { useScrollController } from './useScrollController'

export interface TranscriptHandle {
  /**
   * Brings an item into view; the index counts the turns that are shown. `getLineOffset` tells how far below the item's top
   * edge the line stands that matters.
   */
  scrollToItem: (
    turnIndex: number,
    itemId: string,
    getLineOffset: (item: ComponentRef<typeof View>) => number,
  ) => void
}

interface TranscriptProps {
  ref?: Ref<TranscriptHandle>
  /** Without it nothing is remembered. */
  sessionId?: string
  /** Oldest first. */
  turns: readonly Turn[]
  /** Whose chat it is, in a chat with one Tarnbot. */
  agent?: TranscriptTarnbot
  hasOlder?: boolean
  /** Rejects when the older turns could not be had. */
  loadOlder?: () => Promise<void>
  busy?: boolean
  /** More room at the top, for what floats over the list there. */
  extraTopPadding?: number
  onRetry?: RetryTurn
}

export function Transcript({ turns, ...props }: TranscriptProps) {
  const deletedIds = useDeletedMessageIds(props.sessionId ?? '')
  const visibleTurns = removeDeletedMessages(turns, deletedIds)
  if (visibleTurns.length === 0) return null
  // Kept turns show before the computer tells that others stand above them. The first of a whole chat has a stamp.
  const isStartMissing = deletedIds.size === 0 && visibleTurns[0]?.stampAt === undefined
  // Behind a turn that is hidden nothing can be tried again: the computer still has it.
  const isLastTurnVisible = visibleTurns.at(-1)?.id === turns.at(-1)?.id
  // Another conversation begins anew: nothing of one may reach the other.
  return (
    <OpenTranscript
      key={props.sessionId}
      {...props}
      turns={visibleTurns}
      isStartMissing={isStartMissing}
      isLastTurnVisible={isLastTurnVisible}
    />
  )
}

/** Above the first turn, below the header. */
const HEADER_GAP = 36

function OpenTranscript(props: TranscriptProps & { isStartMissing: boolean; isLastTurnVisible: boolean }) {
  const { ref, sessionId, turns, agent, busy = false, extraTopPadding, onRetry } = props
  const { hasOlder = false, isStartMissing, loadOlder } = props
  const olderPages = useLoadOlderMessages(hasOlder, loadOlder)
  const options = { busy, agent: agent !== undefined }
  const [openMode] = useState(() => resolveOpenMode(getRememberedScrollPosition(sessionId), turns, options))
  const focused = useIsFocused()
  const lastTurn = turns.at(-1)
  const { range, placement, appearing, scrollView } = useScrollController({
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
    onNearStart: olderPages.onNearStart,
    onDragStart: olderPages.onDragStart,
    onLeave(left) {
      if (sessionId) rememberSessionScroll(sessionId, { ...left, tailSig: tailSignature(turns) })
    },
  })
  const includesLastTurn = props.isLastTurnVisible && range.end === turns.length
  // Only what is drawn: turns are built when they are looked into.
  const { turns: renderedTurns, overlays } = prepareTurnsForDisplay(
    turns.slice(range.start, range.end),
    includesLastTurn,
    useComputerTime(),
  )
  const newest =
    includesLastTurn && renderedTurns.length > 0 ? findCompleteTurn(renderedTurns.at(-1)!) : undefined
  const [error, setError] = useState<{ notice: ConversationNoticeItem; shown: boolean }>()
  const [inspect] = useState<ShowErrorDetails>(() => (notice: ConversationNoticeItem) => {
    Keyboard.dismiss()
    setError({ notice, shown: true })
  })
  const [itemViews] = useState(() => new Map<string, ComponentRef<typeof View>>())
  useImperativeHandle(ref, () => ({
    scrollToItem(index, itemId, getLineOffset) {
      const turn = turns[Math.max(0, Math.min(index, turns.length - 1))]
      if (!turn) return
      placement.jumpToTurnLine(turn.id, () => {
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
                    isNewest={newest !== undefined && findCompleteTurn(turn) === newest}
                    overlay={overlays.get(turn.id)}
                    onError={inspect}
                    onRetry={onRetry}
                    onHeight={placement.setRowHeight}
                  />
                ))}
                {/* Last of all: a scroll view holds its place by the first child on the screen. */}
                {range.start === 0 && (
                  <OlderMessagesIndicator
                    state={olderPages.state}
                    top={scrollView.paddingTop - HEADER_GAP}
                    onRetry={olderPages.load}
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

interface TurnRowProps {
  turn: Turn
  agent?: TranscriptTarnbot
  isNewest: boolean
  overlay?: TurnOverlay
  onError: ShowErrorDetails
  onRetry?: RetryTurn
  onHeight: (turnId: string, height: number) => void
}

const TurnRow = memo(function TurnRow({ turn, agent, isNewest, overlay, ...calls }: TurnRowProps) {
  const { onError, onRetry, onHeight } = calls
  const hasRetryBelow = !!overlay && !!('stopped' in overlay ? overlay.stopped : overlay.error).retry
  return (
    <ChatRow testID="transcript-turn" maxWidth={widths.chat} onHeight={height => onHeight(turn.id, height)}>
      <RowErrorBoundary style={{ paddingHorizontal: sizes.screenPadding }}>
        <TurnRecencyContext value={isNewest ? (agent ? 'newest' : 'open') : 'past'}>
          <TranscriptTurn
            turn={turn}
            agent={agent}
            onError={onError}
            hasRetryBelow={hasRetryBelow && !!onRetry}
          />
        </TurnRecencyContext>
        {overlay && (
          <View style={{ paddingTop: space.md }}>
            <TurnOutcomeOverlay overlay={overlay} onError={onError} onRetry={onRetry} />
          </View>
        )}
      </RowErrorBoundary>
    </ChatRow>
  )
})
