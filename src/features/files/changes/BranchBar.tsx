// Shows the current branch and how it differs from its remote. Pressing the branch opens a sheet to switch to another
// one.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useLanguage } from '@/i18n'
import type { GitStatusSummary, ProjectOrWorktree } from '@/tarn/methods/gitMethods'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { BranchSheet } from './BranchSheet'
import { formatGitBranchText, remoteStatusText } from './gitBranchTexts'
import type { ProjectGitState } from './useProjectGit'

interface BranchBarProps {
  folder: ProjectOrWorktree
  status: GitStatusSummary
  git: ProjectGitState
  /** Called when the branch or its status may have changed. Resolves once the new status is shown. */
  onBranchChanged: () => Promise<unknown>
}

/**
 * Passes the same status to its own labels and to the sheet, so both show the same branch. The
 * sheet stays mounted while closed and gets only the open flag, so an action that is still running
 * there isn't cut off by closing it.
 */
export function BranchBar({ folder, status, git, onBranchChanged }: BranchBarProps) {
  const styles = useStyles()
  const language = useLanguage()
  const { ink, inkHint } = useColors()
  const [open, setOpen] = useState(false)
  // The branch name can be empty. The button then shows "HEAD", and screen readers get the text
  // for switching branches instead of an empty label.
  return (
    <View style={styles.bar}>
      <Pressable
        testID="changes-branch-button"
        role="button"
        aria-label={status.branch || formatGitBranchText(language, 'switch')}
        hitSlop={space.xs}
        onPress={() => {
          haptics.selection()
          setOpen(true)
        }}
        style={({ pressed }) => [styles.pill, pressed && styles.pressed]}
      >
        <Icon name="branch" size={sizes.iconSm} color={ink} />
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flexShrink: 1 }}>
          {status.branch || 'HEAD'}
        </AppText>
        <Icon name="chevronDown" size={sizes.iconSm} color={inkHint} />
      </Pressable>
      <AppText variant="secondary" tone="inkSecondary" numberOfLines={1} style={styles.remoteStatus}>
        {remoteStatusText(status, language)}
      </AppText>
      <BranchSheet
        open={open}
        onClose={() => setOpen(false)}
        folder={folder}
        git={git}
        status={status}
        onBranchChanged={onBranchChanged}
      />
    </View>
  )
}

/**
 * Only the pill can shrink. A long branch name is cut off on one line, while the remote status
 * keeps its full width. Tabular digits stop the status from changing width when, for example, 11
 * becomes 48.
 */
const useStyles = themedStyles(colors => ({
  bar: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  remoteStatus: { ...tabularNums, flexShrink: 0 },
  pill: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 38,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { backgroundColor: colors.fillActive },
}))
