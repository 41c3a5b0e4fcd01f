// A JavaScript dialog that a page in the agent's browser has opened. The page waits until the user answers it.
import { useEffect, useRef } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { siteNameOfUrl } from '@/i18n/names'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useElevation } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { RemoteScreenOverlayButton } from '../stage/RemoteScreenOverlayButton'
import { RemoteScreenTextInput } from '../stage/RemoteScreenTextInput'

export function RemoteJavaScriptDialog({
  session,
  dialog: { id, kind, message, tabId },
  isPortrait,
}: {
  session: RemoteSessionControls
  dialog: NonNullable<RemoteSessionControls['dialog']>
  /**
   * Must be the same value as in `RemoteControlBar`. The dialog leaves room for that bar: at the bottom in portrait, at
   * the side in landscape.
   */
  isPortrait: boolean
}) {
  const t = useT()
  const styles = useStyles()
  const { popover } = useElevation()
  // The dialog can open right under the user's finger. Ignore taps until the user has had time to read it.
  const isTooEarly = !useCanAnswer(`${id}\n${message}`)
  // Show which site is asking: a page in a background tab can open a dialog, too, for example to ask for a password.
  const { tabs } = session
  const { top } = useSafeAreaInsets()
  const isCompact = useIsShortWindow() || !isPortrait
  const field = useRef<TextInputHandle>(null)
  const { canSendInput } = session.leaseState
  // Hide the keyboard if the user loses control: it covers the button to take over again.
  useEffect(() => {
    if (!canSendInput) field.current?.blur()
  }, [canSendInput])
  const askingTab = tabId === undefined && tabs.length === 1 ? tabs[0] : tabs.find(tab => tab.tabId === tabId)
  return (
    <KeyboardAvoid behavior="padding" style={styles.layer}>
      <View
        style={[
          styles.room,
          isPortrait ? styles.aboveControls : styles.besideControls,
          isCompact && { paddingTop: top + TOP_ROW_HEIGHT },
        ]}
      >
        <View
          role="dialog"
          aria-label={t('Page dialog')}
          style={[popover, styles.card, isCompact && styles.low]}
        >
          <View style={isCompact && styles.line}>
            <AppText variant="heading">{t('Page dialog')}</AppText>
            <AppText variant="secondary" tone="muted" style={styles.site}>
              {siteNameOfUrl(askingTab?.url ?? '') ?? t('From one of the open pages')}
            </AppText>
          </View>
          <ScrollView style={styles.message} bounces={false}>
            <AppText tone="inkSecondary">{markInvisibleCharacters(message)}</AppText>
          </ScrollView>
          <View style={styles.actions}>
            {kind === 'prompt' && (
              <RemoteScreenTextInput
                ref={field}
                value={session.dialogPrompt}
                onChangeText={session.setDialogPrompt}
                placeholder={t('Type response…')}
                returnKeyType="done"
                style={isCompact ? styles.beside : styles.above}
              />
            )}
            <RemoteScreenOverlayButton
              label={t('Cancel')}
              disabled={isTooEarly}
              onPress={() => session.answerDialog(false)}
            />
            <RemoteScreenOverlayButton
              variant="primary"
              label={t('Confirm')}
              disabled={isTooEarly}
              onPress={() => session.answerDialog(true)}
            />
          </View>
        </View>
      </View>
    </KeyboardAvoid>
  )
}

/**
 * Space that the dialog leaves free, in points: at the top for the header, and for the controls at the bottom
 * (portrait) or at the side (landscape).
 */
const TOP_ROW_HEIGHT = sizes.touch + 2 * space.md
const CONTROLS_HEIGHT = 92
const CONTROLS_WIDTH = 136

const useStyles = themedStyles(colors => ({
  layer: {
    position: 'absolute',
    inset: 0,
    backgroundColor: colors.scrim,
  },
  room: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: space.xxl },
  aboveControls: { paddingVertical: CONTROLS_HEIGHT },
  besideControls: { paddingBottom: space.md, paddingHorizontal: CONTROLS_WIDTH },
  card: {
    width: '100%',
    maxWidth: 400,
    // Keeps the buttons visible if the page's message is long.
    maxHeight: '100%',
    gap: space.lg,
    padding: space.xxl,
    borderRadius: radii.popover,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  // Smaller spacing for landscape, where only three lines fit above the keyboard.
  low: { gap: space.sm, paddingVertical: space.md, paddingHorizontal: space.xl },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: space.md },
  site: { flexShrink: 1 },
  message: { flexGrow: 0, flexShrink: 1 },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    columnGap: space.md,
    rowGap: space.lg,
  },
  above: { width: '100%' },
  beside: { flex: 1 },
}))
