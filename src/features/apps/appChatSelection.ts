// Brings a connected app into a conversation: chosen on the apps screens, it waits here until that conversation's
// composer takes it, and it stays with the draft that begins with its name.

import type { Href } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { outgoingContent } from '@/features/sessions/outgoing'
import { formatMention } from '@/i18n/names'
import { randomUuid } from '@/platform/random'
import { appMentionFields, type ChatApp } from '@/tarn/appChatReference'
import { currentPairingScope } from '@/tarn/pairing/pairingScope'
import { isRecord } from '@/tarn/tools/payloadValues'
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

export function originFor(ticket?: string | null, computerFingerprint?: string | null): AppChatOrigin | null {
  return origin && origin.ticket === ticket && origin.computer === computerFingerprint ? origin : null
}

export function chooseApp(target: string, app: ChatApp): boolean {
  selection = { target, app }
  listeners.notify()
  return true
}

export function selectionFor(chatKey?: string | null): AppSelection | null {
  return selection?.target === chatKey ? selection : null
}

export function useSelectedApp(chatKey?: string | null): AppSelection | null {
  const read = () => selectionFor(chatKey)
  return useSyncExternalStore(listeners.subscribe, read, read)
}

/** True for the one who takes it. */
export function takeApp(selectedApp: AppSelection): boolean {
  if (selectedApp !== selection) return false
  selection = null
  listeners.notify()
  return true
}

export const appMentionPrefix = (label: string) => `${formatMention(label)} `

export function addAppToDraft(draftText: string, appName: string): string {
  return draftText.startsWith(appMentionPrefix(appName)) ? draftText : appMentionPrefix(appName) + draftText
}

const draftAppKey = (target: string) => `tarn.mobile.app-draft.${target}`

export function keepDraftApp(chatKey: string | null | undefined, app: ChatApp | null): void {
  if (!chatKey) return
  if (app) outgoingContent.store.set(draftAppKey(chatKey), JSON.stringify(app))
  else outgoingContent.store.remove(draftAppKey(chatKey))
}

/** Counts only while the draft begins with the app's name. */
export function readDraftApp(chatKey: string | null | undefined, draftText: string): ChatApp | null {
  if (!chatKey || !draftText) return null
  try {
    const stored: unknown = JSON.parse(outgoingContent.store.get(draftAppKey(chatKey)) ?? 'null')
    if (
      !isRecord(stored) ||
      typeof stored.label !== 'string' ||
      !draftText.startsWith(appMentionPrefix(stored.label))
    ) {
      return null
    }
    const [mention] = appMentionFields(stored.mention).mentions ?? []
    return mention ? { label: stored.label, mention } : null
  } catch {
    return null
  }
}
