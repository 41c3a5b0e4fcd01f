// What to do about a computer that can't be reached. It turns by itself once the computer is back.
import { useEffect, useRef } from 'react'
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { disc, radii, space, square, themedStyles, useColors, withAlpha } from '@/ui/theme/theme'

interface OfflineWakeSheetProps {
  open: boolean
  computerName: string
  connected: boolean
  removed: boolean
  reconnecting: boolean
  onReconnect: () => void
  onStartTask: () => void
  onOpenScreen: () => void
  onPairAgain: () => void
  onClose: () => void
}

interface Next {
  label: string
  spoken?: string
  icon?: IconName
  busy?: boolean
  /** Default: it closes the sheet first. */
  stays?: true
  run: () => void
}

export function OfflineWakeSheet(props: OfflineWakeSheetProps) {
  const { open, computerName: name, connected, removed, reconnecting, onClose } = props
  const t = useT()
  const wasConnected = useRef(connected)
  useEffect(() => {
    if (open && !wasConnected.current && connected && !removed) haptics.success()
    wasConnected.current = connected
  }, [open, connected, removed])

  const [title, words, first, second]: [string, string, Next, Next?] = removed
    ? [
        t('This phone was removed from your computer.'),
        t('This phone is no longer paired with Tarn. Sign in again with a new code.'),
        { label: t('Pair again'), run: props.onPairAgain },
      ]
    : connected
      ? [
          t('{name} is connected', { name }),
          t('You can start tasks on it or open its live screen right away.'),
          { label: t('Start a task'), run: props.onStartTask },
          { label: t('Live screen'), icon: 'screenShare', run: props.onOpenScreen },
        ]
      : [
          t('{name} is offline', { name }),
          t('Wake your computer and keep Tarn open to reconnect automatically.'),
          {
            label: reconnecting ? t('Reconnecting…') : t('Reconnect now'),
            spoken: t('Reconnect now'),
            icon: 'refresh',
            busy: reconnecting,
            stays: true,
            run: props.onReconnect,
          },
          { label: t('Pair a new computer'), run: props.onPairAgain },
        ]
  const button = (next: Next, look: 'strong' | 'quiet') => (
    <PillButton
      tall
      look={look}
      {...next}
      onPress={() => {
        haptics.selection()
        if (!next.stays) onClose()
        next.run()
      }}
    />
  )
  return (
    <PageSheet open={open} onClose={onClose} title={t('Remote Control')}>
      <View style={{ alignItems: 'center', gap: space.lg }}>
        <Companion {...{ connected, removed, reconnecting }} />
        <AppText variant="heading" tone="ink" style={CENTERED_TEXT}>
          {title}
        </AppText>
        <AppText tone="inkSecondary" style={CENTERED_TEXT}>
          {words}
        </AppText>
      </View>
      {button(first, 'strong')}
      {second && button(second, 'quiet')}
    </PageSheet>
  )
}

type Moment = Pick<OfflineWakeSheetProps, 'connected' | 'removed' | 'reconnecting'>

/** Asleep, waking, or awake. */
function Companion({ connected, removed, reconnecting }: Moment) {
  const styles = useStyles()
  const { danger, onColor } = useColors()
  if (removed)
    return (
      <View style={[styles.emblem, { backgroundColor: withAlpha(danger, 0.12) }]}>
        <Icon name="computerOff" size={28} color={danger} />
      </View>
    )
  const isAsleep = !connected && !reconnecting
  return (
    <View style={styles.frame}>
      <TarnbotAvatar
        size={64}
        color={isAsleep ? 'stone' : 'tarn'}
        status={connected ? 'done' : isAsleep ? 'sleeping' : 'working'}
      />
      {isAsleep && (
        <View style={styles.snore}>
          <AppText variant="captionMedium" tone="inkSecondary">
            zZ
          </AppText>
        </View>
      )}
      {connected && (
        <View style={styles.check}>
          <Icon name="check" size={14} color={onColor} />
        </View>
      )}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  emblem: disc(64),
  frame: square(72),
  snore: {
    position: 'absolute',
    top: 0,
    right: -8,
    paddingHorizontal: space.sm,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  check: { position: 'absolute', right: 0, bottom: 0, ...disc(22), backgroundColor: colors.success },
}))
