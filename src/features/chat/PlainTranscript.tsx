// Provisional: what was said in a chat, as it streams, until the real list takes its place.
import { useState } from 'react'
import { FlatList, View } from 'react-native'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { TurnOutcomeOverlay, type TurnOverlay } from '@/features/transcript/cards/TurnOutcomeOverlay'
import { prepareTurnsForDisplay } from '@/features/transcript/list/prepareTurns'
import { SessionErrorSheet } from '@/features/transcript/sheets/SessionErrorSheet'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import type { NoticeItem, Turn } from '@/tarn/conversation/types'
import { useStableCallback } from '@/ui/useStableCallback'
import { useTranscriptActions } from './transcriptActions'

/**
 * Draws the turns as an inverted list, which starts at the newest turn and asks for older ones
 * when its far end is reached. `prepareTurnsForDisplay` yields both the turns to draw and a map of
 * overlays by turn id, from which each row gets its own. A notice tapped in the turn or in its
 * overlay ends up in the row's error sheet.
 */
interface PlainTranscriptProps {
  turns: readonly Turn[]
  hasOlder: boolean
  loadOlder: () => Promise<void>
}

export function PlainTranscript({ turns, hasOlder, loadOlder }: PlainTranscriptProps) {
  const { pageTop, bottom } = useSessionInsets()
  const { turns: shown, overlays } = prepareTurnsForDisplay([...turns])
  // Inverted means that index 0 is drawn at the bottom: turns a, b, c become c, b, a, and c counts
  // as the latest. The paddings swap as well, so `pageTop` has to be the bottom padding.
  return (
    <FlatList
      inverted
      style={{ flex: 1 }}
      contentContainerStyle={{ paddingBottom: pageTop, paddingTop: bottom }}
      data={shown.toReversed()}
      keyExtractor={({ id }) => id}
      renderItem={({ item, index }) => (
        <PlainRow turn={item} overlay={overlays.get(item.id)} latest={index === 0} />
      )}
      onEndReached={hasOlder ? () => void loadOlder() : undefined}
    />
  )
}

function PlainRow({ turn, overlay, latest }: { turn: Turn; overlay?: TurnOverlay; latest: boolean }) {
  const actions = useTranscriptActions()
  const [error, setError] = useState<NoticeItem>()
  // Kept apart from `error`, because dismissing only clears this flag: the sheet stays mounted
  // with its message, and the same notice can open it again.
  const [explains, setExplains] = useState(false)
  const explain = useStableCallback((notice: NoticeItem) => {
    setError(notice)
    setExplains(true)
  })
  return (
    <View>
      <TranscriptTurn turn={turn} latest={latest} retryOffered={overlay !== undefined} onError={explain} />
      <TurnOutcomeOverlay overlay={overlay} onError={explain} onRetry={actions?.retry} />
      {error && (
        <SessionErrorSheet message={error.text} isPresented={explains} onDismiss={() => setExplains(false)} />
      )}
    </View>
  )
}
