// A group chat of Tarnbots.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { useRefreshTarnbotRooms, useTarnbotRooms } from '@/features/roster/roster'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { changeTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useT } from '@/i18n'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { createRoomMessage, type RoomMessageDraft, roomConversationId } from '@/tarn/outgoing/roomMessages'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import { withRoomSeen } from '@/tarn/tarnbots/tarnbotListPreferences'
import { useAppActive } from '@/ui/activity/appActive'
import { haptics } from '@/ui/haptics'
import { GlassMenu } from '@/ui/menus/GlassMenu'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useIsWindowTooShortForTabBar } from '@/ui/windowShape'
import { alertFailure, confirmDeleteRoom, tarnbotErrorText } from '../tarnbotTexts'
import { RoomComposer } from './RoomComposer'
import { RoomMessage, RoomTranscript } from './RoomTranscript'
import { createIdleRoomView } from './storedRoomViews'
import { useChosenRecipients } from './useChosenRecipients'
import { usePendingRoomMessages } from './usePendingRoomMessages'
import { useTarnbotRoom } from './useTarnbotRoom'

/**
 * The `key` remounts the screen when the route switches to another room, so that state such as
 * `resumingId` doesn't carry over.
 */
export function TarnbotRoomRoute() {
  const { roomId = '' } = useRouteParams<{ roomId?: string }>()
  return <RoomScreen key={roomId} roomId={roomId} />
}

function RoomScreen({ roomId }: { roomId: string }) {
  const t = useT()
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const refreshRooms = useRefreshTarnbotRooms()
  const { command } = useConnection()
  const roomState = useTarnbotRoom(roomId)
  const { error, refresh } = roomState
  // Until the room has loaded, use its entry in the list of rooms. The name and members there are enough to write a
  // message.
  const listedRoom = useTarnbotRooms().rooms.find(({ id }) => id === roomId)
  // Prefers the loaded or stored view. The entry from the list stands in only while the error
  // isn't one about the room itself: after a lost connection it's still possible to write, but a
  // room that the computer reports as gone gets no view, and so no composer.
  const view =
    roomState.view ?? (listedRoom && roomErrorCode(error) === null ? createIdleRoomView(listedRoom) : null)
  // Asks about `roomState.view`, not `view`: an entry from the list has a name and members, but no
  // messages to show.
  const missingReason = useMissingContentReason(roomState.view !== null, error && tarnbotErrorText(error))
  const [chosenIds, setChosenIds] = useChosenRecipients(roomId)
  const pendingMessages = usePendingRoomMessages(roomId, roomState)
  const [resumingId, setResumingId] = useState<string | null>(null)
  // Counts as visible only while the app is active and this screen has the focus, so messages that
  // arrive behind another screen stay unread.
  useMarkRoomAsRead(roomId, roomState.view, useAppActive() && focused)

  // `||` rather than `??`, because a room may have an empty name.
  const name = view?.name || t('Group chat')
  const openMembers = () => router.push({ pathname: '/tarnbot-room-new', params: { roomId } })
  // Waits for the outbox only. The list of rooms is refreshed in the background, so the composer
  // isn't held up by it. If the outbox fails, the error goes to the caller.
  const send = async (draft: RoomMessageDraft) => {
    if (!view) return
    // The outbox stores the message before it sends it. If the computer refuses the message, it returns to the draft of
    // the room.
    await outgoingMessageManager.outbox.submitMessage(createRoomMessage(view, draft))
    void refreshRooms()
  }
  // Loads the room right after the command, so that the result shows without waiting for the next
  // poll. Errors go to the caller.
  const stop = async () => {
    await command('tarnbot.room.cancel', { roomId })
    await refresh()
  }
  // Resumes one member at a time: while `resumingId` is set, further taps do nothing.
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
    // Reached after a failure too, since the `catch` doesn't rethrow. If the id stayed set, no
    // member could be resumed any more.
    setResumingId(null)
  }
  const deleteRoom = async () => {
    // Taken before the first `await`, so that `leaveScreen` runs at the end only if the user is
    // still on this page.
    const ifStillHere = guardNavigation()
    try {
      const conversationId = roomConversationId(roomId)
      // `seen` tells the computer which state of the room this phone knows, so it can notice newer
      // messages.
      await outgoingMessageManager.whileDeleting([conversationId], () =>
        command('tarnbot.room.delete', { roomId, seen: view ?? {} }),
      )
    } catch (failure) {
      // The computer refuses to delete the room if it has new messages. Load them before the error is shown.
      if (deliveryStatus(failure) === 'refused') await refresh()
      // Skips the steps below: after a failure the screen stays open and the chosen recipients are
      // kept.
      return alertFailure(failure)
    }
    haptics.success()
    setChosenIds([])
    void refreshRooms()
    ifStillHere(leaveScreen)
  }
  // The composer needs only a view, so it also appears for a room known just from the list. The
  // transcript also needs a loaded view or a pending message. Until then, `RoomMessage` takes its
  // place with the reason and a way to retry.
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
              // Nothing is deleted until the user confirms.
              onPress: () => void confirmDeleteRoom(name, () => void deleteRoom()),
            },
          ]}
        />
      }
      hidesTabBar={useIsWindowTooShortForTabBar() && Boolean(view?.question)}
      composer={
        view ? (
          <RoomComposer
            view={view}
            active={focused}
            chosenIds={chosenIds}
            onChoose={setChosenIds}
            onSend={send}
            onStop={stop}
          />
        ) : undefined
      }
    >
      {view && (roomState.view || pendingMessages.length > 0) ? (
        <RoomTranscript
          view={view}
          pendingMessages={pendingMessages}
          resumingId={resumingId}
          onResume={memberId => void resume(memberId)}
        />
      ) : (
        <RoomMessage errorText={missingReason ?? undefined} onRetry={refresh} />
      )}
    </SessionScreen>
  )
}

function useMarkRoomAsRead(roomId: string, view: RoomView | null, isVisible: boolean): void {
  // Takes the later of two times: with a last entry at 120 and `lastActiveAt` 100, the room is
  // seen up to 120. Without entries, `lastActiveAt` decides.
  const computerId = useConnection().computer?.id
  // Don't use the time in the list of rooms: without a connection, the list may be newer than the stored view.
  const seenAt = view ? Math.max(view.entries.at(-1)?.at ?? 0, view.lastActiveAt) : 0
  // Runs again when a newer message raises `seenAt` or the screen becomes visible. A `seenAt` of 0
  // means that nothing has loaded, so nothing is marked.
  useEffect(() => {
    if (isVisible && seenAt > 0) changeTarnbotPrefs(computerId, prefs => withRoomSeen(prefs, roomId, seenAt))
  }, [computerId, roomId, isVisible, seenAt])
}
