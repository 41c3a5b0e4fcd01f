// The scene of the address on show.
import { useGlobalSearchParams, usePathname } from 'expo-router'
import { sceneKeyFor } from './sceneKeys'

export function useSceneKey(): string {
  const { sessionId } = useGlobalSearchParams<{ sessionId?: string }>()
  return sceneKeyFor(usePathname(), typeof sessionId === 'string' ? sessionId : undefined)
}
