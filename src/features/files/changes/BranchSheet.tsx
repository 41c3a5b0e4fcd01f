import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useRemote } from '@/features/connection/useRemote'
import { useKeptText } from '@/features/sessions/keptFields'
import { useLanguage } from '@/i18n'
import type { BranchRecord } from '@/tarn/adapter/branchLists'
import type { GitStatusSummary, WorkingFolder } from '@/tarn/methods/git'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { useAsShown, useNewsSince } from '@/ui/consent/useAsShown'
import { tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { fromHere } from '@/ui/navigation/fromHere'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { branchWords } from './branchWords'
import type { ProjectGit } from './useProjectGit'

interface BranchSheetProps {
  open: boolean
  onClose: () => void
  folder: WorkingFolder
  git: Pick<ProjectGit, 'run'>
  /** Of the branch that is checked out. All that the sheet does is for what stood there when it opened. */
  status: GitStatusSummary
  /** Another one is by now, or something of it has changed. Resolves once that is shown. */
  onSwitched: () => Promise<unknown>
}

export function BranchSheet({ open, onClose, folder, git, status, onSwitched }: BranchSheetProps) {
  const language = useLanguage()
  const { inkSecondary } = useColors()
  const { data, error, loading, refresh } = useRemote('project.branches', open ? folder : null)
  // Once it is there it stays while it is read anew, as after a tunnel: somebody looks through it.
  const [isListed, setListed] = useState(false)
  if (open ? !isListed && data && !loading : isListed) setListed(open)
  const { busy, run } = useOneAtATime()
  const { since, showNews } = useNewsSince(open, onSwitched)
  // How far it is from its remote, the page says, as it is now.
  const seen = { ...status, branch: useAsShown(status.branch, since) ?? status.branch }
  const [newName, setNewName, takeSent] = useKeptText(
    `branch:${folder.projectId}:${folder.worktreePath ?? ''}`,
  )

  const change = (action: 'checkout' | 'createBranch', branch: string) => {
    if (!branch.trim()) return
    const goOn = fromHere()
    const isNew = action === 'createBranch'
    const title = branchWords(language, isNew ? 'notCreated' : 'notSwitched')
    void run(
      failure => {
        tell(title, failure)
        void refresh()
        void showNews()
      },
      async () => {
        await git.run({ action, branch, seen })
        if (isNew) {
          haptics.success()
          takeSent(branch)
        } else haptics.selection()
        goOn(onClose)
        void showNews()
      },
    )
  }
  return (
    <PageSheet
      open={open}
      onClose={onClose}
      title={branchWords(language, 'branches')}
      maxHeight="78%"
      testID="changes-branch-sheet"
    >
      <NewBranch
        name={newName}
        onName={setNewName}
        busy={busy}
        onCreate={() => change('createBranch', newName)}
      />
      {loading && !isListed ? (
        <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xl }} />
      ) : error ? (
        <Missing reason={error} onRetry={refresh} />
      ) : data && data.branches.length > 0 ? (
        <ChoiceCard>
          {data.branches.map(branch => (
            <Branch
              key={branch.name}
              branch={branch}
              disabled={busy}
              onPress={() => change('checkout', branch.name)}
            />
          ))}
        </ChoiceCard>
      ) : (
        <AppText tone="inkSecondary" style={{ textAlign: 'center', paddingVertical: space.xl }}>
          {branchWords(language, 'none')}
        </AppText>
      )}
    </PageSheet>
  )
}

interface NewBranchProps {
  name: string
  onName: (name: string) => void
  busy: boolean
  onCreate: () => void
}

function NewBranch({ name, onName, busy, onCreate }: NewBranchProps) {
  const styles = useStyles()
  const language = useLanguage()
  const disabled = busy || name.trim() === ''
  return (
    <View style={styles.new}>
      <AppTextInput
        value={name}
        onChangeText={onName}
        placeholder={branchWords(language, 'newName')}
        accessibilityLabel={branchWords(language, 'newName')}
        editable={!busy}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        onSubmitEditing={disabled ? undefined : onCreate}
        style={styles.field}
      />
      <PillButton
        tall
        look="strong"
        label={branchWords(language, 'createShort')}
        spoken={branchWords(language, 'create')}
        busy={busy}
        disabled={disabled}
        onPress={onCreate}
      />
    </View>
  )
}

interface BranchProps {
  branch: BranchRecord
  disabled: boolean
  onPress: () => void
}

function Branch({ branch: { name, current = false, isDefault }, disabled, onPress }: BranchProps) {
  const styles = useStyles()
  const language = useLanguage()
  const { accent, ink } = useColors()
  const spoken = useSpokenValue(isDefault ? branchWords(language, 'default') : undefined)
  return (
    <RowButton
      role="radio"
      aria-checked={current}
      aria-label={name}
      {...spoken.row}
      disabled={disabled || current}
      onPress={onPress}
      style={styles.branch}
    >
      <Icon name="branch" size={sizes.icon} color={current ? accent : ink} />
      <AppText variant={current ? 'uiMedium' : 'ui'} tone="ink" numberOfLines={1} style={{ flex: 1 }}>
        {name}
      </AppText>
      {isDefault && (
        <AppText {...spoken.value} variant="caption" tone="inkSecondary">
          {branchWords(language, 'default')}
        </AppText>
      )}
      {current && <Icon name="check" size={sizes.icon} color={accent} />}
    </RowButton>
  )
}

const useStyles = themedStyles(colors => ({
  new: { flexDirection: 'row', gap: space.md },
  field: {
    flex: 1,
    minWidth: 0,
    height: sizes.touch,
    paddingHorizontal: space.lg,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  branch: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
  },
}))
