// The page of an open chat: its transcript, and the search in it.
import { memo, type ReactElement, useEffect, useMemo, useRef } from 'react'
import { View } from 'react-native'
import { useConnected } from '@/features/connection/useConnection'
import { bringInFromTheSide } from '@/features/markdown/blocks/Sideways'
import { SearchHighlightContext } from '@/features/markdown/search/searchHighlight'
import { useOutgoing } from '@/features/sessions/outgoing'
import { useLiveSessionError, useReportSessionError } from '@/features/sessions/sessionErrors'
import { useConversationTurns } from '@/features/sessions/useConversation'
import { useSessionLayout } from '@/features/shell/frame/sessionLayout'
import { inParts } from '@/features/transcript/list/longTurns'
import { Transcript, type TranscriptHandle } from '@/features/transcript/list/Transcript'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { withoutDeleted } from '@/features/transcript/list/visibleTurns'
import { useDeletedMessageIds } from '@/features/transcript/menus/deletedMessages'
import { useCollapsedToolCalls } from '@/features/transcript/steps/collapsedToolCalls'
import type { TranscriptAgent } from '@/features/transcript/steps/TarnbotHeader'
import { useTranscriptActions } from '@/features/transcript/transcriptActions'
import type { Turn } from '@/tarn/conversation/types'
import { outboxTurns } from '@/tarn/outgoing/deliveredMessages'
import { space } from '@/ui/theme/theme'
import { OlderUnsearched } from '../OlderUnsearched'
import { InChatSearchBar } from '../search/InChatSearchBar'
import { leftOf, placeOfOccurrence, topOf } from '../search/occurrencePlace'
import { SEARCH_BAR_ROOM, useInChatSearch } from '../search/useInChatSearch'
import { ChatSurroundings } from './ChatSurroundings'

interface SessionTranscriptProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  busy: boolean
  /** The screen shows an error in place of what can't be read. */
  failed: boolean
  searchOpen?: boolean
  onCloseSearch?: () => void
  /** Whose chat it is, in a chat with one Tarnbot. */
  agent?: TranscriptAgent
  /** Stands in a conversation in which nothing was said yet. */
  greeting?: ReactElement
}

/** Drawn again for what happens in the chat, not for what its header or composer show. */
export const SessionTranscript = memo(function SessionTranscript(props: SessionTranscriptProps) {
  const { sessionId, projectId, worktreePath } = props
  return (
    <ChatSurroundings sessionId={sessionId} projectId={projectId} worktreePath={worktreePath}>
      <Said {...props} />
    </ChatSurroundings>
  )
})

function Said(props: SessionTranscriptProps) {
  const { sessionId, busy, failed, agent, greeting } = props
  const turns = useShownTurns(sessionId, agent !== undefined)
  const comesMore = useOlderThanHidden(sessionId, turns.length === 0)
  useReportSessionError(sessionId, useLiveSessionError(sessionId, turns, busy))
  return (
    <>
      <SearchedTranscript {...props} turns={turns} />
      {turns.length === 0 && !failed && ((!comesMore && greeting) || <TranscriptLoading key={sessionId} />)}
    </>
  )
}

/** A chat opens with its newest turns. Where its reader has hidden them all, he sees those before them. */
function useOlderThanHidden(sessionId: string, isEmpty: boolean): boolean {
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const connected = useConnected()
  const comesMore = isEmpty && hasOlder
  const firstTurnId = turns[0]?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next page is due when one has come of which nothing shows either
  useEffect(() => {
    if (comesMore && connected) loadOlder().catch(nothing)
  }, [comesMore, connected, firstTurnId, loadOlder])
  return comesMore
}

/** What was said, then what this phone has yet to hand over. */
function useShownTurns(sessionId: string, ofTarnbot: boolean) {
  const { turns } = useConversationTurns(sessionId)
  const waiting = useOutgoing(sessionId)
  const deleted = useDeletedMessageIds(sessionId)
  const [collapsed] = useCollapsedToolCalls()
  return useMemo(() => {
    const pending = outboxTurns(waiting, turns)
    const shown = withoutDeleted(pending.length > 0 ? [...turns, ...pending] : turns, deleted)
    return inParts(shown, collapsed, ofTarnbot)
  }, [turns, waiting, deleted, ofTarnbot, collapsed])
}

function SearchedTranscript(props: SessionTranscriptProps & { turns: readonly Turn[] }) {
  const { sessionId, turns, busy, agent, searchOpen = false, onCloseSearch = nothing } = props
  const { turns: loaded, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const actions = useTranscriptActions()
  const { pageTop } = useSessionLayout()
  const list = useRef<TranscriptHandle>(null)
  const search = useInChatSearch({
    conversationId: sessionId,
    turns,
    open: searchOpen,
    show: ({ turnIndex, itemId }, occurrence) =>
      list.current?.scrollToItem(turnIndex, itemId, item => {
        const place = placeOfOccurrence(item, occurrence)
        if (!place) return 0
        bringInFromTheSide(place.box, leftOf(place))
        return topOf(place) - item.getBoundingClientRect().top
      }),
  })
  return (
    <SearchHighlightContext value={search.highlight}>
      <Transcript
        ref={list}
        sessionId={sessionId}
        turns={turns}
        agent={agent}
        busy={busy}
        hasOlder={hasOlder}
        loadOlder={loadOlder}
        extraTopPadding={searchOpen ? SEARCH_BAR_ROOM : 0}
        onRetry={actions?.retry}
      />
      {searchOpen && (
        <View style={[SEARCH_PLACE, { top: pageTop }]}>
          <InChatSearchBar {...search.bar} onClose={onCloseSearch} />
          {hasOlder && search.highlight && (
            <OlderUnsearched
              key={search.bar.query}
              found={search.bar.matchCount}
              firstTurnId={loaded[0]?.id}
              loadOlder={loadOlder}
            />
          )}
        </View>
      )}
    </SearchHighlightContext>
  )
}

const nothing = () => {}
const SEARCH_PLACE = { position: 'absolute', left: space.md, right: space.md, zIndex: 1 } as const
