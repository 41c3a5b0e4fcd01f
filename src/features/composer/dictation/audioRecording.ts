// Helpers for recording speech. No screen uses them, because users dictate with their phone's keyboard.
import { t } from '@/i18n'

export const canRecordInBrowser = (): boolean => false

/**
 * The order is the preference: the first type that the platform supports is taken.
 */
const AUDIO_TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4', 'audio/ogg;codecs=opus']

/**
 * Looks `MediaRecorder` up only when called, so the module also loads where that global doesn't
 * exist. The call then throws, and `pickSupportedAudioMime` counts the type as unsupported.
 */
const platformSupports = (type: string): boolean => MediaRecorder.isTypeSupported(type)

/** Returns the best audio type that the platform can record, or undefined if there is none. */
export function pickSupportedAudioMime(supports = platformSupports): string | undefined {
  return AUDIO_TYPES.find(type => {
    try {
      return supports(type)
    } catch {
      return false
    }
  })
}

type MicrophonePermission = 'unsupported' | 'prompt' | 'granted' | 'denied'

export async function queryMicrophonePermission(isRecordingSupported = true): Promise<MicrophonePermission> {
  // `typeof` doesn't throw for a global that was never declared, as a plain reference would.
  const canCapture = typeof MediaRecorder !== 'undefined' && globalThis.navigator?.mediaDevices?.getUserMedia
  if (!isRecordingSupported || !canCapture) return 'unsupported'
  try {
    return (await navigator.permissions.query({ name: 'microphone' as PermissionName })).state
  } catch {
    // Some browsers reject a query for this name or have no `permissions` at all. The state is
    // then unknown, and only asking for the microphone can tell.
    return 'prompt'
  }
}

export function describeMicrophoneError(failure: unknown): string {
  // The error's name decides, not its message. Anything thrown that is no `Error` gets the advice
  // about access, like an unknown name.
  switch (failure instanceof Error ? failure.name : '') {
    case 'NotFoundError':
    case 'DevicesNotFoundError':
      return t('No microphone was found on this device.')
    case 'NotReadableError':
    case 'TrackStartError':
      return t('Your microphone is in use by another app.')
    case 'NotSupportedError':
    case 'SecurityError':
      return t("Couldn't transcribe that recording.")
    default:
      return t('Allow microphone access to dictate messages.')
  }
}

export function formatElapsedSeconds(seconds: number): string {
  // Rounds down before splitting, so that 59.9 gives 0:59 and never 0:60. Minutes don't roll over
  // into hours: 3600 gives 60:00.
  const totalSeconds = Math.max(0, Math.floor(seconds))
  return `${Math.floor(totalSeconds / 60)}:${String(totalSeconds % 60).padStart(2, '0')}`
}
