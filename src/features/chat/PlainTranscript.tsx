// Provisional: what was said in a chat, as it streams, until the real list takes its place.
import { FlatList } from 'react-native'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import type { Turn } from '@/tarn/conversation/types'
import { space } from '@/ui/theme/theme'

interface PlainTranscriptProps {
  turns: readonly Turn[]
  hasOlder: boolean
  loadOlder: () => Promise<void>
}

export function PlainTranscript({ turns, hasOlder, loadOlder }: PlainTranscriptProps) {
  const { pageTop, bottom } = useSessionInsets()
  return (
    <FlatList
      inverted
      style={{ flex: 1 }}
      contentContainerStyle={{ paddingHorizontal: space.lg, paddingBottom: pageTop, paddingTop: bottom }}
      data={turns.toReversed()}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => (
        <TranscriptTurn turn={item} latest={item === turns.at(-1)} onError={() => {}} />
      )}
      onEndReached={hasOlder ? () => void loadOlder() : undefined}
    />
  )
}
