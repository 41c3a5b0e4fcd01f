// Tells when the phone has nothing more to do with its computer, or begins anew with it. For what holds on to files, and
// for what one screen hands to the next beside its address; everything else is `cachePerPairing` and just gone.
import { dismissQuestions, isOpenedByApp } from '@/ui/dialogs/dialogQueue'
import { dismissTextPrompt } from '@/ui/dialogs/textPromptState'
import { createListeners } from '@/ui/listeners'

export const pairingEndListeners = createListeners()
// They were about something there, but for what a link asks.
pairingEndListeners.subscribe(() => dismissQuestions(dialog => !isOpenedByApp(dialog)))
pairingEndListeners.subscribe(dismissTextPrompt)
