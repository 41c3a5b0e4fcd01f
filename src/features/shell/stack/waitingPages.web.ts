// A browser keeps the pages of the tab bar's places when they are left, so that the next tap finds them built. They
// wait behind the stack, where the router keeps screens that were made ahead: hidden, and out of Back's way.
import type { Stack } from 'expo-router'
import type { ComponentProps } from 'react'
import { PLACES } from '../places/places'

type RouterOverride = NonNullable<ComponentProps<typeof Stack>['UNSTABLE_router']>
type StackState = Parameters<ReturnType<RouterOverride>['getStateForAction'] & {}>[0]
type Page = StackState['routes'][number]

/** Each holds its views in memory. */
const AT_MOST = 4

const NAMES = new Set<string>(PLACES.map(({ id }) => id))

/** Pages over the place's own begin anew, and so does one that was opened with wishes. */
function isHome({ name, params, state }: Pick<Page, 'name' | 'params' | 'state'>): boolean {
  const isOnlyPage = !state || (state.routes.length === 1 && state.routes[0]?.name === 'index')
  const wishes = [params, state?.routes[0]?.params].flatMap(each => Object.values(each ?? {}))
  return NAMES.has(name) && isOnlyPage && wishes.every(wish => wish === undefined)
}

export const waitingPages: RouterOverride = original => ({
  getStateForAction(state, action, options) {
    const wanted = 'payload' in action && action.payload ? (action.payload as Partial<Page>) : {}
    const { name = '' } = wanted
    const waits = state.routes.find((page, place) => place > state.index && page.name === name)
    const fits = waits && isHome({ name, params: wanted.params, state: wanted.state })
    const from = waits && !fits ? { ...state, routes: state.routes.filter(page => page !== waits) } : state
    const result = original.getStateForAction(from, action, options)
    if (typeof result !== 'object' || result === null) return result
    const { routes } = result.state
    const keys = new Set(routes.map(({ key }) => key))
    const left = from.routes.filter(page => !keys.has(page.key) && isHome(page))
    if (!fits && left.length === 0) return result
    // The router would give it a new page inside.
    const shown = routes.map(page =>
      fits && page.key === waits.key ? { ...page, state: waits.state } : page,
    )
    const now = result.state.index + 1
    const behind = [...left, ...shown.slice(now)]
    const kept = behind.filter((page, place) => behind.findIndex(other => other.name === page.name) === place)
    const all = [
      ...shown.slice(0, now),
      ...kept.slice(0, AT_MOST).map(page => ({ ...page, isPreloaded: true as const })),
    ]
    return { ...result, state: { ...result.state, routes: all } }
  },
})
