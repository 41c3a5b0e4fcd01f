// The transcript of an open chat, and the search in its messages.
import { memo, type ReactElement, useEffect, useMemo, useRef } from 'react'
import { View } from 'react-native'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { scrollIntoViewHorizontally } from '@/features/markdown/blocks/WideContentScroll'
import { SearchHighlightContext } from '@/features/markdown/search/searchHighlight'
import { useOutgoing } from '@/features/sessions/outgoingMessages'
import { useLiveSessionError, useReportSessionError } from '@/features/sessions/sessionErrorNotices'
import { useConversationTurns } from '@/features/sessions/useConversation'
import { useSessionLayout } from '@/features/shell/frame/sessionScreenLayout'
import { removeDeletedMessages } from '@/features/transcript/list/removeDeletedMessages'
import { splitLongTurns } from '@/features/transcript/list/splitLongTurns'
import { Transcript, type TranscriptHandle } from '@/features/transcript/list/Transcript'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { useDeletedMessageIds } from '@/features/transcript/menus/messagesDeletedOnThisPhone'
import { useCollapsedToolCalls } from '@/features/transcript/steps/collapseToolCallsPreference'
import type { TranscriptTarnbot } from '@/features/transcript/steps/TarnbotHeader'
import { useTranscriptActions } from '@/features/transcript/transcriptActions'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { outboxTurns } from '@/tarn/outgoing/outboxTurns'
import { space } from '@/ui/theme/theme'
import { SearchOlderMessagesButton } from '../SearchOlderMessagesButton'
import { InChatSearchBar } from '../search/InChatSearchBar'
import {
  estimateOccurrenceXInWindow,
  estimateOccurrenceYInWindow,
  findOccurrencePosition,
} from '../search/searchOccurrencePosition'
import { IN_CHAT_SEARCH_TOP_PADDING, useInChatSearch } from '../search/useInChatSearch'
import { TranscriptProviders } from './TranscriptProviders'

interface SessionTranscriptProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  busy: boolean
  /** The screen shows an error, so an empty transcript shows neither a greeting nor a loading indicator. */
  failed: boolean
  searchOpen?: boolean
  onCloseSearch?: () => void
  /** The Tarnbot that the chat belongs to, if any. */
  agent?: TranscriptTarnbot
  /** Shown in a conversation without messages. */
  greeting?: ReactElement
}

/** Memoized, so that a change in the chat's header or composer doesn't re-render the transcript. */
export const SessionTranscript = memo(function SessionTranscript(props: SessionTranscriptProps) {
  const { sessionId, projectId, worktreePath } = props
  return (
    <TranscriptProviders sessionId={sessionId} projectId={projectId} worktreePath={worktreePath}>
      <TranscriptContent {...props} />
    </TranscriptProviders>
  )
})

function TranscriptContent(props: SessionTranscriptProps) {
  const { sessionId, busy, failed, agent, greeting } = props
  const { turns, isLastTurnVisible } = useVisibleTurns(sessionId, agent !== undefined)
  const isLoadingOlder = useLoadOlderIfAllHidden(sessionId, turns.length === 0)
  useReportSessionError(sessionId, useLiveSessionError(sessionId, turns, busy))
  return (
    <>
      <SearchableTranscript {...props} turns={turns} isLastTurnVisible={isLastTurnVisible} />
      {turns.length === 0 &&
        !failed &&
        ((!isLoadingOlder && greeting) || <TranscriptLoading key={sessionId} />)}
    </>
  )
}

/**
 * If the user has hidden all loaded turns, loads older ones until a turn is visible. Returns true while there are more
 * to load.
 */
function useLoadOlderIfAllHidden(sessionId: string, isEmpty: boolean): boolean {
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const connected = useIsComputerConnected()
  const shouldLoadOlder = isEmpty && hasOlder
  const firstTurnId = turns[0]?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed `firstTurnId` means that another page has arrived; if none of its turns is visible, the next page is due
  useEffect(() => {
    if (shouldLoadOlder && connected) loadOlder().catch(noop)
  }, [shouldLoadOlder, connected, firstTurnId, loadOlder])
  return shouldLoadOlder
}

/**
 * Returns the turns of the conversation, followed by the messages that this phone hasn't sent yet. Leaves out messages
 * that the user has deleted on this phone, and splits long turns.
 */
function useVisibleTurns(sessionId: string, isTarnbotChat: boolean) {
  const { turns } = useConversationTurns(sessionId)
  const outgoingMessages = useOutgoing(sessionId)
  const deleted = useDeletedMessageIds(sessionId)
  const [collapsed] = useCollapsedToolCalls()
  return useMemo(() => {
    const pending = outboxTurns(outgoingMessages, turns)
    const allTurns = pending.length > 0 ? [...turns, ...pending] : turns
    const visibleTurns = removeDeletedMessages(allTurns, deleted)
    return {
      turns: splitLongTurns(visibleTurns, collapsed, isTarnbotChat),
      isLastTurnVisible: visibleTurns.at(-1)?.id === allTurns.at(-1)?.id,
    }
  }, [turns, outgoingMessages, deleted, isTarnbotChat, collapsed])
}

interface SearchableTranscriptProps extends SessionTranscriptProps {
  turns: readonly Turn[]
  isLastTurnVisible: boolean
}

function SearchableTranscript(props: SearchableTranscriptProps) {
  const { sessionId, turns, isLastTurnVisible, busy, agent, searchOpen = false, onCloseSearch = noop } = props
  const { turns: loadedTurns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const actions = useTranscriptActions()
  const { pageTop } = useSessionLayout()
  const list = useRef<TranscriptHandle>(null)
  const search = useInChatSearch({
    conversationId: sessionId,
    turns,
    open: searchOpen,
    scrollToOccurrence: ({ turnIndex, itemId }, occurrence) =>
      list.current?.scrollToItem(turnIndex, itemId, item => {
        const position = findOccurrencePosition(item, occurrence)
        if (!position) return 0
        scrollIntoViewHorizontally(position.element, estimateOccurrenceXInWindow(position))
        return estimateOccurrenceYInWindow(position) - item.getBoundingClientRect().top
      }),
  })
  return (
    <SearchHighlightContext value={search.highlight}>
      <Transcript
        ref={list}
        sessionId={sessionId}
        turns={turns}
        isLastTurnVisible={isLastTurnVisible}
        agent={agent}
        busy={busy}
        hasOlder={hasOlder}
        loadOlder={loadOlder}
        extraTopPadding={searchOpen ? IN_CHAT_SEARCH_TOP_PADDING : 0}
        onRetry={actions?.retry}
      />
      {searchOpen && (
        <View style={[SEARCH_BAR_STYLE, { top: pageTop }]}>
          <InChatSearchBar {...search.bar} onClose={onCloseSearch} />
          {hasOlder && search.highlight && (
            <SearchOlderMessagesButton
              key={search.bar.query}
              resultCount={search.bar.matchCount}
              firstTurnId={loadedTurns[0]?.id}
              loadOlder={loadOlder}
            />
          )}
        </View>
      )}
    </SearchHighlightContext>
  )
}

const noop = () => {}
const SEARCH_BAR_STYLE = { position: 'absolute', left: space.md, right: space.md, zIndex: 1 } as const
