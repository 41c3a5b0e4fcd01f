// Provisional: what was said in a chat, as it streams, until the real list takes its place.
import { FlatList, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import type { Turn } from '@/tarn/conversation/types'
import { AppText } from '@/ui/text/AppText'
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
      renderItem={({ item }) => <PlainTurn turn={item} />}
      onEndReached={hasOlder ? () => void loadOlder() : undefined}
    />
  )
}

function PlainTurn({ turn }: { turn: Turn }) {
  return (
    <View style={{ paddingVertical: space.sm, gap: space.sm }}>
      {turn.items.map(item => {
        if (item.type === 'user') {
          return (
            <AppText key={item.id} tone={item.pending ? 'faint' : 'accent'}>
              {item.text}
            </AppText>
          )
        }
        return item.type === 'text' ? (
          <Markdown key={item.id} text={item.text} streaming={item.streaming} animate={item.streaming} />
        ) : null
      })}
    </View>
  )
}
