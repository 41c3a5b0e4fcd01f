// How the computer is signed in to a service, for those that are signed in to by a code.
import { useAnswer, useQuestion } from '@/features/connection/useRemote'
import type { ServicePluginAuthStatus } from '@/tarn/apps/shapes'

interface ServiceAuth {
  /** Null while it isn't known. The last one stays until the next is there. */
  status: ServicePluginAuthStatus | null
  readAgain: () => void
}

/** `pluginId` is null for everything else. It is read anew when `connected` changes. */
export function useServiceAuth(pluginId: string | null, connected: boolean): ServiceAuth {
  const question = useQuestion('apps.serviceAuthStatus', pluginId === null ? null : { pluginId })
  const { data, error, refresh } = useAnswer(question, connected)
  return { status: error ? null : data, readAgain: () => void refresh() }
}
