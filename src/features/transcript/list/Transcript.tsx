// The turns of one conversation, to read and to scroll through.

import { useIsFocused } from 'expo-router'
import { type ComponentRef, memo, type Ref, useImperativeHandle, useState } from 'react'
import { Keyboard, View } from 'react-native'
import { TranscriptTransitionGate } from '@/features/markdown/transitionGate'
import { Appearing } from '@/platform/appearing'
import { ChatRow, ChatScrollView } from '@/platform/chatScroll'
import type { NoticeItem, Turn } from '@/tarn/conversation/types'
import { RowBoundary } from '@/ui/faults/FaultRow'
import { sizes, space, widths } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { type RetryTurn, TurnOutcomeOverlay, type TurnOverlay } from '../cards/TurnOutcomeOverlay'
import { DrawnItems, type InspectError, TranscriptOpened, TurnStanding } from '../contexts'
import { useDeletedMessageIds } from '../menus/deletedMessages'
import { SessionErrorSheet } from '../sheets/SessionErrorSheet'
import type { TranscriptAgent } from '../steps/TarnbotHeader'
import { TranscriptTurn } from '../TranscriptTurn'
import { wholeTurn } from './longTurns'
import { OlderPagesMark } from './OlderPagesMark'
import {
  drawnFirst,
  newestMessage,
  rememberedScroll,
  rememberSessionScroll,
  resolveOpenMode,
  tailSignature,
} from './openWindow'
import { prepareTurnsForDisplay } from './prepareTurns'
import { Settling } from './Settling'
import { useOlderPages } from './useOlderPages'
import { usePlacement } from './usePlacement'
import { withoutDeleted } from './visibleTurns'

export interface TranscriptHandle {
  /**
   * Brings an item into view; the index counts the turns that are shown. `down` tells how far below the item's top
   * edge the line stands that matters.
   */
  scrollToItem: (turnIndex: number, itemId: string, down: (item: ComponentRef<typeof View>) => number) => void
}

interface TranscriptProps {
  ref?: Ref<TranscriptHandle>
  /** Without it nothing is remembered. */
  sessionId?: string
  /** Oldest first. */
  turns: readonly Turn[]
  /** Whose chat it is, in a chat with one Tarnbot. */
  agent?: TranscriptAgent
  hasOlder?: boolean
  /** Rejects when the older turns could not be had. */
  loadOlder?: () => Promise<void>
  busy?: boolean
  /** More room at the top, for what floats over the list there. */
  extraTopPadding?: number
  onRetry?: RetryTurn
}

export function Transcript({ turns, ...props }: TranscriptProps) {
  const deleted = useDeletedMessageIds(props.sessionId ?? '')
  const shown = withoutDeleted(turns, deleted)
  if (shown.length === 0) return null
  // Kept turns show before the computer tells that others stand above them. The first of a whole chat has a stamp.
  const isCut = deleted.size === 0 && shown[0]?.stampAt === undefined
  // Behind a turn that is hidden nothing can be tried again: the computer still has it.
  const isWhole = shown.at(-1)?.id === turns.at(-1)?.id
  // Another conversation begins anew: nothing of one may reach the other.
  return <OpenTranscript key={props.sessionId} {...props} turns={shown} isCut={isCut} isWhole={isWhole} />
}

/** Above the first turn, below the header. */
const HEAD_ROOM = 36

function OpenTranscript(props: TranscriptProps & { isCut: boolean; isWhole: boolean }) {
  const { ref, sessionId, turns, agent, busy = false, extraTopPadding, onRetry } = props
  const { hasOlder = false, isCut, loadOlder } = props
  const older = useOlderPages(hasOlder, loadOlder)
  const circumstances = { busy, agent: agent !== undefined }
  const [opening] = useState(() => resolveOpenMode(rememberedScroll(sessionId), turns, circumstances))
  const focused = useIsFocused()
  const last = turns.at(-1)
  const { range, placement, appearing, scrollView } = usePlacement({
    ...circumstances,
    turns,
    to: opening.to,
    atOnce: opening.instantShort,
    drawnFirst: to => drawnFirst(turns, to, circumstances),
    anchor: agent ? last && { id: last.id, turnId: last.id, text: '' } : newestMessage(turns),
    newest: last,
    extraTopPadding,
    hasOlder: hasOlder || isCut,
    onNearStart: older.nearStart,
    onPull: older.pulled,
    onLeave(left) {
      if (sessionId) rememberSessionScroll(sessionId, { ...left, tailSig: tailSignature(turns) })
    },
  })
  const isTail = props.isWhole && range.end === turns.length
  // Only what is drawn: turns are built when they are looked into.
  const { turns: drawn, overlays } = prepareTurnsForDisplay(
    turns.slice(range.start, range.end),
    isTail,
    useMinute(),
  )
  const newest = isTail && drawn.length > 0 ? wholeTurn(drawn.at(-1)!) : undefined
  const [error, setError] = useState<{ notice: NoticeItem; shown: boolean }>()
  const [inspect] = useState<InspectError>(() => (notice: NoticeItem) => {
    Keyboard.dismiss()
    setError({ notice, shown: true })
  })
  const [items] = useState(() => new Map<string, ComponentRef<typeof View>>())
  useImperativeHandle(ref, () => ({
    scrollToItem(index, itemId, down) {
      const turn = turns[Math.max(0, Math.min(index, turns.length - 1))]
      if (!turn) return
      placement.showTurn(turn.id, () => {
        const item = items.get(itemId)
        const row = item?.parentElement
        if (!item || !row) return 0
        return item.getBoundingClientRect().top - row.getBoundingClientRect().top + down(item)
      })
    },
  }))

  return (
    <TranscriptTransitionGate value={appearing.gate}>
      <TranscriptOpened value={appearing.opened}>
        <DrawnItems value={items}>
          <Appearing {...appearing.view} testID="transcript">
            <Settling>
              <ChatScrollView {...scrollView}>
                {drawn.map(turn => (
                  <TurnRow
                    key={turn.id}
                    turn={turn}
                    agent={agent}
                    latest={newest !== undefined && wholeTurn(turn) === newest}
                    overlay={overlays.get(turn.id)}
                    onError={inspect}
                    onRetry={onRetry}
                    onHeight={placement.rowMeasured}
                  />
                ))}
                {/* Last of all: a scroll view holds its place by the first child on the screen. */}
                {range.start === 0 && (
                  <OlderPagesMark
                    state={older.state}
                    top={scrollView.paddingTop - HEAD_ROOM}
                    onRetry={older.load}
                  />
                )}
              </ChatScrollView>
            </Settling>
          </Appearing>
        </DrawnItems>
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
  agent?: TranscriptAgent
  latest: boolean
  overlay?: TurnOverlay
  onError: InspectError
  onRetry?: RetryTurn
  onHeight: (turnId: string, height: number) => void
}

const TurnRow = memo(function TurnRow({ turn, agent, latest, overlay, ...calls }: TurnRowProps) {
  const { onError, onRetry, onHeight } = calls
  const retryOffered = !!overlay && !!('stopped' in overlay ? overlay.stopped : overlay.error).retry
  return (
    <ChatRow testID="transcript-turn" maxWidth={widths.chat} onHeight={height => onHeight(turn.id, height)}>
      <RowBoundary style={{ paddingHorizontal: sizes.screenPadding }}>
        <TurnStanding value={latest ? (agent ? 'newest' : 'open') : 'past'}>
          <TranscriptTurn
            turn={turn}
            agent={agent}
            onError={onError}
            retryOffered={retryOffered && !!onRetry}
          />
        </TurnStanding>
        {overlay && (
          <View style={{ paddingTop: space.md }}>
            <TurnOutcomeOverlay overlay={overlay} onError={onError} onRetry={onRetry} />
          </View>
        )}
      </RowBoundary>
    </ChatRow>
  )
})
