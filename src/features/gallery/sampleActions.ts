// What the rows of a chat ask for, in a gallery that has no computer: half a second, then a yes or a no.
import type { TranscriptActions } from '@/features/transcript/transcriptActions'

const LONG_ENOUGH_TO_SEE_MS = 500

const answer = <Reply>(reply: Reply) =>
  new Promise<Reply>(resolve => setTimeout(() => resolve(reply), LONG_ENOUGH_TO_SEE_MS))

const refuse = () =>
  new Promise<never>((_, reject) =>
    setTimeout(() => reject(new Error('The gallery has no computer')), LONG_ENOUGH_TO_SEE_MS),
  )

export const SAMPLE_ACTIONS: TranscriptActions = {
  stopTask: () => answer(undefined),
  retry: refuse,
  editAndResend: refuse,
  delivery: () => answer('ok'),
  stop: refuse,
  fork: refuse,
  connectPlugin: () => answer({}),
  sendFollowUp: () => answer(undefined),
  dismissPluginSuggestion: () => answer(undefined),
}
