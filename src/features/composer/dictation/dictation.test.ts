/*
 * Checks how a recorded clip becomes text, and the small recording helpers, without network or
 * microphone. `transcribe` passes a fake `fetch` that notes each request and answers with a
 * prepared response. It returns the pending promise beside the list of requests, so a test can
 * look at the result, at a rejection and at what was sent. Failures are checked by the words that
 * the user gets to read.
 */
import { expect, test } from 'vitest'
import { describeMicrophoneError, formatElapsedSeconds, pickSupportedAudioMime } from './audioRecording'
import { type AudioClip, transcribeAudioClip } from './transcription'

const transcribe = (response: Response, more: Partial<AudioClip> = {}) => {
  const requests: { url: string; init?: RequestInit }[] = []
  const fetchImpl = async (url: unknown, init?: RequestInit) => {
    requests.push({ url: String(url), init })
    return response
  }
  // `more` is spread last, so a test can replace the bytes or `fetchImpl` itself; with its own
  // `fetchImpl` nothing lands in `requests`. The three bytes keep the clip from counting as empty.
  const text = transcribeAudioClip({ origin: 'http://desk/', bytes: new Uint8Array(3), fetchImpl, ...more })
  return { requests, text }
}

test('a clip is uploaded unchanged, with its metadata in the URL', async () => {
  // `text` wins over `transcript` and is trimmed. The blank `threadId` must not show up in the
  // URL, and the slash that ends the origin must not be doubled.
  const { requests, text } = transcribe(Response.json({ text: ' lamp ', transcript: 'no' }), {
    threadId: ' ',
    sessionToken: 's',
  })
  expect(await text).toBe('lamp')
  expect(requests[0]?.url).toBe(
    'http://desk/api/voice/transcribe?provider=codex&cwd=.&mimeType=audio%2Fwebm&sampleRateHz=48000&durationMs=1000&locale=en-US',
  )
  expect(requests[0]?.init?.headers).toEqual({ 'Content-Type': 'audio/webm', Authorization: 'Bearer s' })
  expect(await transcribe(Response.json({ transcript: 'yes' })).text).toBe('yes')
  // Valid JSON that is no object gives an empty text instead of an error.
  expect(await transcribe(Response.json(3)).text).toBe('')
})

test.each([
  ['No space left on device', 'Something went wrong on this phone. Try again, or reopen Tarn.'],
  ['Software caused connection abort', 'Reconnect to your computer to transcribe voice.'],
])('the error “%s” is explained in plain language', async (cause, message) => {
  // The reason stands only in the second line of the message, behind a general first line that is
  // the same in both cases.
  const fetchImpl = async () => {
    throw new Error(`Call to function 'NativeRequest.start' has been rejected.\n→ Caused by: ${cause}`)
  }
  const { text } = transcribe(new Response(), { fetchImpl })
  await expect(text).rejects.toThrow(message)
})

test.each([
  [403, 'sign in'],
  [413, 'too long'],
  [501, 'Update Tarn'],
  [500, "Couldn't transcribe"],
])('HTTP status %i has its own error message', async (status, message) => {
  // `toThrow` with a string looks for a part of the message, so the rest of the wording may
  // change.
  await expect(transcribe(new Response('', { status })).text).rejects.toThrow(message)
})

test("an empty recording isn't sent", async () => {
  const { requests, text } = transcribe(Response.json({}), { bytes: new Uint8Array() })
  await expect(text).rejects.toThrow("Didn't catch any speech")
  // The rejection alone wouldn't show that it came before the upload; the empty list does.
  expect(requests).toEqual([])
})

test('formats the elapsed time, picks a supported audio type and explains microphone errors', () => {
  expect([0, -5, 59.9, 65, 3600].map(formatElapsedSeconds)).toEqual(['0:00', '0:00', '0:59', '1:05', '60:00'])
  expect(pickSupportedAudioMime(type => type === 'audio/mp4')).toBe('audio/mp4')
  // Uses the default check: no type is found, and a missing `MediaRecorder` mustn't make it throw.
  expect(pickSupportedAudioMime()).toBeUndefined()
  expect(describeMicrophoneError(Object.assign(new Error(), { name: 'TrackStartError' }))).toContain('in use')
})
