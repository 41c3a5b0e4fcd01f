// The composer's last button: it sends, stops the agent, or makes room for the others.
import type { ReactElement } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { stoppingText, usePressedStop } from '@/features/stopping/pressedStops'
import { t } from '@/i18n'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { RoundButton } from '@/ui/forms/RoundButton'
import { Icon } from '@/ui/icons/Icon'
import { sizes, useColors } from '@/ui/theme/theme'
import type { Composition } from '../composition'
import { send } from '../sendRoad'
import { useWritten } from '../useComposition'
import { trailingAction } from './measures'
import { PermissionButton, type PermissionIndicator } from './PermissionButton'

/**
 * `expanded` and `busy` come from the caller; whether there is something to send is read from the
 * composition itself.
 */
interface TrailingProps {
  composition: Composition
  expanded: boolean
  busy: boolean
  /**
   * Without it a busy chat shows no stop button, and the action falls back to rest.
   */
  onStop?: () => Promise<unknown>
  /** Under which the stop is held until the computer has confirmed it. */
  stopKey?: string
  offline: boolean
  /**
   * Only removes the hint about reconnecting. The pulsing dot on the send button depends on
   * `offline` alone.
   */
  sendsOffline: boolean
  dictation?: ReactElement | null
  permissionIndicator?: PermissionIndicator | null
}

export function Trailing(props: TrailingProps) {
  const { composition, expanded, busy, onStop, offline, sendsOffline, dictation, permissionIndicator } = props
  // Reduced to a boolean so that typing on does not redraw the button: from "a" to "ab" it stays
  // true. Text made of spaces alone does not count, but an attachment without text does.
  const canSend = useWritten(
    composition,
    written => written.text.trim() !== '' || written.attachments.length > 0,
  )
  // Sending wins over stopping. While the agent is busy, typing "ok" turns the stop button into
  // send, and clearing the field brings stop back.
  const action = trailingAction({ canSend, busy, canStop: onStop !== undefined })
  return (
    <>
      {permissionIndicator && !expanded && action === 'rest' && (
        <PermissionButton indicator={permissionIndicator} small />
      )}
      {(action === 'rest' || expanded) && dictation}
      {action === 'send' && (
        <RoundButton
          accent
          actOnPressIn
          icon="send"
          label={t('Send')}
          hint={offline && !sendsOffline ? t('Available once your computer reconnects') : undefined}
          onPress={() => send(composition)}
        />
      )}
      {action === 'send' && offline && (
        <View style={{ position: 'absolute', top: 4, right: 4, pointerEvents: 'none' }}>
          <PulsingDot />
        </View>
      )}
      {action === 'stop' && onStop && (
        <StopButton composition={composition} stopKey={props.stopKey} onStop={onStop} />
      )}
    </>
  )
}

/** Also without a link: the stop goes out as soon as there is one. */
interface StopButtonProps {
  composition: Composition
  stopKey?: string
  onStop: () => Promise<unknown>
}

/**
 * Shows the stop as pending for as long as `usePressedStop` returns something for `stopKey`, not
 * merely until the promise of `onStop` settles.
 */
function StopButton({ composition, stopKey, onStop }: StopButtonProps) {
  const { paper } = useColors()
  const pressed = usePressedStop(stopKey)
  const stop = () => {
    // Read at the press, before the wait, so that a late failure is reported with the chat it was
    // meant for. A host without `aboutChat` gives undefined.
    const titled = composition.host.aboutChat?.()
    return onStop().catch(failure => reportFailure(t('Could not stop'), failure, titled))
  }
  // The label changes along with the icon, so the spinner is hidden from screen readers.
  return (
    <RoundButton primary icon="stop" label={pressed ? stoppingText(pressed) : t('Stop')} onPress={stop}>
      {pressed ? (
        <ActivityIndicator aria-hidden size="small" color={paper} />
      ) : (
        <Icon name="stop" size={sizes.iconSm - 2} color={paper} />
      )}
    </RoundButton>
  )
}
