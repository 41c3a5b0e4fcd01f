// One remote screen as React shows it. `RemoteSession` does the work, and its pictures go past all this, straight to
// what draws them.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { useT } from '@/i18n'
import type { RemoteSession } from '@/tarn/remote/session/RemoteSession'
import type { RemoteViewMode } from '@/tarn/remote/session/remoteView'
import { useConnectionStore } from '../../connection/useConnection'
import { createRemoteSession } from './createRemoteSession'
import { keyboardItems } from './keyboardItems'

export interface RemoteSessionOptions {
  mode: RemoteViewMode
  /** The chat whose browser is shown, or to whose work the desktop belongs. */
  threadId?: string
  /** Shown until the computer tells a better one. */
  title?: string
}

export type RemoteSessionControls = ReturnType<typeof useRemoteSession>

/** They stay the same for the life of the session. */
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
  const source = useConnectionStore()
  const pairing = useSyncExternalStore(source.subscribe, () => source.value().pairing)
  const session = useMemo(
    () => createRemoteSession(source, pairing, mode, threadId),
    [source, pairing, mode, threadId],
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
