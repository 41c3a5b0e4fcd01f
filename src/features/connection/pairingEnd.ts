// Tells when the phone has nothing more to do with its computer, or begins anew with it. For what holds on to files, and
// for what one screen hands to the next beside its address; everything else is `perPairing` and just gone.
import { cameByItself, leaveQuestions } from '@/ui/dialogs/dialogQueue'
import { leavePrompt } from '@/ui/dialogs/promptState'
import { createListeners } from '@/ui/listeners'

export const pairingEnd = createListeners()
// They were about something there, but for what a link asks.
pairingEnd.subscribe(() => leaveQuestions(dialog => !cameByItself(dialog)))
pairingEnd.subscribe(leavePrompt)
