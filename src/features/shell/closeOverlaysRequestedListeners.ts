// Closes the panels that cover the pages, such as the drawer. Notified when something outside of these panels opens
// another page, for example a tap on a notification.
import { createListeners } from '@/ui/listeners'

export const closeOverlaysRequestedListeners = createListeners()
