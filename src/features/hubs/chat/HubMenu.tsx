// Center of the header in a hub's chat: shows the icon and name of the hub, and opens its menu.
import { useRouter } from 'expo-router'
import { useT } from '@/i18n'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useHubMenuItems } from '../useHubMenuItems'
import type { HubSummary } from './useHubSummary'

/**
 * Turns the hub's name in the header into a menu trigger. Its first section mixes entries built
 * here with the pin and rename entries of useHubMenuItems, and the notification entries form a
 * second section. The menu holds no state of its own: opening the settings and reloading after a
 * rename are left to the callbacks of the parent.
 */
interface HubMenuProps extends Pick<HubSummary, 'name' | 'icon' | 'color'> {
  hubId: string
  onSettings: () => void
  onRenamed: () => void
}

export function HubMenu({ hubId, name, icon, color, onSettings, onRenamed }: HubMenuProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const router = useRouter()
  // `onRenamed` is handed on to the hook, because the name shown here is a prop and changes only
  // once the parent has newer data.
  const { pin, rename, notifications } = useHubMenuItems({ id: hubId, name }, onRenamed)
  const hubItems: ChoiceItem[] = [
    {
      label: t('Overview'),
      icon: 'tasks',
      // Pushed rather than replaced, so that going back returns to the chat.
      onPress: () => router.push({ pathname: '/hubs/[hubId]', params: { hubId } }),
    },
    { label: t('Project settings'), icon: 'settings', onPress: onSettings },
    pin,
    rename,
  ]
  return (
    <ChoiceMenu label={name} popoverWidth={232} sections={[hubItems, notifications]}>
      <LiquidView innerStyle={styles.trigger}>
        <ProjectGlyph icon={icon} color={color} size={24} />
        <AppText variant="secondary" tone="ink" numberOfLines={1} style={styles.name}>
          {name}
        </AppText>
        <Icon name="chevronDown" size={13} color={inkSecondary} />
      </LiquidView>
    </ChoiceMenu>
  )
}

/**
 * Only the name may shrink. A long one is cut off in its single line, while the glyph and the
 * chevron keep their size.
 */
const useStyles = themedStyles(() => ({
  // Small padding, because the name has to fit between three header buttons.
  trigger: { height: sizes.touch, gap: space.sm, paddingHorizontal: 10 },
  name: { flexShrink: 1 },
}))
