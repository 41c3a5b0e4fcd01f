// A browser keeps the pages of the tab bar's places when they are left, so that the next tap finds them built. They
// wait behind the stack, where the router keeps screens that were made ahead: hidden, and out of Back's way.
import type { Stack } from 'expo-router'
import type { ComponentProps } from 'react'
import { PLACES } from '../places/places'

type RouterOverride = NonNullable<ComponentProps<typeof Stack>['UNSTABLE_router']>
type StackState = Parameters<ReturnType<RouterOverride>['getStateForAction'] & {}>[0]
type StackRoute = StackState['routes'][number]

/** Each holds its views in memory. */
const MAX_KEPT_PAGES = 4

const PLACE_ROUTE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Pages over the place's own begin anew, and so does one that was opened with wishes. */
function isPlainPlacePage({ name, params, state }: Pick<StackRoute, 'name' | 'params' | 'state'>): boolean {
  const isOnlyPage = !state || (state.routes.length === 1 && state.routes[0]?.name === 'index')
  const paramValues = [params, state?.routes[0]?.params].flatMap(each => Object.values(each ?? {}))
  return PLACE_ROUTE_NAMES.has(name) && isOnlyPage && paramValues.every(wish => wish === undefined)
}

export const keepAliveRouter: RouterOverride = original => ({
  getStateForAction(state, action, options) {
    const wanted = 'payload' in action && action.payload ? (action.payload as Partial<StackRoute>) : {}
    const { name = '' } = wanted
    const keptPage = state.routes.find((page, place) => place > state.index && page.name === name)
    const canReuse = keptPage && isPlainPlacePage({ name, params: wanted.params, state: wanted.state })
    const from =
      keptPage && !canReuse ? { ...state, routes: state.routes.filter(page => page !== keptPage) } : state
    const result = original.getStateForAction(from, action, options)
    if (typeof result !== 'object' || result === null) return result
    const { routes } = result.state
    const keys = new Set(routes.map(({ key }) => key))
    const leftPages = from.routes.filter(page => !keys.has(page.key) && isPlainPlacePage(page))
    if (!canReuse && leftPages.length === 0) return result
    // The router would give it a new page inside.
    const shown = routes.map(page =>
      canReuse && page.key === keptPage.key ? { ...page, state: keptPage.state } : page,
    )
    const now = result.state.index + 1
    const behind = [...leftPages, ...shown.slice(now)]
    const kept = behind.filter((page, place) => behind.findIndex(other => other.name === page.name) === place)
    const all = [
      ...shown.slice(0, now),
      ...kept.slice(0, MAX_KEPT_PAGES).map(page => ({ ...page, isPreloaded: true as const })),
    ]
    return { ...result, state: { ...result.state, routes: all } }
  },
})
