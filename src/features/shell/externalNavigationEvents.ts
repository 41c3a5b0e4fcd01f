// Tells panels that cover the pages, such as the drawer, to close. Sent when another page is opened from outside of
// them, for example by a tap on a notification.
import { createListeners } from '@/ui/listeners'

export const externalNavigationEvents = createListeners()
