import { NavigationRouteContext } from 'expo-router/react-navigation'
import { use } from 'react'

type AllRouteParams = Readonly<Record<string, string | string[] | undefined>>

/**
 * Returns the parameters from a screen's URL, without those that occur more than once. Only layouts may use the
 * router's `useLocalSearchParams`. It decodes parameters twice, which changes file names such as "annual%20report.txt".
 */
export function useRouteParams<Params extends object = Partial<Record<string, string>>>(): Params {
  return withoutRepeated(useAllRouteParams()) as Params
}

/** Also returns parameters that occur more than once, as arrays. */
export const useAllRouteParams = (): AllRouteParams =>
  (use(NavigationRouteContext)?.params ?? NO_PARAMS) as AllRouteParams

const NO_PARAMS: AllRouteParams = {}
const singleValueParams = new WeakMap<AllRouteParams, AllRouteParams>()

/** Removes parameters that occur more than once. Returns the same object for the same parameters. */
function withoutRepeated(params: AllRouteParams): AllRouteParams {
  if (!Object.values(params).some(Array.isArray)) return params
  const cached = singleValueParams.get(params)
  if (cached) return cached
  const single = Object.fromEntries(Object.entries(params).filter(([, value]) => !Array.isArray(value)))
  singleValueParams.set(params, single)
  return single
}
