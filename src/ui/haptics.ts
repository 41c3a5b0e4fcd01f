// Responds to touches with short vibrations, unless the user has turned them off. These functions never throw and never
// delay a touch.
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'
import { vibrationApi } from '@/platform/vibrationApi'

/** "present" is for a menu or panel that opens. */
type HapticKind = 'send' | 'present' | 'selection' | 'success' | 'warning'

const setting = storedPreference('tarn.mobile.haptics', parseOneOf('on', 'off'), 'on')
const FEEDBACK = new Map<string, keyof NonNullable<typeof vibrationApi>>([
  ['send', 'light'],
  ['present', 'light'],
  ['selection', 'selection'],
  ['success', 'success'],
  ['warning', 'warning'],
])

export const isHapticsEnabled = () => setting.get() === 'on'

export const setHapticsEnabled = (on: boolean) => setting.set(on ? 'on' : 'off')

export function useHapticsEnabled(): readonly [boolean, (on: boolean) => void] {
  const [current] = usePreference(setting)
  return [current === 'on', setHapticsEnabled]
}

export async function triggerHaptic(hapticKind: HapticKind): Promise<void> {
  const feedback = FEEDBACK.get(hapticKind)
  if (!isHapticsEnabled() || !feedback) return
  try {
    await vibrationApi?.[feedback]()
  } catch {
    // Some phones can't vibrate.
  }
}

const createTrigger = (kind: HapticKind) => () => {
  void triggerHaptic(kind)
}

export const haptics = {
  send: createTrigger('send'),
  selection: createTrigger('selection'),
  present: createTrigger('present'),
  success: createTrigger('success'),
  warning: createTrigger('warning'),
  trigger: triggerHaptic,
}
