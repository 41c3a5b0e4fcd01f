// Whatever of the frame lies over the pages, as the drawer does, hears here that a tap outside the app leads to one, or a
// tap in the list beside them.
import { createListeners } from '@/ui/listeners'

export const externalNavigationEvents = createListeners()
