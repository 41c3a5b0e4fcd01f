// The parts of the header row. Their content comes from the focused screen's `ScreenChrome`, which describes its header
// and composer.
import { use } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useDrawerNeedsAttention } from '@/features/navigation/useTabNeedsAttention'
import { CanOpenDrawerContext, useDrawerActions } from '@/features/shell/drawer/drawerActions'
import { HEADER_HEIGHT } from '@/features/shell/frame/headerAndFooterLayout'
import type { HeaderPill, ScreenChrome } from '@/features/shell/frame/screenChrome'
import { useT } from '@/i18n'
import { CircleButton } from '@/ui/glass/CircleButton'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * A button given by the screen wins over the menu button. Without either, as with a pinned drawer,
 * a placeholder keeps the space.
 */
export function HeaderLeadingButton({ leading }: Pick<ScreenChrome, 'leading'>) {
  const hasDrawer = use(CanOpenDrawerContext)
  if (leading) return <CircleButton {...leading} />
  return hasDrawer ? <MenuButton /> : <ButtonPlaceholder />
}

function MenuButton() {
  const t = useT()
  const { open } = useDrawerActions()
  // The badge can only be seen, so the same flag also changes the label that screen readers speak.
  const needsYou = useDrawerNeedsAttention()
  return (
    <CircleButton
      icon="menuTarn"
      label={needsYou ? t('Menu, new replies') : t('Menu')}
      badge={needsYou}
      onPress={open}
    />
  )
}

/**
 * Shows the first that is set of `center`, `pill` and `title`. A subtitle without a title or pill
 * is not shown, and an empty title counts as none.
 */
export function HeaderTitle({ center, pill, title, subtitle }: ScreenChrome) {
  if (center) return center
  if (pill) return <Pill {...pill} />
  if (!title) return null
  return (
    <View style={{ maxWidth: '100%', alignItems: 'center' }}>
      <AppText variant="heading" tone="ink" numberOfLines={1} accessibilityRole="header">
        {title}
      </AppText>
      <Subtitle>{subtitle}</Subtitle>
    </View>
  )
}

function Subtitle({ children }: { children?: string }) {
  // Returns nothing for an empty subtitle too, so that no blank line pushes the title up.
  if (!children) return null
  return (
    <AppText variant="caption" tone="inkSecondary" numberOfLines={1} style={{ marginTop: 1 }}>
      {children}
    </AppText>
  )
}

/**
 * Without `onPress` the pill gets no accessibility label of its own. With it, `label` is the
 * fallback. A subtitle switches the label to the `uiMedium` variant.
 */
function Pill({ icon, label, subtitle, chevron, onPress, accessibilityLabel }: HeaderPill) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <LiquidView
      onPress={onPress}
      accessibilityLabel={onPress && (accessibilityLabel ?? label)}
      style={styles.pill}
      innerStyle={[styles.pillRow, { paddingLeft: icon ? 12 : 18 }]}
    >
      {icon}
      <View style={styles.pillTexts}>
        <AppText variant={subtitle ? 'uiMedium' : 'heading'} tone="ink" numberOfLines={1}>
          {label}
        </AppText>
        <Subtitle>{subtitle}</Subtitle>
      </View>
      {chevron && <Icon name="chevronDown" size={14} color={colors.inkSecondary} />}
    </LiquidView>
  )
}

export function HeaderRunningSpinner() {
  const t = useT()
  const { accent } = useColors()
  return (
    <ActivityIndicator
      size={20}
      color={accent}
      accessibilityLabel={t('Working…')}
      testID="header-running-spinner"
    />
  )
}

/**
 * Keep this order in step with `headerTrailingReactKey`, which tests `trailing` before `action` as
 * well.
 */
export function HeaderTrailing({ trailing, action }: ScreenChrome) {
  if (trailing) return trailing
  if (action) return <CircleButton {...action} />
  return <ButtonPlaceholder />
}

/** As wide as a button, so that the title stays centered. */
const ButtonPlaceholder = () => <View style={{ width: sizes.iconButtonVisual }} />

/**
 * React key for the content at the right end of the header. Screens with the same button have the same key, so that the
 * button stays mounted.
 */
export function headerTrailingReactKey(
  { headerKey, trailing, action }: ScreenChrome,
  sceneKey: string,
): string {
  // A shared key comes first, so screens that give the same `headerKey` keep the content mounted
  // even if it is custom.
  if (headerKey) return `shared:${headerKey}`
  // Custom content can't be compared between screens, so its key is bound to the scene.
  if (trailing) return `trailing:${sceneKey}`
  // An action with icon `plus` and label `New` gives `action:plus:New`. If either differs, the
  // button is mounted anew.
  return action ? `action:${action.icon}:${action.label}` : 'none'
}

/**
 * Only the texts shrink when the pill reaches its maximum width. With an icon 20 wide and a
 * chevron of 14, they get at most 220 - 12 - 18 - 20 - 14 - 2 × 10 = 136, and longer ones are cut
 * to one line.
 */
const useStyles = themedStyles(() => ({
  pill: { maxWidth: 220 },
  pillRow: { height: HEADER_HEIGHT, gap: 10, paddingRight: 18 },
  pillTexts: { flexShrink: 1, alignItems: 'center', paddingVertical: space.xxs },
}))
