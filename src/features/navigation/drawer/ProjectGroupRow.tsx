// Header row of a project's chats. Expands or collapses them, and starts a new chat in the project.
import { memo } from 'react'
import { Pressable, View } from 'react-native'
import { useShellT } from '@/features/shell/places/appShellTexts'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { resolveProjectColor } from '@/ui/projects/projectAppearance'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, sizes, themedStyles, useColors, useScheme } from '@/ui/theme/theme'
import { type DrawerProject, projectIconName } from './drawerItems'
import { useDrawerRowStyles } from './drawerRowParts'

interface ProjectGroupRowProps {
  project: DrawerProject
  /**
   * With 0 chats the chevron is left out and no expanded state is announced, because there is
   * nothing to unfold. The press handler still runs and gets the count, so the caller decides what
   * a press on an empty project does.
   */
  threadCount: number
  expanded: boolean
  /** At least one chat of the project is waiting for the user. */
  hasWaiting: boolean
  /**
   * Only dims the icon and the name. It doesn't suppress the dot, so `hasWaiting` must already
   * take muting into account.
   */
  muted: boolean
  onToggle: (project: DrawerProject, threadCount: number) => void
  onNewChat: (projectId: string) => void
  onLongPress: (project: DrawerProject) => void
}

/**
 * The toggle and the new chat button are siblings inside a plain view, not nested, so a press on
 * the compose icon doesn't also expand or collapse the project.
 */
export const ProjectGroupRow = memo(function ProjectGroupRow({
  project,
  threadCount,
  expanded,
  hasWaiting,
  muted,
  onToggle,
  onNewChat,
  onLongPress,
}: ProjectGroupRowProps) {
  const t = useT()
  const shellT = useShellT()
  const rowStyles = useDrawerRowStyles()
  const styles = useStyles()
  const { inkHint, inkSecondary } = useColors()
  const scheme = useScheme()
  const { id, name, coordinatorColor, color } = project
  // The dot stands in for chats that are folded away. Once the project is expanded, the waiting
  // chat's own row carries the indicator, and a second one here would repeat it.
  const showsDot = !expanded && hasWaiting
  const accessibility = useAccessibilityValue(showsDot ? t('Needs you') : undefined)
  // The coordinator's color wins over the project's own. For a project with `coordinatorColor`
  // "teal" and `color` "#111111", "teal" is resolved and "#111111" is passed as the fallback. A
  // muted row ignores the result and uses `inkHint`.
  const iconColor = resolveProjectColor(coordinatorColor || color, scheme, color || inkSecondary)
  return (
    <View testID={`drawer-project-group-${id}`} style={styles.line}>
      <RowButton
        testID={`drawer-project-toggle-${id}`}
        accessibilityRole="button"
        accessibilityLabel={name}
        {...accessibility.rowProps}
        {...(threadCount > 0 && { accessibilityState: { expanded } })}
        onPress={() => onToggle(project, threadCount)}
        {...longPressProps(() => onLongPress(project))}
        style={[rowStyles.row, styles.main]}
      >
        <Icon name={projectIconName(project)} size={sizes.iconSm} color={muted ? inkHint : iconColor} />
        <AppText
          variant="uiMedium"
          tone={muted ? 'inkSecondary' : 'ink'}
          numberOfLines={1}
          style={styles.name}
        >
          {name}
        </AppText>
        {showsDot && (
          <View
            {...accessibility.valueProps}
            aria-label={t('Needs you')}
            testID={`drawer-project-waiting-${id}`}
            style={rowStyles.dot}
          />
        )}
        {threadCount > 0 && (
          <Icon name={expanded ? 'chevronDown' : 'chevronRight'} size={14} color={inkHint} />
        )}
      </RowButton>
      <Pressable
        testID={`drawer-project-new-${id}`}
        accessibilityRole="button"
        accessibilityLabel={shellT('drawer.newChatIn', { name })}
        onPress={() => {
          // This callback takes only the id, unlike the toggle and the long press, which hand over
          // the whole project.
          haptics.selection()
          onNewChat(id)
        }}
        style={({ pressed }) => [styles.add, pressed && PRESSED_STYLE]}
      >
        <Icon name="compose" size={sizes.iconSm} color={inkHint} />
      </Pressable>
    </View>
  )
})

/**
 * `main` fills the width left by the fixed touch square, and `minWidth: 0` lets it get narrower
 * than its content. Together with `flexShrink` on the name, a long name is cut off instead of
 * pushing the dot, the chevron or the new chat button out of the row.
 */
const useStyles = themedStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'center' },
  main: { flex: 1, minWidth: 0 },
  name: { flexShrink: 1 },
  add: centeredSquareStyle(sizes.touch),
}))
