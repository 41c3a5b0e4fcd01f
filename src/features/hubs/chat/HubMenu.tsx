// The middle of the header of a hub's chat: its face and name, and what can be done with it.
import { useRouter } from 'expo-router'
import { useConnection } from '@/features/connection/useConnection'
import {
  type ProjectNotificationMode,
  usePinnedProjectIds,
  useProjectNotificationPrefs,
} from '@/features/projects/projectPreferences'
import { type TextKey, useT } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/promptState'
import { LiquidView } from '@/ui/glass/LiquidView'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import type { ChoiceItem } from '@/ui/menus/choices'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { HubFace } from './useHubFace'

interface HubMenuProps extends Pick<HubFace, 'name' | 'icon' | 'color'> {
  hubId: string
  onSettings: () => void
  /** Its name is another one now. */
  onRenamed: () => void
}

const MODES: readonly { mode: ProjectNotificationMode; label: TextKey; icon: IconName }[] = [
  { mode: 'all', label: 'Notify: All messages', icon: 'notifications' },
  { mode: 'needs-you', label: 'Notify: Needs me only', icon: 'raisedHand' },
  { mode: 'muted', label: 'Notify: Muted', icon: 'minus' },
]

export function HubMenu({ hubId, name, icon, color, onSettings, onRenamed }: HubMenuProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const router = useRouter()
  const { command } = useConnection()
  const { isPinned, togglePinned } = usePinnedProjectIds()
  const { modeOf, setMode } = useProjectNotificationPrefs()
  const pinned = isPinned(hubId)

  const rename = async () => {
    const wanted = await promptText({
      title: t('Rename project'),
      initial: name,
      confirm: t('Save'),
      placeholder: t('Project name'),
    })
    if (!wanted || wanted === name) return
    try {
      await command('projectHubs.configure', { hubId, name: wanted })
    } catch (failure) {
      return reportFailure(t('Couldn’t rename project'), failure)
    }
    haptics.success()
    onRenamed()
  }
  const own: ChoiceItem[] = [
    {
      label: t('Overview'),
      icon: 'tasks',
      onPress: () => router.push({ pathname: '/hubs/[hubId]', params: { hubId } }),
    },
    { label: t('Project settings'), icon: 'settings', onPress: onSettings },
    {
      label: pinned ? t('Unpin project') : t('Pin project'),
      icon: pinned ? 'unpin' : 'pin',
      onPress: () => {
        haptics.selection()
        togglePinned(hubId)
      },
    },
    { label: t('Rename'), icon: 'edit', onPress: () => void rename() },
  ]
  const notifications = MODES.map(
    ({ mode, label, icon }): ChoiceItem => ({
      label: t(label),
      icon,
      selected: modeOf(hubId) === mode,
      onPress: () => {
        haptics.selection()
        setMode(hubId, mode)
      },
    }),
  )
  return (
    <ChoiceMenu label={name} popoverWidth={232} sections={[own, notifications]}>
      <LiquidView innerStyle={styles.trigger}>
        <ProjectGlyph icon={icon} color={color} size={24} />
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={styles.name}>
          {name}
        </AppText>
        <Icon name="chevronDown" size={13} color={inkSecondary} />
      </LiquidView>
    </ChoiceMenu>
  )
}

const useStyles = themedStyles(() => ({
  trigger: { height: sizes.touch, gap: space.md, paddingHorizontal: space.lg },
  name: { flexShrink: 1 },
}))
