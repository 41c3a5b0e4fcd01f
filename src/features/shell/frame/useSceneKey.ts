// Returns the key of the current scene. Pages of the same scene, such as all chats, share one header and composer,
// which the frame keeps in place.
import { useGlobalSearchParams, usePathname } from 'expo-router'
import { sceneKeyFor } from './routePresentation'

export function useSceneKey(): string {
  const { sessionId } = useGlobalSearchParams<{ sessionId?: string }>()
  return sceneKeyFor(usePathname(), typeof sessionId === 'string' ? sessionId : undefined)
}
