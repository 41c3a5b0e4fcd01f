// Fake transcript actions for the gallery, which has no computer. Each one succeeds or fails after half a second.
import type { TranscriptActions } from '@/features/transcript/transcriptActions'

const RESPONSE_DELAY_MS = 500

const resolveLater = <Value>(value: Value) =>
  new Promise<Value>(resolve => setTimeout(() => resolve(value), RESPONSE_DELAY_MS))

const rejectLater = () =>
  new Promise<never>((_, reject) =>
    setTimeout(() => reject(new Error('The gallery has no computer')), RESPONSE_DELAY_MS),
  )

export const SAMPLE_TRANSCRIPT_ACTIONS: TranscriptActions = {
  stopTask: () => resolveLater(undefined),
  retry: rejectLater,
  editAndResend: rejectLater,
  resendAsNewMessage: rejectLater,
  delivery: () => resolveLater('ok'),
  stop: rejectLater,
  fork: rejectLater,
  connectPlugin: () => resolveLater({}),
  sendFollowUp: () => resolveLater(undefined),
  dismissPluginSuggestion: () => resolveLater(undefined),
}
