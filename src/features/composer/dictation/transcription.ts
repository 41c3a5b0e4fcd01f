// Transcribes a recorded audio clip on the paired computer. No screen uses this, because users dictate with their
// phone's keyboard.

import { platformNetworkClient } from '@/features/connection/platformNetworkClient'
import { formatLocale, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { isNetworkFailure, UPDATE_TARN } from '@/i18n/failures/knownFailureMessages'
import { failureMessage } from '@/i18n/failures/plainFailureText'
import { isRecord } from '@/tarn/tools/payloadValues'

/**
 * Joined directly to an origin whose trailing slashes were removed, so it has to keep its leading
 * slash.
 */
export const VOICE_TRANSCRIPTION_PATH = '/api/voice/transcribe'

/** Its message can be shown to the user. */
export class VoiceTranscriptionError extends Error {
  override name = 'VoiceTranscriptionError'
}

export interface AudioClip {
  /** Address of the paired computer. */
  origin: string
  /**
   * Sent as a bearer token. If it is missing or empty, the request has no Authorization header.
   */
  sessionToken?: string
  bytes: Blob | Uint8Array<ArrayBuffer>
  /** Default "audio/webm". */
  mimeType?: string
  /** Default "codex". */
  provider?: string
  providerInstanceId?: string
  cwd?: string
  threadId?: string
  /**
   * Rounded to a whole number. A missing, zero, negative or non-finite value is sent as 48000.
   */
  sampleRateHz?: number
  durationMs?: number
  /** Default: the app's locale. */
  locale?: string
  signal?: AbortSignal
  fetchImpl?: typeof fetch
}

/** Returns an empty string if nobody spoke. */
export async function transcribeAudioClip(clip: AudioClip): Promise<string> {
  const { bytes, sessionToken, signal, fetchImpl = platformNetworkClient.http.platformFetch } = clip
  const size = bytes instanceof Uint8Array ? bytes.length : bytes.size
  // Stops before any request is made, so an empty recording never reaches the computer.
  if (size === 0) throw new VoiceTranscriptionError(t("Didn't catch any speech. Try again."))
  const mimeType = nonEmpty(clip.mimeType) ?? 'audio/webm'
  // The body holds only the raw audio, so everything that describes it travels in the query
  // string. Blank optional ids are left out instead of being sent as empty values.
  const query = new URLSearchParams({
    provider: nonEmpty(clip.provider) ?? 'codex',
    cwd: nonEmpty(clip.cwd) ?? '.',
    mimeType,
    sampleRateHz: String(positiveInteger(clip.sampleRateHz) ?? 48_000),
    durationMs: String(positiveInteger(clip.durationMs) ?? 1000),
    ...optionalParam('providerInstanceId', clip.providerInstanceId),
    ...optionalParam('threadId', clip.threadId),
    locale: nonEmpty(clip.locale) ?? formatLocale(),
  })
  // `fetch` rejects only when no response arrives, and the `catch` handles that. Error statuses
  // resolve normally and are checked afterwards.
  const response = await fetchImpl(`${clip.origin.replace(/\/+$/, '')}${VOICE_TRANSCRIPTION_PATH}?${query}`, {
    method: 'POST',
    headers: { 'Content-Type': mimeType, ...(sessionToken && { Authorization: `Bearer ${sessionToken}` }) },
    body: bytes,
    signal: signal ?? null,
  }).catch(failure => {
    // Must come first, because an aborted request also rejects and would otherwise be reported as
    // a connection problem.
    if (signal?.aborted) throw new VoiceTranscriptionError(t('Cancel'))
    const offline = t('Reconnect to your computer to transcribe voice.')
    throw new VoiceTranscriptionError(
      isNetworkFailure(failureMessage(failure)) ? offline : detailedFailure(failure, offline),
    )
  })
  if (!response.ok) throw new VoiceTranscriptionError(httpErrorMessage(response.status))
  const result: unknown = await response.json()
  // `text` has priority, and values that aren't strings are skipped: `{ text: 5, transcript: ' hi
  // ' }` gives "hi". A response without either string gives an empty result, not an error.
  const texts = isRecord(result) ? [result.text, result.transcript] : []
  return String(texts.find(text => typeof text === 'string') ?? '').trim()
}

/**
 * Uses `||` because trimming "  " leaves an empty string, which `??` in the callers would accept
 * instead of their default.
 */
const nonEmpty = (text?: string) => text?.trim() || undefined
const positiveInteger = (number?: number) =>
  number !== undefined && Number.isFinite(number) && number > 0 ? Math.round(number) : undefined
/**
 * Returns an object to spread into the query. Spreading undefined adds nothing, so a blank value
 * leaves no key.
 */
const optionalParam = (name: string, text?: string) => {
  const value = nonEmpty(text)
  return value && { [name]: value }
}

function httpErrorMessage(status: number): string {
  if (status === 401 || status === 403) return t('Please sign in to Tarn on your computer first.')
  if (status === 413) return t('That recording is too long. Try a shorter clip.')
  if (status === 404 || status === 501) return t(UPDATE_TARN)
  return t("Couldn't transcribe that recording.")
}
