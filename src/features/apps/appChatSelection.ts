// Adds a connected app to a conversation. Holds the app that the user picked on the apps screens until the
// conversation's composer takes it. The draft then keeps the app as long as it begins with the app's name.

import type { Href } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { formatMention } from '@/i18n/names'
import { randomUuid } from '@/platform/random'
import { appMentionFields, type ChatApp, DRAFT_APP_KEY_PREFIX } from '@/tarn/appChatReference'
import { currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { isRecord } from '@/tarn/tools/payloadValues'
import { createListeners } from '@/ui/listeners'

/** The conversation from which the user opened the apps screens. */
export interface AppChatOrigin {
  readonly ticket: string
  /** The conversation's key from `appChatTarget`. */
  readonly target: string
  /** Fingerprint of the computer that the phone was paired with at that time. */
  readonly computer: string
  /** Route of the conversation. The user returns there after picking an app. */
  readonly href: Href
}

export interface AppSelection {
  /** Key of the conversation that receives the app. */
  readonly target: string
  readonly app: ChatApp
}

let origin: AppChatOrigin | null = null
let selection: AppSelection | null = null
const listeners = createListeners()

/**
 * Returns a key for a conversation that can receive an app. Without an `id`, the key is for a new chat. Undefined if no
 * computer is paired.
 */
export function appChatTarget(
  computer: string | null | undefined,
  id?: string | null,
  kind: 'bot' | 'thread' = 'bot',
): string | undefined {
  if (!computer) return undefined
  return JSON.stringify([computer, currentPairingScope(), id ? kind : 'home', id ?? null])
}

/**
 * Stores the conversation from which the user opens the apps screens. Returns a ticket that these screens pass on as a
 * route parameter.
 */
export function browseForChat(computerFingerprint: string, chatKey: string, returnRoute: Href): string {
  origin = { ticket: randomUuid(), target: chatKey, computer: computerFingerprint, href: returnRoute }
  return origin.ticket
}

export function originFor(
  fromChatTicket?: string | null,
  computerFingerprint?: string | null,
): AppChatOrigin | null {
  return origin && origin.ticket === fromChatTicket && origin.computer === computerFingerprint ? origin : null
}

/** Selects an app for a conversation. This replaces any earlier selection, even for another conversation. */
export function chooseApp(chatKey: string, app: ChatApp): boolean {
  selection = { target: chatKey, app }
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

/** Returns true only once for each selection, so that a single composer receives the app. */
export function takeApp(selectionToConsume: AppSelection): boolean {
  if (selectionToConsume !== selection) return false
  selection = null
  listeners.notify()
  return true
}

export const appMentionPrefix = (label: string) => `${formatMention(label)} `

export function addAppToDraft(draftText: string, appName: string): string {
  return draftText.startsWith(appMentionPrefix(appName)) ? draftText : appMentionPrefix(appName) + draftText
}

const draftAppKey = (chatKey: string) => DRAFT_APP_KEY_PREFIX + chatKey

export function keepDraftApp(chatKey: string | null | undefined, appMentionedInDraft: ChatApp | null): void {
  if (!chatKey) return
  if (appMentionedInDraft)
    outgoingMessageManager.store.set(draftAppKey(chatKey), JSON.stringify(appMentionedInDraft))
  else outgoingMessageManager.store.remove(draftAppKey(chatKey))
}

/** Returns the stored app only if the draft still begins with its name. */
export function readDraftApp(chatKey: string | null | undefined, draftText: string): ChatApp | null {
  if (!chatKey || !draftText) return null
  try {
    const stored: unknown = JSON.parse(outgoingMessageManager.store.get(draftAppKey(chatKey)) ?? 'null')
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
