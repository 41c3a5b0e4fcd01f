import { NavigationRouteContext } from 'expo-router/react-navigation'
import { use } from 'react'

type AllRouteParams = Readonly<Record<string, string | string[] | undefined>>

/**
 * What the address of a screen brings. The router's own `useLocalSearchParams`, which layouts need, decodes it a second
 * time, so that a file called "annual%20report.txt" would be looked for under another name. What is given twice names
 * nothing: screens count on texts.
 */
export function useRouteParams<Params extends object = Partial<Record<string, string>>>(): Params {
  return withoutRepeated(useAllRouteParams()) as Params
}

/** With the lists of what is given more than once. */
export const useAllRouteParams = (): AllRouteParams =>
  (use(NavigationRouteContext)?.params ?? NO_PARAMS) as AllRouteParams

const NO_PARAMS: AllRouteParams = {}
const singleValueParams = new WeakMap<AllRouteParams, AllRouteParams>()

/** The same object for the same address. */
function withoutRepeated(params: AllRouteParams): AllRouteParams {
  if (!Object.values(params).some(Array.isArray)) return params
  const known = singleValueParams.get(params)
  if (known) return known
  const single = Object.fromEntries(Object.entries(params).filter(([, value]) => !Array.isArray(value)))
  singleValueParams.set(params, single)
  return single
}
