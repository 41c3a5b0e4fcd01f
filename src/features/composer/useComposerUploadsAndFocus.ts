// Side effects of the composer: uploads files while the user writes, receives apps and quotes from other screens, and
// shows or hides the keyboard.
import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { useSelectedApp } from '@/features/apps/appChatSelection'
import { appListCacheOf, isAppDisconnected } from '@/features/apps/appListCache'
import { usePerPairingCache } from '@/features/connection/pairingCache'
import { useOnNewConnection } from '@/features/connection/useOnNewConnection'
import { canAutoFocus } from '@/platform/autoFocus'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useComposerOverlay } from './api/composerSheetState'
import {
  recoverInterruptedAttachments,
  refreshAttachmentUris,
  startAttachmentUploads,
} from './attaching/composerAttachments'
import type { ComposerOptions, MessageComposition } from './messageComposition'
import { useDraftValue } from './messageCompositionHooks'
import type { FieldFocusControls } from './useFieldFocus'

interface ComposerUploadsAndFocusOptions {
  composition: MessageComposition
  composerOptions: ComposerOptions
  active: boolean
  compact: boolean
  reply?: string | null
  /** Increases with every request to focus the text field. */
  focusRequestCount: number
  focus: FieldFocusControls
}

export function useComposerUploadsAndFocus(options: ComposerUploadsAndFocusOptions) {
  const { composition, composerOptions, active, compact, reply, focusRequestCount, focus } = options
  const { focusInput, blurInput, saveFocus, restoreFocus } = focus
  const { connected } = composerOptions
  useLayoutEffect(() => composition.setComposerOptions(composerOptions))

  const attachments = useDraftValue(composition, draft => draft.attachments)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new attachments have to be uploaded
  useEffect(() => startAttachmentUploads(composition), [composition, attachments])
  // biome-ignore lint/correctness/useExhaustiveDependencies: uploads that failed when the connection was lost are retried after reconnecting
  useEffect(() => startAttachmentUploads(composition, true), [composition, connected])
  // The link often replaces its socket. Don't send a large file each time if the computer has refused it.
  useOnNewConnection(() => startAttachmentUploads(composition, 'connection lost'))
  // biome-ignore lint/correctness/useExhaustiveDependencies: files of a returned message can have outdated URIs
  useEffect(() => void refreshAttachmentUris(composition), [composition, attachments])
  useEffect(() => () => composition.outgoing.drafts.flushDrafts(), [composition])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first composer that opens recovers an interrupted pick
  useEffect(() => {
    if (!compact) recoverInterruptedAttachments(composition)
  }, [])

  // Handle keyboard requests synchronously, because browsers show the keyboard only during a touch event.
  useEffect(() => {
    let { keyboardRequest } = composition.getState()
    let cancelBlur = () => {}
    const stopListening = composition.subscribe(() => {
      const before = keyboardRequest
      keyboardRequest = composition.getState().keyboardRequest
      if (keyboardRequest === before) return
      cancelBlur()
      if (keyboardRequest?.visible) focusInput()
      // Blur the field only after the sent message has appeared, because blurring takes half a frame on a slow phone.
      // Don't blur other fields: the user may already be writing in another chat.
      else if (keyboardRequest) cancelBlur = afterPaint(blurInput)
    })
    return () => {
      cancelBlur()
      stopListening()
    }
  }, [composition, focusInput, blurInput])
  // Focus the field of a chat that was just started, so that the user can continue typing. Don't repeat this when the
  // user leaves the chat and returns.
  useEffect(() => {
    if (!active) return
    if (composition.getState().keyboardRequest?.visible && canAutoFocus()) focusInput()
    return () => {
      if (composition.getState().keyboardRequest?.visible) composition.setState({ keyboardRequest: null })
    }
  }, [active, composition, focusInput])
  // Must run after the effect that handles keyboard requests, because adding an app requests the keyboard.
  const selectedApp = useSelectedApp(active ? composerOptions.appTarget : undefined)
  useEffect(() => {
    if (selectedApp) composition.addSelectedApp(selectedApp)
  }, [selectedApp, composition])
  const appListCache = usePerPairingCache(appListCacheOf)
  const readApps = () => appListCache.listingsFor(undefined)
  const apps = useSyncExternalStore(appListCache.subscribe, readApps, readApps)
  useEffect(
    () => composition.removeDisconnectedApps(app => isAppDisconnected(apps, app)),
    [composition, apps],
  )
  useOnChange(focusRequestCount, composition, focusInput)
  useOnChange(reply ?? null, composition, () => {
    if (reply) focusInput()
  })
  const { modelSheetOpen } = useComposerOverlay()
  useOnChange(modelSheetOpen, composition, modelSheetOpen ? saveFocus : restoreFocus)

  useEffect(() => {
    if (!active) blurInput()
  }, [active, blurInput])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat starts with a collapsed composer
  useEffect(() => blurInput, [composition, blurInput])
}

/** Calls `run` when `value` changes, but not when the composer switches to another chat. */
function useOnChange(value: unknown, chat: MessageComposition, run: () => void): void {
  const previous = useRef({ value, chat })
  useEffect(() => {
    const { value: before, chat: inChat } = previous.current
    previous.current = { value, chat }
    if (inChat === chat && before !== value) run()
  })
}
