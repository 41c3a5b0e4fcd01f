// Shown if there are no scheduled tasks. Offers several ways to create one.
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { panelBoxStyle, radii, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Fills the page with a short introduction and three ways to a first task: browsing templates,
 * describing the task in a chat, or opening the form. It keeps no state and does no navigation of
 * its own; each press gives haptic feedback and then calls the matching callback, and the parent
 * decides what happens next. The two secondary ways share one tile component, while browsing gets
 * the primary button.
 */
interface EmptyTaskListProps {
  onBrowse: () => void
  onSetUpInChat: () => void
  onOpenForm: () => void
}

export function EmptyTaskList({ onBrowse, onSetUpInChat, onOpenForm }: EmptyTaskListProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  return (
    <View style={styles.page}>
      <Icon name="calendarCheck" size={40} color={muted} />
      <AppText variant="heading" tone="ink" role="heading" style={CENTERED_TEXT}>
        {t('Schedule a task')}
      </AppText>
      <AppText tone="inkSecondary" style={[CENTERED_TEXT, styles.words]}>
        {t('Tarn can handle recurring tasks for you so you can stay focused.')}
      </AppText>
      <View style={styles.browse}>
        <PrimaryButton
          label={t('Browse templates')}
          onPress={() => {
            // The feedback comes first because the callback may take this view off the screen: in
            // the scheduled tasks screen, `onBrowse` switches to the templates tab, which no
            // longer renders it.
            haptics.selection()
            onBrowse()
          }}
        />
      </View>
      <View style={styles.ways}>
        <ActionTile icon="chat" label={t('Tell Tarn what should happen')} onPress={onSetUpInChat} />
        <ActionTile icon="sliders" label={t('Set up yourself')} onPress={onOpenForm} />
      </View>
      <AppText variant="caption" tone="inkSecondary" style={CENTERED_TEXT}>
        {t('Local scheduled tasks only run while your computer is awake and online.')}
      </AppText>
    </View>
  )
}

/**
 * The label is both the visible text and the accessible name, so the two can't drift apart. The
 * haptic feedback is built in, so callers pass only their plain action.
 */
function ActionTile({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) {
  const styles = useStyles()
  const { ink } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [styles.way, pressed && PRESSED_STYLE]}
    >
      <Icon name={icon} size={20} color={ink} />
      <AppText variant="secondary" tone="ink" style={CENTERED_TEXT}>
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * `page` centers its children, so `browse` and `ways` need `alignSelf: 'stretch'` to get the full
 * width. Without it, the row would shrink to its content and the two tiles, which share its width
 * equally through `flex: 1`, would have no free space to divide. `minHeight` lets a tile grow when
 * a long translation wraps.
 */
const useStyles = themedStyles(colors => ({
  page: { alignItems: 'center', gap: space.md, paddingTop: space.xxxl },
  words: { maxWidth: 300 },
  browse: { alignSelf: 'stretch', marginTop: space.xl },
  ways: { flexDirection: 'row', gap: space.lg, alignSelf: 'stretch', marginVertical: space.md },
  way: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    minHeight: 92,
    padding: space.lg,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
}))
