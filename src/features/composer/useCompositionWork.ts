// What goes on around a message while it is written: its files travel, other screens put things into it, and the
// keyboard comes and goes as they ask.
import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { useSelectedApp } from '@/features/apps/appChatSelection'
import { isDisconnected, rememberedApps } from '@/features/apps/rememberedApps'
import { useOfPairing } from '@/features/connection/perPairing'
import { isFocusFree } from '@/platform/freeFocus'
import { afterPaint } from '@/ui/activity/afterPaint'
import { findFilesAgain, recover, uploadAhead } from './attaching/attach'
import type { ComposerHost, Composition } from './composition'
import { useComposerOverlay } from './seams/composerOverlay'
import { useWritten } from './useComposition'
import type { FieldFocus } from './useFieldFocus'

interface CompositionWork {
  composition: Composition
  host: ComposerHost
  active: boolean
  compact: boolean
  reply?: string | null
  /** Another one is a wish for the keyboard. */
  wish: number
  focus: FieldFocus
}

export function useCompositionWork(work: CompositionWork) {
  const { composition, host, active, compact, reply, wish, focus } = work
  const { take, leave, lend, giveBack } = focus
  const { connected } = host
  useLayoutEffect(() => composition.lend(host))

  const attachments = useWritten(composition, written => written.attachments)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new files are what it is about
  useEffect(() => uploadAhead(composition), [composition, attachments])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a lost link broke off goes on by itself
  useEffect(() => uploadAhead(composition, true), [composition, connected])
  useEffect(() => {
    findFilesAgain(composition)
    return () => composition.outgoing.drafts.flushDrafts()
  }, [composition])
  // biome-ignore lint/correctness/useExhaustiveDependencies: into the composer that opens first
  useEffect(() => {
    if (!compact) recover(composition)
  }, [])

  // At once: browsers bring the keyboard only while the touch lasts that asks for it.
  useEffect(() => {
    let { keyboard } = composition.now()
    let stopLeaving = () => {}
    const stopListening = composition.subscribe(() => {
      const before = keyboard
      keyboard = composition.now().keyboard
      if (keyboard === before) return
      stopLeaving()
      if (keyboard?.wanted) take()
      // A message that is sent shows first: taking the focus away costs a slow phone half a frame. Only this field
      // loses it: a message that waited for its files leaves while the user writes in another chat.
      else if (keyboard) stopLeaving = afterPaint(leave)
    })
    return () => {
      stopLeaving()
      stopListening()
    }
  }, [composition, take, leave])
  // A chat that was just begun is typed on in. Whoever comes back to it later finds the focus where it was.
  useEffect(() => {
    if (!active) return
    if (composition.now().keyboard?.wanted && isFocusFree()) take()
    return () => {
      if (composition.now().keyboard?.wanted) composition.change({ keyboard: null })
    }
  }, [active, composition, take])
  // After the keyboard is listened for: this composer may be drawn anew for the app, and wishes for it.
  const chosen = useSelectedApp(active ? host.appTarget : undefined)
  useEffect(() => {
    if (chosen) composition.receiveApp(chosen)
  }, [chosen, composition])
  const remembered = useOfPairing(rememberedApps)
  const readApps = () => remembered.in(undefined)
  const apps = useSyncExternalStore(remembered.subscribe, readApps, readApps)
  useEffect(() => composition.loseApps(app => isDisconnected(apps, app)), [composition, apps])
  useChanged(wish, composition, take)
  useChanged(reply ?? null, composition, () => {
    if (reply) take()
  })
  const { modelSheetOpen } = useComposerOverlay()
  useChanged(modelSheetOpen, composition, modelSheetOpen ? lend : giveBack)

  useEffect(() => {
    if (!active) leave()
  }, [active, leave])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat begins at rest
  useEffect(() => leave, [composition, leave])
}

/** Runs when the value changes, but not because another chat is shown. */
function useChanged(value: unknown, chat: Composition, run: () => void): void {
  const seen = useRef({ value, chat })
  useEffect(() => {
    const { value: before, chat: inChat } = seen.current
    seen.current = { value, chat }
    if (inChat === chat && before !== value) run()
  })
}
