// Opens a chat that is known only by its id, as links and cards of agents name it.
import { type Href, router } from 'expo-router'

export function openSession(address: string): void {
  try {
    router.push(address as Href)
  } catch {
    // Before the first screen stands there is nowhere to go.
  }
}
