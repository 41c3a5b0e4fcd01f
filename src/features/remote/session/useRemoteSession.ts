// Provides a `RemoteSession` to React components. Frames don't go through React: the component that draws them
// subscribes to them directly.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { useT } from '@/i18n'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { useConnectionStore } from '../../connection/useConnection'
import { createRemoteSession } from './createRemoteSession'
import { keyboardItems } from './keyboardBarItems'

export interface RemoteSessionOptions {
  mode: RemoteScreenMode
  /** The chat whose browser is shown. For the computer's screen, the chat from which the user opened it, if any. */
  threadId?: string
  /** Shown until the computer has sent the title of a page or window. */
  title?: string
}

export type RemoteSessionControls = ReturnType<typeof useRemoteSession>

/** The session's frames and functions. All except `pressEnter` stay the same for the lifetime of the session. */
const sessionActions = (session: RemoteSession) => ({
  frames: session.frames,
  canvasHandlers: session.canvasHandlers,
  showToast: session.showToast,
  takeOver: session.takeOver,
  handBack: session.handBack,
  emergencyStop: session.emergencyStop,
  resumeWatching: session.resumeWatching,
  handleLiveTextChange: session.handleLiveTextChange,
  handleLiveCompositionStart: session.handleLiveCompositionStart,
  handleLiveCompositionEnd: session.handleLiveCompositionEnd,
  resetLiveInput: session.resetLiveInput,
  pressEnter: () => session.pressKey('enter'),
  pastePhoneClipboardToRemote: session.pastePhoneClipboardToRemote,
  copyRemoteClipboardToPhone: session.copyRemoteClipboardToPhone,
  retryBrowser: session.retryBrowser,
  refreshWindows: session.refreshWindows,
  navigateBrowser: session.navigateBrowser,
  browserHistory: session.browserHistory,
  browserReload: session.browserReload,
  setDialogPrompt: session.setDialogPrompt,
  answerDialog: session.answerDialog,
})

export function useRemoteSession({ mode, threadId, title = '' }: RemoteSessionOptions) {
  const connectionStore = useConnectionStore()
  const pairing = useSyncExternalStore(connectionStore.subscribe, () => connectionStore.value().pairing)
  const session = useMemo(
    () => createRemoteSession(connectionStore, pairing, mode, threadId),
    [connectionStore, pairing, mode, threadId],
  )
  useEffect(() => session.start(), [session])
  useEffect(() => session.setTitle(title), [session, title])

  const view = useSyncExternalStore(session.subscribe, session.snapshot)
  const t = useT()
  return useMemo(
    () => ({
      ...sessionActions(session),
      ...view,
      pickerOptions: view.pickerOptions.map(row => ({ ...row, select: () => session.select(row.key) })),
      keyboardItems: keyboardItems(session, view.activeModifiers, t),
    }),
    [session, view, t],
  )
}
