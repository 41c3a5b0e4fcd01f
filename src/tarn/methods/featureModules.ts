// The areas of the app that add to the vocabulary, in the order in which they are asked. Each is one record in
// the file of its area; the adapter's own words are in `adapter/coreMethods`.
import type { Tarnbot } from '../adapter/records'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { accountModule } from './account'
import { chatToolsModule } from './chatTools'
import { type FeatureModule, type Method, methodIn } from './featureModule'
import { filesModule } from './files'
import { gitModule } from './git'
import { mediaModule } from './media'
import { pluginsModule } from './plugins'
import { reportsModule } from './reports'
import { tarnbotModule } from './tarnbots'
import { textFileModule } from './textFile'

export const FEATURE_MODULES = [
  tarnbotModule,
  pluginsModule,
  filesModule,
  gitModule,
  textFileModule,
  mediaModule,
  accountModule,
  reportsModule,
  chatToolsModule,
] as const satisfies readonly FeatureModule[]

const modules: readonly FeatureModule[] = FEATURE_MODULES

export function featureMethod(name: string): Method | null {
  for (const { methods } of modules) {
    const method = methodIn(methods, name)
    if (method) return method
  }
  return null
}

/** The thread that some area knows the conversation to stand for, or null. */
export async function resolveFeatureConversation(
  adapter: TarnAdapter,
  conversationId: string,
): Promise<string | null> {
  for (const { resolveConversation } of modules) {
    const threadId = await resolveConversation?.(adapter, conversationId)
    if (threadId) return threadId
  }
  return null
}

/** An area that fails to tell its Tarnbots adds none: the lists matter more. */
export async function featureTarnbots(adapter: TarnAdapter): Promise<Tarnbot[]> {
  const rows: Tarnbot[] = []
  for (const { tarnbots } of modules) rows.push(...((await tarnbots?.(adapter).catch(() => null)) ?? []))
  return rows
}
