// Brings a connected app into a conversation: chosen on the apps screens, it waits here until that conversation's
// composer takes it, and it stays with the draft that begins with its name.

import type { Href } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { outgoing } from '@/features/sessions/outgoing'
import { mentioned } from '@/i18n/names'
import { randomUuid } from '@/platform/random'
import { appMentionFields, type ChatApp } from '@/tarn/appChatReference'
import { currentPairingScope } from '@/tarn/pairing/pairingScope'
import { isRecord } from '@/tarn/tools/payload'
import { createListeners } from '@/ui/listeners'

/** A browse through the apps that began in a conversation. */
export interface AppChatOrigin {
  readonly ticket: string
  readonly target: string
  /** The fingerprint of the computer that it began on. */
  readonly computer: string
  /** Where to return to. */
  readonly href: Href
}

export interface AppSelection {
  readonly target: string
  readonly app: ChatApp
}

let origin: AppChatOrigin | null = null
let selection: AppSelection | null = null
const listeners = createListeners()

/** The name of a conversation that can receive an app; none without a computer. */
export function appChatTarget(
  computer: string | null | undefined,
  id?: string | null,
  kind: 'bot' | 'thread' = 'bot',
): string | undefined {
  if (!computer) return undefined
  return JSON.stringify([computer, currentPairingScope(), id ? kind : 'home', id ?? null])
}

/** Gives the ticket that the apps screens carry along. */
export function browseForChat(computer: string, target: string, href: Href): string {
  origin = { ticket: randomUuid(), target, computer, href }
  return origin.ticket
}

export function originFor(ticket?: string | null, computer?: string | null): AppChatOrigin | null {
  return origin && origin.ticket === ticket && origin.computer === computer ? origin : null
}

export function chooseApp(target: string, app: ChatApp): boolean {
  selection = { target, app }
  listeners.notify()
  return true
}

export function selectionFor(target?: string | null): AppSelection | null {
  return selection?.target === target ? selection : null
}

export function useSelectedApp(target?: string | null): AppSelection | null {
  const read = () => selectionFor(target)
  return useSyncExternalStore(listeners.subscribe, read, read)
}

/** True for the one who takes it. */
export function takeApp(taken: AppSelection): boolean {
  if (taken !== selection) return false
  selection = null
  listeners.notify()
  return true
}

export const mentionHead = (label: string) => `${mentioned(label)} `

export function addAppToDraft(text: string, label: string): string {
  return text.startsWith(mentionHead(label)) ? text : mentionHead(label) + text
}

const keptKey = (target: string) => `tarn.mobile.app-draft.${target}`

export function keepDraftApp(target: string | null | undefined, app: ChatApp | null): void {
  if (!target) return
  if (app) outgoing.store.set(keptKey(target), JSON.stringify(app))
  else outgoing.store.remove(keptKey(target))
}

/** Counts only while the draft begins with the app's name. */
export function readDraftApp(target: string | null | undefined, text: string): ChatApp | null {
  if (!target || !text) return null
  try {
    const kept: unknown = JSON.parse(outgoing.store.get(keptKey(target)) ?? 'null')
    if (!isRecord(kept) || typeof kept.label !== 'string' || !text.startsWith(mentionHead(kept.label))) {
      return null
    }
    const [mention] = appMentionFields(kept.mention).mentions ?? []
    return mention ? { label: kept.label, mention } : null
  } catch {
    return null
  }
}
