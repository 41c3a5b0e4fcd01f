import { NavigationRouteContext } from 'expo-router/react-navigation'
import { use } from 'react'

type Given = Readonly<Record<string, string | string[] | undefined>>

/**
 * What the address of a screen brings. The router's own `useLocalSearchParams`, which layouts need, decodes it a second
 * time, so that a file called "annual%20report.txt" would be looked for under another name. What is given twice names
 * nothing: screens count on texts.
 */
export function useAddressParams<Params extends object = Partial<Record<string, string>>>(): Params {
  return givenOnce(useAllAddressParams()) as Params
}

/** With the lists of what is given more than once. */
export const useAllAddressParams = (): Given => (use(NavigationRouteContext)?.params ?? NONE) as Given

const NONE: Given = {}
const cleared = new WeakMap<Given, Given>()

/** The same object for the same address. */
function givenOnce(params: Given): Given {
  if (!Object.values(params).some(Array.isArray)) return params
  const known = cleared.get(params)
  if (known) return known
  const once = Object.fromEntries(Object.entries(params).filter(([, value]) => !Array.isArray(value)))
  cleared.set(params, once)
  return once
}
