// What the phone knows of the computer's apps while it runs. Kept here by itself, so that signing out can empty it
// without loading anything of the apps' screens.
import type { AppItem, AppSource, AppsListing } from '@/tarn/apps/records'

export type Listings = Readonly<Partial<Record<AppSource, AppsListing>>>

/** By pairing and project: the lists as they were last seen. */
export const rememberedApps = new Map<string, Listings>()

/** By computer and project: what the messages of a chat may mention. */
export const rememberedMentions = new Map<string, { askedAt: number; apps: readonly AppItem[] }>()

export function clearRememberedApps(): void {
  rememberedApps.clear()
  rememberedMentions.clear()
}
