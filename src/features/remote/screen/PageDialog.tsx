// A dialog that a page in the agent's browser has opened, and that waits there for an answer.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { hostOf } from '@/tarn/tools/identity'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles, useElevation } from '@/ui/theme/theme'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import { StageButton } from '../stage/StageButton'
import { StageField } from '../stage/StageField'

/**
 * Shows the page's message on a card over a scrim and passes the user's answer to the session. The
 * card keeps no state: a prompt's text is read from and written to `session.dialogPrompt`, so
 * `answerDialog` is told only whether the user confirmed.
 */
export function PageDialog({
  session,
  dialog: { kind, message },
}: {
  session: RemoteSessionValue
  /**
   * Can't be null, so the caller has to render this component only while a dialog exists.
   */
  dialog: NonNullable<RemoteSessionValue['dialog']>
}) {
  const t = useT()
  const styles = useStyles()
  const { popover } = useElevation()
  // Whoever is asked for a password wants to know by whom.
  const site = hostOf(session.activeTab?.url ?? '')
    ?.split('@')
    .at(-1)
  // Only a `prompt` gets a text field; every other kind has the message and the same two buttons.
  // The site line is left out when the active tab's URL gives no host. No press handler is set on
  // the scrim, so a tap beside the card answers nothing.
  return (
    <KeyboardAvoid behavior="padding" style={styles.layer}>
      <View role="dialog" aria-label={t('Page dialog')} style={[popover, styles.card]}>
        <View>
          <AppText variant="heading">{t('Page dialog')}</AppText>
          {site && (
            <AppText variant="secondary" tone="muted" numberOfLines={1}>
              {site}
            </AppText>
          )}
        </View>
        <AppText tone="inkSecondary">{message}</AppText>
        {kind === 'prompt' && (
          <StageField
            value={session.dialogPrompt}
            onChangeText={session.setDialogPrompt}
            placeholder={t('Type response…')}
            returnKeyType="done"
          />
        )}
        <View style={styles.actions}>
          <StageButton label={t('Cancel')} onPress={() => session.answerDialog(false)} />
          <StageButton look="primary" label={t('Confirm')} onPress={() => session.answerDialog(true)} />
        </View>
      </View>
    </KeyboardAvoid>
  )
}

/**
 * The card fills the padded width up to 400: in a window 800 wide it stays at 400, centred by the
 * layer.
 */
const useStyles = themedStyles(colors => ({
  layer: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    padding: space.xxl,
    backgroundColor: colors.scrim,
  },
  card: {
    width: '100%',
    maxWidth: 400,
    gap: space.lg,
    padding: space.xxl,
    borderRadius: radii.popover,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  actions: { flexDirection: 'row', justifyContent: 'flex-end', gap: space.md },
}))
