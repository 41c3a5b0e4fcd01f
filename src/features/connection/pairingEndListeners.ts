// Listeners that are called when the pairing ends or is replaced, for example to delete files of the old computer. For
// cached data, use `cachePerPairing` instead, which needs no cleanup.
import { dismissQuestions, isOpenedByApp } from '@/ui/dialogs/dialogQueue'
import { dismissTextPrompt } from '@/ui/dialogs/textPromptState'
import { createListeners } from '@/ui/listeners'

export const pairingEndListeners = createListeners()
// Close dialogs about the previous computer, except those that the app opened by itself, such as the one for a pairing
// link.
pairingEndListeners.subscribe(() => dismissQuestions(dialog => !isOpenedByApp(dialog)))
pairingEndListeners.subscribe(dismissTextPrompt)
