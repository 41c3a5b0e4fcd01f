// The branch that is worked on, how it stands to its remote, and the way to another one.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useLanguage } from '@/i18n'
import type { GitStatusSummary, WorkingFolder } from '@/tarn/methods/git'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { BranchSheet } from './BranchSheet'
import { branchWords, remoteWords } from './branchWords'
import type { ProjectGit } from './useProjectGit'

interface BranchBarProps {
  folder: WorkingFolder
  status: GitStatusSummary
  git: ProjectGit
  /** Another branch is checked out. */
  onSwitched: () => Promise<unknown>
}

export function BranchBar({ folder, status, git, onSwitched }: BranchBarProps) {
  const styles = useStyles()
  const language = useLanguage()
  const { ink, inkHint } = useColors()
  const [open, setOpen] = useState(false)
  return (
    <View style={styles.bar}>
      <Pressable
        testID="changes-branch-button"
        role="button"
        aria-label={status.branch || branchWords(language, 'switch')}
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
      <AppText variant="secondary" tone="inkSecondary" numberOfLines={1} style={styles.standing}>
        {remoteWords(status, language)}
      </AppText>
      <BranchSheet
        open={open}
        onClose={() => setOpen(false)}
        folder={folder}
        git={git}
        status={status}
        onSwitched={onSwitched}
      />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  bar: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  standing: { ...tabularNums, flexShrink: 0 },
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
