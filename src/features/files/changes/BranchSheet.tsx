/*
 * Lists the branches of a project or worktree, and lets the user switch to one or create a new
 * one. Both actions go through changeBranch, which runs one at a time and sends along the status
 * that the user saw. On success the sheet closes; on failure it reports the error and loads the
 * list again. Either way the status is refreshed afterwards. The name typed for a new branch is
 * kept as a draft, separate from the sheet's other state.
 */
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useRemote } from '@/features/connection/useRemote'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useLanguage } from '@/i18n'
import type { BranchRecord } from '@/tarn/adapter/branchLists'
import { PartialFailureError } from '@/tarn/link/requestErrors'
import type { GitStatusSummary, ProjectOrWorktree } from '@/tarn/methods/gitMethods'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { useFreezeKey, useFrozenValue } from '@/ui/consent/useFrozenValue'
import { tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { formatGitBranchText } from './gitBranchTexts'
import type { ProjectGitState } from './useProjectGit'

/**
 * Only the run function of the git state is needed here. The branch list comes from the sheet's
 * own request.
 */
interface BranchSheetProps {
  open: boolean
  onClose: () => void
  folder: ProjectOrWorktree
  git: Pick<ProjectGitState, 'run'>
  /**
   * The status of the current branch. The sheet's actions only work if the branch is still the one that was checked out
   * when the sheet opened.
   */
  status: GitStatusSummary
  /** Called when the branch or its status may have changed. Resolves once the new status is shown. */
  onBranchChanged: () => Promise<unknown>
}

export function BranchSheet({ open, onClose, folder, git, status, onBranchChanged }: BranchSheetProps) {
  const language = useLanguage()
  const { inkSecondary } = useColors()
  // A closed sheet passes null and requests nothing. Opening it starts the request.
  const { data, error, loading, refresh } = useRemote('project.branches', open ? folder : null)
  // Once the list has loaded, it stays visible while it loads again, for example after a lost connection. The user may
  // be reading it.
  const [hasLoaded, setHasLoaded] = useState(false)
  // Set during rendering, which React allows if the condition turns false afterwards. While open,
  // it switches to true once data has arrived and loading has ended. After closing, it switches
  // back to false, so the next opening shows the spinner until its list is there.
  if (open ? !hasLoaded && data && !loading : hasLoaded) setHasLoaded(open)
  // Shared by switching and creating, so neither can start while the other is running. The form
  // and all rows are disabled by the same busy flag.
  const { busy, run } = useOneAtATime()
  const { freezeKey, refreshFrozenValues } = useFreezeKey(open, onBranchChanged)
  // While the sheet is open, its branch name doesn't change. The numbers of commits to push and pull do, as on the page
  // behind the sheet.
  const seenStatus = { ...status, branch: useFrozenValue(status.branch, freezeKey) ?? status.branch }
  // The key contains the worktree, so a name typed for one worktree doesn't appear in another. The
  // main folder uses an empty last part.
  const [newName, setNewName, removeSent] = useFieldDraft(
    `branch:${folder.projectId}:${folder.worktreePath ?? ''}`,
  )

  // Switches to an existing branch or creates a new one, depending on the action. The name is sent
  // as given. It is trimmed only to check that it isn't blank.
  const changeBranch = (action: 'checkout' | 'createBranch', branch: string) => {
    if (!branch.trim()) return
    // Taken before the request starts, because it has to remember the page the user is on now. If
    // the user has left by the time git responds, the sheet's onClose isn't called from here.
    const ifStillHere = guardNavigation()
    const isNew = action === 'createBranch'
    const title = formatGitBranchText(language, isNew ? 'notCreated' : 'notSwitched')
    // The failure handler comes first, the action second.
    void run(
      failure => {
        tell(title, failure)
        // After a partial failure the name is removed from the draft, as after a success. After
        // other failures it stays in the field for another attempt.
        if (failure instanceof PartialFailureError) removeSent(branch)
        // The failure may mean that the list or the current branch is out of date, so both are
        // loaded again. Neither is awaited, so the sheet becomes usable again without waiting for
        // them.
        void refresh()
        void refreshFrozenValues()
      },
      async () => {
        // Sends the branch name frozen at opening together with the latest commit counts. If this
        // throws, nothing below runs: the sheet stays open and the failure handler takes over.
        await git.run({ action, branch, seen: seenStatus })
        if (isNew) {
          haptics.success()
          removeSent(branch)
        } else haptics.selection()
        // Closes first and refreshes in the background, so that the sheet doesn't stay open until
        // the new status arrives.
        ifStillHere(onClose)
        void refreshFrozenValues()
      },
    )
  }
  // The order of the cases matters. The spinner appears only before the first list, so loading
  // again keeps the rows in place. An error replaces the list, and the text for no branches is
  // left for a response without entries.
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={formatGitBranchText(language, 'branches')}
      maxHeight="78%"
      testID="changes-branch-sheet"
    >
      <NewBranchForm
        name={newName}
        onNameChange={setNewName}
        busy={busy}
        onCreate={() => changeBranch('createBranch', newName)}
      />
      {loading && !hasLoaded ? (
        <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xl }} />
      ) : error ? (
        <MissingContentNotice reason={error} onRetry={refresh} />
      ) : data && data.branches.length > 0 ? (
        <ChoiceCard>
          {data.branches.map(branch => (
            <BranchRow
              key={branch.name}
              branch={branch}
              disabled={busy}
              onPress={() => changeBranch('checkout', branch.name)}
            />
          ))}
        </ChoiceCard>
      ) : (
        <AppText tone="inkSecondary" style={{ textAlign: 'center', paddingVertical: space.xl }}>
          {formatGitBranchText(language, 'none')}
        </AppText>
      )}
    </ScrollableSheet>
  )
}

interface NewBranchFormProps {
  name: string
  onNameChange: (name: string) => void
  busy: boolean
  onCreate: () => void
}

/**
 * The name lives in the parent, which needs it for the request and the draft. A name made only of
 * spaces, or a running action, disables the button and also removes the handler of the keyboard's
 * done key, so neither way can submit.
 */
function NewBranchForm({ name, onNameChange, busy, onCreate }: NewBranchFormProps) {
  const styles = useStyles()
  const language = useLanguage()
  const disabled = busy || name.trim() === ''
  return (
    <View style={styles.new}>
      <AppTextInput
        value={name}
        onChangeText={onNameChange}
        placeholder={formatGitBranchText(language, 'newName')}
        accessibilityLabel={formatGitBranchText(language, 'newName')}
        editable={!busy}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        onSubmitEditing={disabled ? undefined : onCreate}
        style={styles.field}
      />
      <PillButton
        tall
        variant="strong"
        label={formatGitBranchText(language, 'createShort')}
        accessibilityLabel={formatGitBranchText(language, 'create')}
        busy={busy}
        disabled={disabled}
        onPress={onCreate}
      />
    </View>
  )
}

interface BranchRowProps {
  branch: BranchRecord
  disabled: boolean
  onPress: () => void
}

/**
 * The current branch can't be pressed, since switching to it would change nothing. A record
 * without the current flag counts as not current.
 */
function BranchRow({ branch: { name, current = false, isDefault }, disabled, onPress }: BranchRowProps) {
  const styles = useStyles()
  const language = useLanguage()
  const { accent, ink } = useColors()
  // Only the default branch has a value. The row and the visible caption each take their part of
  // the result, which ties the caption's text to the row for screen readers.
  const accessibility = useAccessibilityValue(
    isDefault ? formatGitBranchText(language, 'default') : undefined,
  )
  return (
    <RowButton
      role="radio"
      aria-checked={current}
      aria-label={name}
      {...accessibility.rowProps}
      disabled={disabled || current}
      onPress={onPress}
      style={styles.branch}
    >
      <Icon name="branch" size={sizes.icon} color={current ? accent : ink} />
      <AppText variant={current ? 'uiMedium' : 'ui'} tone="ink" numberOfLines={1} style={{ flex: 1 }}>
        {name}
      </AppText>
      {isDefault && (
        <AppText {...accessibility.valueProps} variant="caption" tone="inkSecondary">
          {formatGitBranchText(language, 'default')}
        </AppText>
      )}
      {current && <Icon name="check" size={sizes.icon} color={accent} />}
    </RowButton>
  )
}

/**
 * The field takes the width that the button leaves. With a minimum width of 0 it can shrink below
 * the width of its text, so a long name doesn't push the button out of the row.
 */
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
