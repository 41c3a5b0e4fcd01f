// What goes on around a message while it is written: its files travel, other screens put things into it, and the
// keyboard comes and goes as they ask.
import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { useSelectedApp } from '@/features/apps/appChatSelection'
import { appListCacheOf, isAppDisconnected } from '@/features/apps/appListCache'
import { usePairingCache } from '@/features/connection/pairingCache'
import { canAutoFocus } from '@/platform/autoFocus'
import { afterPaint } from '@/ui/activity/afterPaint'
import {
  recoverInterruptedAttachments,
  refreshAttachmentUris,
  startAttachmentUploads,
} from './attaching/attachFiles'
import type { ComposerHostScreen, MessageComposition } from './messageComposition'
import { useComposerOverlay } from './seams/composerOverlay'
import { useDraftValue } from './useComposition'
import type { FieldFocusControls } from './useFieldFocus'

interface ComposerEffectsOptions {
  composition: MessageComposition
  host: ComposerHostScreen
  active: boolean
  compact: boolean
  reply?: string | null
  /** Another one is a wish for the keyboard. */
  focusRequestCount: number
  focus: FieldFocusControls
}

export function useComposerEffects(options: ComposerEffectsOptions) {
  const { composition, host, active, compact, reply, focusRequestCount, focus } = options
  const { focusInput, blurInput, saveFocus, restoreFocus } = focus
  const { connected } = host
  useLayoutEffect(() => composition.setHostScreen(host))

  const attachments = useDraftValue(composition, written => written.attachments)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new files are what it is about
  useEffect(() => startAttachmentUploads(composition), [composition, attachments])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a lost link broke off goes on by itself
  useEffect(() => startAttachmentUploads(composition, true), [composition, connected])
  useEffect(() => {
    refreshAttachmentUris(composition)
    return () => composition.outgoing.drafts.flushDrafts()
  }, [composition])
  // biome-ignore lint/correctness/useExhaustiveDependencies: into the composer that opens first
  useEffect(() => {
    if (!compact) recoverInterruptedAttachments(composition)
  }, [])

  // At once: browsers bring the keyboard only while the touch lasts that asks for it.
  useEffect(() => {
    let { keyboardRequest } = composition.getState()
    let cancelBlur = () => {}
    const stopListening = composition.subscribe(() => {
      const before = keyboardRequest
      keyboardRequest = composition.getState().keyboardRequest
      if (keyboardRequest === before) return
      cancelBlur()
      if (keyboardRequest?.visible) focusInput()
      // A message that is sent shows first: taking the focus away costs a slow phone half a frame. Only this field
      // loses it: a message that waited for its files leaves while the user writes in another chat.
      else if (keyboardRequest) cancelBlur = afterPaint(blurInput)
    })
    return () => {
      cancelBlur()
      stopListening()
    }
  }, [composition, focusInput, blurInput])
  // A chat that was just begun is typed on in. Whoever comes back to it later finds the focus where it was.
  useEffect(() => {
    if (!active) return
    if (composition.getState().keyboardRequest?.visible && canAutoFocus()) focusInput()
    return () => {
      if (composition.getState().keyboardRequest?.visible) composition.setState({ keyboardRequest: null })
    }
  }, [active, composition, focusInput])
  // After the keyboard is listened for: this composer may be drawn anew for the app, and wishes for it.
  const chosen = useSelectedApp(active ? host.appTarget : undefined)
  useEffect(() => {
    if (chosen) composition.addSelectedApp(chosen)
  }, [chosen, composition])
  const remembered = usePairingCache(appListCacheOf)
  const readApps = () => remembered.listingsFor(undefined)
  const apps = useSyncExternalStore(remembered.subscribe, readApps, readApps)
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat begins at rest
  useEffect(() => blurInput, [composition, blurInput])
}

/** Runs when the value changes, but not because another chat is shown. */
function useOnChange(value: unknown, chat: MessageComposition, run: () => void): void {
  const seen = useRef({ value, chat })
  useEffect(() => {
    const { value: before, chat: inChat } = seen.current
    seen.current = { value, chat }
    if (inChat === chat && before !== value) run()
  })
}
