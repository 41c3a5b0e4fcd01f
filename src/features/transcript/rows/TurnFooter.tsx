// The buttons below the newest reply after it is finished: copy, share, retry and more.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { removeUnrenderedMarkdown } from '@/features/markdown/text/removeUnrenderedMarkdown'
import { useT } from '@/i18n'
import { canShareText, shareText } from '@/platform/share'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { getTurnContextWindow } from '@/tarn/conversation/turnMetadata'
import { hasTurnMetrics } from '@/tarn/words/formatTurnMetrics'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { radii, sizes, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'
import { runAfterMenuCloses } from '../menus/runAfterMenuCloses'
import { useResendMessage } from '../menus/useResendMessage'
import { StepSheet } from '../sheets/StepSheet'
import { TurnMetricsSheet } from '../sheets/TurnMetricsSheet'

export interface TurnFooterProps {
  turn: Turn
  /** False if another element of the turn already offers to retry. */
  canRetry: boolean
  /** Called when the user opens the menu with more actions. These are shown in sheets that belong to the footer. */
  onOpenMenu?: () => void
  /** Hides the buttons, but not an open sheet. */
  hidesButtons?: boolean
}

/**
 * The buttons can disappear while a sheet is open. `MoreButton` therefore stays mounted and is
 * only told to hide its button: it holds the state of the sheets, which would be lost if it were
 * unmounted.
 */
export function TurnFooter({ turn, canRetry, onOpenMenu, hidesButtons = false }: TurnFooterProps) {
  const t = useT()
  // Without the second argument, the turn counts as the newest, so a retry edits the message in
  // place instead of sending a copy. A footer below an older turn would have to pass true to keep
  // the turns after it.
  const resend = useResendMessage(turn)
  const { metrics } = turn
  // Copy and Share use this processed text and are left out if nothing remains of it. The menu
  // gets the turn itself, and shows its unprocessed text for selection.
  const copyText = removeUnrenderedMarkdown(turn.copyText)
  const share = () => {
    haptics.selection()
    // A rejected share is ignored on purpose: without the catch, it would surface as an unhandled
    // rejection.
    shareText(copyText).catch(() => {})
  }
  return (
    <View style={row}>
      {!hidesButtons && (
        <>
          {copyText !== '' && <CopyButton text={copyText} />}
          {copyText !== '' && canShareText && (
            <FooterButton icon="share" label={t('Share')} onPress={share} />
          )}
          {canRetry && resend && (
            <FooterButton icon="refresh" label={t('Retry')} disabled={resend.busy} onPress={resend.send} />
          )}
        </>
      )}
      {(copyText !== '' || hasTurnMetrics(metrics)) && (
        <MoreButton turn={turn} isHidden={hidesButtons} onOpen={onOpenMenu} />
      )}
    </View>
  )
}

/**
 * One value for all sheets of the footer, so at most one of them is open at a time. Undefined
 * means none.
 */
type OpenSheet = 'menu' | 'text' | 'metrics'

interface MoreButtonProps {
  turn: Turn
  isHidden: boolean
  onOpen?: () => void
}

function MoreButton({ turn, isHidden, onOpen }: MoreButtonProps) {
  const t = useT()
  const [openSheet, setOpenSheet] = useState<OpenSheet>()
  const close = () => setOpenSheet(undefined)
  const { id, copyText, metrics, durationMs, completedAt } = turn
  // Opens the menu first and then informs the parent, which may hide the buttons in response. The
  // menu stays open, because its state is kept here.
  const open = () => {
    haptics.selection()
    setOpenSheet('menu')
    onOpen?.()
  }
  const entries: ChoiceItem[] = []
  // The chosen sheet shares its state with the menu. If it were set at once, closing the menu
  // could reset it to undefined through `close`, and the sheet would vanish. Waiting for the menu
  // avoids that.
  const add = (label: string, icon: IconName, sheet: OpenSheet) =>
    entries.push({ label, icon, onPress: () => runAfterMenuCloses(() => setOpenSheet(sheet)) })
  if (copyText !== '') add(t('Select text'), 'list', 'text')
  // Uses the same check as the footer, so a turn that has metrics but no text still gets a menu,
  // with this as its only entry.
  if (hasTurnMetrics(metrics)) add(t('Turn metrics'), 'metrics', 'metrics')
  return (
    <>
      {!isHidden && <FooterButton icon="more" label={t('More')} onPress={open} />}
      <MountOnFirstOpen open={openSheet === 'menu'}>
        {() => (
          <ChoiceSheet open={openSheet === 'menu'} onClose={close} title={t('More')} sections={[entries]} />
        )}
      </MountOnFirstOpen>
      <MountOnFirstOpen open={openSheet === 'text'}>
        {() => (
          <StepSheet open={openSheet === 'text'} onClose={close} title={t('Select text')} detail={copyText} />
        )}
      </MountOnFirstOpen>
      <MountOnFirstOpen open={openSheet === 'metrics'}>
        {() => (
          <TurnMetricsSheet
            isPresented={openSheet === 'metrics'}
            onDismiss={close}
            metrics={metrics ?? {}}
            elapsedMs={durationMs ?? null}
            completedAt={completedAt}
            {...getTurnContextWindow(id)}
          />
        )}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * How long the check mark and the label 'Copied' replace the normal ones, in milliseconds.
 */
const COPIED_MS = 2000

export function CopyButton({ text }: { text: string }) {
  const t = useT()
  const { success } = useColors()
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  const press = async () => {
    // The haptic confirms only a copy that succeeded.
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

/**
 * A disabled button looks like a pressed one: both get the filled background. Retry shows this
 * while the message is being sent again.
 */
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
      <Icon name={icon} size={ICON_SIZE} color={color ?? inkHint} />
    </Pressable>
  )
}

/**
 * Lower than the area that reacts to touch: `hitSlop` adds 4 above and 4 below, which makes 36 + 4
 * + 4 = 44.
 */
const BUTTON_HEIGHT = 36
/**
 * Also goes into the padding of the row. A button centres its icon, which leaves (sizes.touch -
 * 18) / 2 blank on each side; with a touch size of 44, that would be 13. The row starts that much
 * further left, so changing the size here keeps the icon aligned.
 */
const ICON_SIZE = 18

// Aligns the first icon with the text above.
const row = {
  flexDirection: 'row',
  paddingHorizontal: sizes.screenPadding - (sizes.touch - ICON_SIZE) / 2,
} as const

const useStyles = themedStyles(colors => ({
  button: {
    width: sizes.touch,
    height: BUTTON_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.control,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
