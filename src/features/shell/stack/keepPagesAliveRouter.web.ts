// Keeps the pages of the tab bar mounted in browsers, so that the next tap is fast. They are kept as preloaded routes,
// which the router hides and "Back" skips.
import type { Stack } from 'expo-router'
import type { ComponentProps } from 'react'
import { PLACES } from '../places/navigationDestinations'

type RouterOverride = NonNullable<ComponentProps<typeof Stack>['UNSTABLE_router']>
type StackState = Parameters<ReturnType<RouterOverride>['getStateForAction'] & {}>[0]
type StackRoute = StackState['routes'][number]

/** Limits the memory that hidden pages use. */
const MAX_HIDDEN_PAGES = 4

const PLACE_ROUTE_NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Whether a page may be kept: only the first page of a tab, and only if it was opened without parameters. */
function isPlainPlacePage({ name, params, state }: Pick<StackRoute, 'name' | 'params' | 'state'>): boolean {
  const isOnlyPage = !state || (state.routes.length === 1 && state.routes[0]?.name === 'index')
  const paramValues = [params, state?.routes[0]?.params].flatMap(each => Object.values(each ?? {}))
  return PLACE_ROUTE_NAMES.has(name) && isOnlyPage && paramValues.every(value => value === undefined)
}

export const keepPagesAliveRouter: RouterOverride = original => ({
  getStateForAction(state, action, options) {
    const requestedRoute =
      'payload' in action && action.payload ? (action.payload as Partial<StackRoute>) : {}
    const { name = '' } = requestedRoute
    const hiddenPage = state.routes.find((page, index) => index > state.index && page.name === name)
    const canReuse =
      hiddenPage && isPlainPlacePage({ name, params: requestedRoute.params, state: requestedRoute.state })
    const startState =
      hiddenPage && !canReuse ? { ...state, routes: state.routes.filter(page => page !== hiddenPage) } : state
    const result = original.getStateForAction(startState, action, options)
    if (typeof result !== 'object' || result === null) return result
    const { routes } = result.state
    const keys = new Set(routes.map(({ key }) => key))
    const closedPages = startState.routes.filter(page => !keys.has(page.key) && isPlainPlacePage(page))
    if (!canReuse && closedPages.length === 0) return result
    // Restore the nested state of the kept page. Otherwise, the router would create a new page inside it.
    const restoredRoutes = routes.map(page =>
      canReuse && page.key === hiddenPage.key ? { ...page, state: hiddenPage.state } : page,
    )
    const visibleRouteCount = result.state.index + 1
    const hiddenPages = [...closedPages, ...restoredRoutes.slice(visibleRouteCount)]
    const uniqueHiddenPages = hiddenPages.filter(
      (page, index) => hiddenPages.findIndex(other => other.name === page.name) === index,
    )
    const all = [
      ...restoredRoutes.slice(0, visibleRouteCount),
      ...uniqueHiddenPages.slice(0, MAX_HIDDEN_PAGES).map(page => ({ ...page, isPreloaded: true as const })),
    ]
    return { ...result, state: { ...result.state, routes: all } }
  },
})
