// Provisional: what was said in a chat, as it streams, and a field to answer, until the real chat takes this address.
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { FlatList, TextInput, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import type { Turn } from '@/tarn/conversation/types'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'

export function PlainChat() {
  const { sessionId } = useLocalSearchParams<{ sessionId: string }>()
  const { sessions } = useWorkspace()
  const { busy, error } = useConversation(sessionId)
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const { pageTop, bareBottom } = useSessionInsets()
  return (
    <SessionScreen title={sessions.find(({ id }) => id === sessionId)?.title} busy={busy}>
      <FlatList
        inverted
        style={{ flex: 1 }}
        contentContainerStyle={{ paddingHorizontal: space.lg, paddingBottom: pageTop }}
        data={turns.toReversed()}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <PlainTurn turn={item} />}
        onEndReached={hasOlder ? () => void loadOlder() : undefined}
      />
      {error && <AppText tone="danger">{error}</AppText>}
      <Answer conversationId={sessionId} bottom={bareBottom} />
    </SessionScreen>
  )
}

function PlainTurn({ turn }: { turn: Turn }) {
  return (
    <View style={{ paddingVertical: space.sm, gap: space.sm }}>
      {turn.items.map(item => {
        if (item.type === 'user') {
          return (
            <AppText key={item.id} tone="accent">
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

function Answer({ conversationId, bottom }: { conversationId: string; bottom: number }) {
  const { sendMessage } = useWorkspace()
  const { ink, hairline } = useColors()
  const [text, setText] = useState('')
  const send = () => {
    if (!text.trim()) return
    setText('')
    sendMessage(conversationId, text).catch(failure => {
      setText(text)
      reportFailure('Couldn’t send', failure)
    })
  }
  return (
    <TextInput
      accessibilityLabel="Message"
      value={text}
      onChangeText={setText}
      onSubmitEditing={send}
      style={{
        color: ink,
        borderTopWidth: 1,
        borderColor: hairline,
        padding: space.lg,
        marginBottom: bottom,
      }}
    />
  )
}
