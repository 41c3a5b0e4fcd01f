// Answers touches with small vibrations, if the user wants them. Nothing here ever fails or makes a touch wait.
import { keptChoice, oneOf, useKept } from '@/platform/keptChoice'
import { vibration } from '@/platform/vibration'

type HapticKind = 'send' | 'present' | 'selection' | 'success' | 'warning'

const setting = keptChoice('tarn.mobile.haptics', oneOf('on', 'off'), 'on')
const FEEDBACK = new Map<string, keyof NonNullable<typeof vibration>>([
  ['send', 'light'],
  ['present', 'light'],
  ['selection', 'selection'],
  ['success', 'success'],
  ['warning', 'warning'],
])

export const isHapticsEnabled = () => setting.get() === 'on'

export const setHapticsEnabled = (on: boolean) => setting.set(on ? 'on' : 'off')

export function useHapticsEnabled(): readonly [boolean, (on: boolean) => void] {
  const [now] = useKept(setting)
  return [now === 'on', setHapticsEnabled]
}

export async function triggerHaptic(kind: HapticKind): Promise<void> {
  const feedback = FEEDBACK.get(kind)
  if (!isHapticsEnabled() || !feedback) return
  try {
    await vibration?.[feedback]()
  } catch {
    // A phone that can't vibrate stays still.
  }
}

const play = (kind: HapticKind) => () => {
  void triggerHaptic(kind)
}

export const haptics = {
  send: play('send'),
  selection: play('selection'),
  present: play('present'),
  success: play('success'),
  warning: play('warning'),
  trigger: triggerHaptic,
}
