// The places whose screens stand. The tab bar, its menu, its editor, quick jump and the drawer offer no other.
import { PLACES, type Place, type PlaceId } from './places'

const IS_BUILT: Readonly<Record<PlaceId, boolean>> = {
  hubs: true,
  projects: true,
  images: true,
  tasks: true,
  apps: true,
  space: true,
  computer: true,
  tarnbots: true,
  settings: true,
}

export const BUILT_PLACES: readonly Place[] = PLACES.filter(({ id }) => IS_BUILT[id])

export function isBuiltPlace(id: unknown): id is PlaceId {
  return BUILT_PLACES.some(place => place.id === id)
}
