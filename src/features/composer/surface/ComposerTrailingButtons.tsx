// The buttons at the end of the composer: send or stop, dictation, and permissions.
import type { ReactElement } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { stopButtonLabel, usePendingStopRequestState } from '@/features/stopping/pendingStopStatus'
import { t } from '@/i18n'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { RoundButton } from '@/ui/forms/RoundButton'
import { Icon } from '@/ui/icons/Icon'
import { sizes, useColors } from '@/ui/theme/theme'
import type { MessageComposition } from '../messageComposition'
import { useDraftValue } from '../messageCompositionHooks'
import { sendComposedMessage } from '../sendComposedMessage'
import { AgentPermissionButton, type AgentPermissionButtonContent } from './AgentPermissionButton'
import { trailingAction } from './composerLayout'

/**
 * Chooses the buttons from what the draft contains and what the chat is doing. `trailingAction`
 * turns that into a single action, so send and stop are never shown together. Dictation appears at
 * rest or whenever the composer is expanded, the permission icon only at rest while collapsed.
 * Being offline doesn't remove the send button but adds a pulsing dot to it. The stop button runs
 * the caller's `onStop` and takes its look from the pending request stored under `stopKey`.
 */
interface ComposerTrailingButtonsProps {
  composition: MessageComposition
  expanded: boolean
  busy: boolean
  /**
   * If this is missing, `canStop` is false and no stop button is drawn.
   */
  onStop?: () => Promise<unknown>
  /**
   * Identifies what the stop button stops. The app stores a stop request under this key until the computer confirms it.
   */
  stopKey?: string
  offline: boolean
  /**
   * Drops the hint about reconnecting from the send button. The dot still shows while offline.
   */
  sendsOffline: boolean
  dictation?: ReactElement | null
  permissionIndicator?: AgentPermissionButtonContent | null
}

export function ComposerTrailingButtons(props: ComposerTrailingButtonsProps) {
  const { composition, expanded, busy, onStop, offline, sendsOffline, dictation, permissionIndicator } = props
  // Spaces alone don't count as text, but one attachment is enough: "  " without files gives
  // false, and with a file true.
  const canSend = useDraftValue(
    composition,
    draft => draft.text.trim() !== '' || draft.attachments.length > 0,
  )
  const action = trailingAction({ canSend, busy, canStop: onStop !== undefined })
  return (
    <>
      {permissionIndicator && !expanded && action === 'rest' && (
        <AgentPermissionButton indicator={permissionIndicator} iconOnly />
      )}
      {(action === 'rest' || expanded) && dictation}
      {action === 'send' && (
        <RoundButton
          accent
          actOnPressIn
          icon="send"
          label={t('Send')}
          hint={offline && !sendsOffline ? t('Available once your computer reconnects') : undefined}
          onPress={() => sendComposedMessage(composition)}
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

interface StopButtonProps {
  composition: MessageComposition
  stopKey?: string
  onStop: () => Promise<unknown>
}

/** Also works without a connection. The stop request is then sent as soon as the phone reconnects. */
function StopButton({ composition, stopKey, onStop }: StopButtonProps) {
  const { paper } = useColors()
  // While there is a pending state, it supplies the label and a spinner replaces the stop icon.
  const pendingStopState = usePendingStopRequestState(stopKey)
  const stop = () => {
    // Taken before the request starts, so that a failure arriving later is reported with the title
    // from the time of the press. Undefined if the composer has no `trackTitle`.
    const formatTitle = composition.composerOptions.trackTitle?.()
    // A rejected stop ends here as a reported failure, so the press handler doesn't leave that
    // rejection unhandled.
    return onStop().catch(failure => reportFailure(t('Could not stop'), failure, formatTitle))
  }
  return (
    <RoundButton
      primary
      icon="stop"
      label={pendingStopState ? stopButtonLabel(pendingStopState) : t('Stop')}
      onPress={stop}
    >
      {pendingStopState ? (
        <ActivityIndicator aria-hidden size="small" color={paper} />
      ) : (
        <Icon name="stop" size={sizes.iconSm - 2} color={paper} />
      )}
    </RoundButton>
  )
}
