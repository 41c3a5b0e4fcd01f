import { NavigationRouteContext } from 'expo-router/react-navigation'
import { use } from 'react'

/**
 * What the address of a screen brings. The router's own `useLocalSearchParams`, which layouts need, decodes it a second
 * time, so that a file called "annual%20report.txt" would be looked for under another name.
 */
export function useAddressParams<Params extends object = Record<string, string | string[]>>(): Params {
  return (use(NavigationRouteContext)?.params ?? {}) as Params
}
