// What can be done with the newest answer once it stands: copy, share, try again, and more.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { asCopied } from '@/features/markdown/text/copied'
import { useT } from '@/i18n'
import { canShareText, shareText } from '@/platform/share'
import { getTurnContextWindow } from '@/tarn/conversation/sideTables'
import type { Turn } from '@/tarn/conversation/types'
import { hasTurnMetrics } from '@/tarn/words/metrics'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { radii, sizes, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopied } from '@/ui/useCopied'
import { afterMenu } from '../menus/afterMenu'
import { useSendAgain } from '../menus/useSendAgain'
import { StepSheet } from '../sheets/StepSheet'
import { TurnMetricsSheet } from '../sheets/TurnMetricsSheet'

export interface TurnFooterProps {
  turn: Turn
  /** False where something else in the turn offers to try again. */
  retry: boolean
}

export function TurnFooter({ turn, retry }: TurnFooterProps) {
  const t = useT()
  const again = useSendAgain(turn)
  const { metrics } = turn
  const copyText = asCopied(turn.copyText)
  const share = () => {
    haptics.selection()
    shareText(copyText).catch(() => {})
  }
  return (
    <View style={row}>
      {copyText !== '' && <CopyButton text={copyText} />}
      {copyText !== '' && canShareText && <FooterButton icon="share" label={t('Share')} onPress={share} />}
      {retry && again && (
        <FooterButton icon="refresh" label={t('Retry')} disabled={again.busy} onPress={again.send} />
      )}
      {(copyText !== '' || hasTurnMetrics(metrics)) && <More turn={turn} />}
    </View>
  )
}

type Opened = 'menu' | 'text' | 'metrics'

function More({ turn }: { turn: Turn }) {
  const t = useT()
  const [opened, setOpened] = useState<Opened>()
  const close = () => setOpened(undefined)
  const { id, copyText, metrics, durationMs, completedAt } = turn
  const open = () => {
    haptics.selection()
    setOpened('menu')
  }
  const entries: ChoiceItem[] = []
  const add = (label: string, icon: IconName, sheet: Opened) =>
    entries.push({ label, icon, onPress: () => afterMenu(() => setOpened(sheet)) })
  if (copyText !== '') add(t('Select text'), 'list', 'text')
  if (hasTurnMetrics(metrics)) add(t('Turn metrics'), 'metrics', 'metrics')
  return (
    <>
      <FooterButton icon="more" label={t('More')} onPress={open} />
      <FromFirstOpening open={opened === 'menu'}>
        {() => (
          <ChoiceSheet open={opened === 'menu'} onClose={close} title={t('More')} sections={[entries]} />
        )}
      </FromFirstOpening>
      <FromFirstOpening open={opened === 'text'}>
        {() => (
          <StepSheet open={opened === 'text'} onClose={close} title={t('Select text')} detail={copyText} />
        )}
      </FromFirstOpening>
      <FromFirstOpening open={opened === 'metrics'}>
        {() => (
          <TurnMetricsSheet
            isPresented={opened === 'metrics'}
            onDismiss={close}
            metrics={metrics ?? {}}
            elapsedMs={durationMs ?? null}
            completedAt={completedAt}
            {...getTurnContextWindow(id)}
          />
        )}
      </FromFirstOpening>
    </>
  )
}

const COPIED_MS = 2000

export function CopyButton({ text }: { text: string }) {
  const t = useT()
  const { success } = useColors()
  const { isCopied, copy } = useCopied(text, COPIED_MS)
  const press = async () => {
    if (await copy()) haptics.send()
  }
  return (
    <FooterButton
      icon={isCopied ? 'check' : 'copy'}
      color={isCopied ? success : undefined}
      label={isCopied ? t('Copied') : t('Copy response')}
      onPress={() => void press()}
    />
  )
}

interface FooterButtonProps {
  icon: IconName
  label: string
  color?: string
  disabled?: boolean
  onPress: () => void
}

function FooterButton({ icon, label, color, disabled = false, onPress }: FooterButtonProps) {
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.pressed]}
    >
      <Icon name={icon} size={ICON} color={color ?? inkHint} />
    </Pressable>
  )
}

const SIDE = 36
const ICON = 18

// The first picture stands at the edge of the text above.
const row = {
  flexDirection: 'row',
  paddingHorizontal: sizes.screenPadding - (sizes.touch - ICON) / 2,
} as const

const useStyles = themedStyles(colors => ({
  button: {
    width: sizes.touch,
    height: SIDE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.control,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
