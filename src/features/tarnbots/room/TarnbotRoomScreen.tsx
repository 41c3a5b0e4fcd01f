// A group chat of Tarnbots.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { useConnectionBelow } from '@/features/connection/ConnectionBand'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { changeTarnbotPrefs } from '@/features/roster/preferences'
import { useRefreshRooms, useTarnbotRooms } from '@/features/roster/roster'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { outgoing } from '@/features/sessions/outgoing'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useT } from '@/i18n'
import { deliveryAfter } from '@/tarn/link/failures'
import { type RoomWords, roomConversationId, wordsInRoom } from '@/tarn/outgoing/roomMessages'
import { withRoomSeen } from '@/tarn/tarnbots/preferences'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RoomView } from '@/tarn/tarnbots/rooms'
import { useAppActive } from '@/ui/activity/appActive'
import { haptics } from '@/ui/haptics'
import { GlassMenu } from '@/ui/menus/GlassMenu'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { useIsShort } from '@/ui/windowShape'
import { alertFailure, confirmDeleteRoom, tarnbotErrorText } from '../texts'
import { atRest } from './keptViews'
import { usePicks } from './picks'
import { RoomComposer } from './RoomComposer'
import { RoomMessage, RoomTranscript } from './RoomTranscript'
import { useOnTheirWay } from './useRoomSend'
import { useTarnbotRoom } from './useTarnbotRoom'

export function TarnbotRoomRoute() {
  const { roomId = '' } = useAddressParams<{ roomId?: string }>()
  return <Room key={roomId} roomId={roomId} />
}

function Room({ roomId }: { roomId: string }) {
  const t = useT()
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const refreshRooms = useRefreshRooms()
  const { command } = useConnection()
  const room = useTarnbotRoom(roomId)
  const { error, refresh } = room
  // The list knows its name and its members: that is enough to write to them.
  const listed = useTarnbotRooms().rooms.find(({ id }) => id === roomId)
  const view = room.view ?? (listed && roomErrorCode(error) === null ? atRest(listed) : null)
  const whyMissing = useWhyMissing(room.view !== null, error && tarnbotErrorText(error))
  const [chosen, choose] = usePicks(roomId)
  const onTheirWay = useOnTheirWay(roomId, room)
  const [resumingId, setResumingId] = useState<string | null>(null)
  useRoomSeen(roomId, room.view, useAppActive() && focused)

  const name = view?.name || t('Group chat')
  const openMembers = () => router.push({ pathname: '/tarnbot-room-new', params: { roomId } })
  const send = async (words: RoomWords) => {
    if (!view) return
    // It is safe when this returns. A refused one is back in the room's draft.
    await outgoing.outbox.submitMessage(wordsInRoom(view, words))
    void refreshRooms()
  }
  const stop = async () => {
    await command('tarnbot.room.cancel', { roomId })
    await refresh()
  }
  const resume = async (memberProjectId: string) => {
    if (resumingId) return
    haptics.selection()
    setResumingId(memberProjectId)
    try {
      await command('tarnbot.room.resumeMember', { roomId, memberProjectId })
      await refresh()
    } catch (failure) {
      alertFailure(failure)
    }
    setResumingId(null)
  }
  const remove = async () => {
    const goOn = fromHere()
    try {
      const chat = roomConversationId(roomId)
      await outgoing.whileDeleting([chat], () => command('tarnbot.room.delete', { roomId, seen: view ?? {} }))
    } catch (failure) {
      // What was said there since is shown first.
      if (deliveryAfter(failure) === 'refused') await refresh()
      return alertFailure(failure)
    }
    haptics.success()
    choose([])
    void refreshRooms()
    goOn(leaveScreen)
  }
  return (
    <SessionScreen
      {...useConnectionBelow()}
      pill={{
        label: name,
        onPress: openMembers,
        ...(view && {
          icon: <TarnbotGroupAvatar members={view.members} size={28} />,
          subtitle: t('{n} Tarnbot|{n} Tarnbots', { n: view.members.length }),
        }),
      }}
      trailing={
        <GlassMenu
          label={t('More')}
          align="end"
          actions={[
            { label: t('Members'), icon: 'people', onPress: openMembers },
            {
              label: t('Delete group chat'),
              icon: 'trash',
              destructive: true,
              onPress: () => void confirmDeleteRoom(name, () => void remove()),
            },
          ]}
        />
      }
      hidesTabBar={useIsShort() && Boolean(view?.question)}
      composer={
        view ? (
          <RoomComposer
            view={view}
            active={focused}
            chosen={chosen}
            onChoose={choose}
            onSend={send}
            onStop={stop}
          />
        ) : undefined
      }
    >
      {view && (room.view || onTheirWay.length > 0) ? (
        <RoomTranscript
          view={view}
          onTheirWay={onTheirWay}
          resumingId={resumingId}
          onResume={memberId => void resume(memberId)}
        />
      ) : (
        <RoomMessage text={whyMissing ?? undefined} onRetry={refresh} />
      )}
    </SessionScreen>
  )
}

function useRoomSeen(roomId: string, view: RoomView | null, inSight: boolean): void {
  const computerId = useConnection().computer?.id
  const { rooms } = useTarnbotRooms()
  const listedAt = rooms.find(({ id }) => id === roomId)?.lastActiveAt ?? 0
  const seenAt = view ? Math.max(view.entries.at(-1)?.at ?? 0, view.lastActiveAt, listedAt) : 0
  useEffect(() => {
    if (inSight && seenAt > 0) changeTarnbotPrefs(computerId, prefs => withRoomSeen(prefs, roomId, seenAt))
  }, [computerId, roomId, inSight, seenAt])
}
