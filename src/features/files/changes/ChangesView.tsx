// Shows the changes in a git folder: the branch, staged and other changed files, and a button for the next step.
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import type { PolledQueryResult } from '@/features/connection/usePolledQuery'
import { PageBottomBlur, useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import type { ProjectOrWorktree, WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { BranchBar } from './BranchBar'
import { CommitSheet } from './CommitSheet'
import { FileChange } from './FileChange'
import { type NextGitStep, nextGitStep } from './nextGitStep'
import { Section } from './Section'
import { useProjectGit } from './useProjectGit'
import { isFullyStaged, useStaging } from './useStaging'

/**
 * Turns the polled changes of one folder into two lists of rows, staged and not, with a docked
 * button for the next git step. Polled files pass through the staging hook first, and the rows,
 * counts and commit sheet all read the list it returns instead of the raw query data. Opening a
 * diff records the file as it was then, and that record goes to the commit sheet. After a branch
 * change or a change made in the sheet, `reload` clears the record and refreshes both data
 * sources.
 */
const NO_FILES: WorkingTreeFile[] = []
const NO_VIEWED_FILES: ReadonlyMap<string, WorkingTreeFile> = new Map()
/**
 * Shared by the button, the blur behind it and the bottom padding of the list. The last row can
 * scroll clear of the button only while all three use the same height.
 */
const ACTION_HEIGHT = 50

interface ChangesViewProps {
  folder: ProjectOrWorktree
  changes: PolledQueryResult<'project.changes'>
}

export function ChangesView({ folder, changes }: ChangesViewProps) {
  const t = useT()
  const { pageTop, dockBottom, bareBottom } = useSessionInsets()
  const { data } = changes
  const error = changes.error && plainFailure(changes.error)
  const git = useProjectGit(folder)
  // The second argument is true while the computer is disconnected or the latest poll has failed.
  // `runAfterStaging` replaces `git.run` in the object passed to the commit sheet, while the
  // branch bar gets `git` unchanged.
  const { files, getRows, busy, stage, stageAll, runAfterStaging } = useStaging(
    data?.files ?? NO_FILES,
    !useIsComputerConnected() || changes.error !== null,
    git.run,
    changes.refresh,
  )
  const [isCommitSheetOpen, setCommitSheetOpen] = useState(false)
  /** The files whose diffs the user has opened, as they were at that moment. */
  const [viewedFiles, setViewedFiles] = useState(NO_VIEWED_FILES)
  const [fullyStagedRows, otherRows] = [getRows(true), getRows(false)]
  // Includes files that were changed again after staging. The commit then contains their staged version.
  const stagedFiles = files.filter(file => file.staged)
  // Don't suggest a next step before the changes have loaded.
  const step = data && nextGitStep(files.length, stagedFiles.length, git.data)
  // Forgets the opened files because they describe the state before the change. The returned
  // promise settles after both refreshes succeed, or as soon as one fails.
  const reload = () => {
    setViewedFiles(NO_VIEWED_FILES)
    return Promise.all([changes.refresh(), git.refresh()])
  }

  // Tapping a partly staged file stages the rest of it, because only a fully staged file is
  // toggled off. `onOpen` copies the map so that React sees a new state value; opening the same
  // file again replaces its entry with the current version.
  const renderRows = (list: readonly WorkingTreeFile[]) =>
    list.map(file => (
      <FileChange
        key={file.relative}
        file={file}
        onToggle={() => stage(file, !isFullyStaged(file))}
        onOpen={() => setViewedFiles(new Map([...viewedFiles, [file.relative, file]]))}
      />
    ))
  // Without data, an error shows the retry notice and no error shows an empty section that is
  // loading. With data but no files, the section shows a count of 0, plus the error as a note if a
  // later poll failed. `step` is empty until data arrives, so the dock and its extra padding
  // appear together. The commit sheet also waits for data, and its draft scope joins project and
  // worktree, giving each folder its own key.
  return (
    <View style={{ flex: 1 }}>
      <ScrollView
        contentContainerStyle={{
          gap: space.xl,
          paddingTop: pageTop + space.xxl,
          paddingBottom: step ? dockBottom + ACTION_HEIGHT + space.xl : bareBottom,
          ...SETTINGS_PAGE_COLUMN_STYLE,
        }}
      >
        {git.data && <BranchBar folder={folder} status={git.data} git={git} onBranchChanged={reload} />}
        {fullyStagedRows.length > 0 && (
          <Section
            title={t('Staged Changes')}
            count={fullyStagedRows.length}
            action={{ icon: 'minus', label: t('Unstage All'), onPress: () => stageAll(false) }}
          >
            {renderRows(fullyStagedRows)}
          </Section>
        )}
        {otherRows.length > 0 && (
          <Section
            title={t('Changes')}
            count={otherRows.length}
            action={{ icon: 'add', label: t('Stage All'), onPress: () => stageAll(true) }}
          >
            {renderRows(otherRows)}
          </Section>
        )}
        {!data && error && <MissingContentNotice reason={error} onRetry={reload} />}
        {files.length === 0 && (data || !error) && (
          <View>
            <Section title={t('Changes')} count={0} loading={!data} />
            {error && <SettingsNote>{error}</SettingsNote>}
          </View>
        )}
      </ScrollView>
      {step ? (
        <NextStepButton
          step={step}
          busy={busy}
          onPress={() => (step.stagesAll ? stageAll(true) : setCommitSheetOpen(true))}
        />
      ) : (
        <PageBottomBlur />
      )}
      {data && (
        <CommitSheet
          open={isCommitSheetOpen}
          onClose={() => setCommitSheetOpen(false)}
          draftScope={`${folder.projectId}:${folder.worktreePath ?? ''}`}
          git={{ ...git, run: runAfterStaging }}
          staged={stagedFiles}
          changed={files}
          viewedFiles={viewedFiles}
          onChanged={reload}
        />
      )}
    </View>
  )
}

interface NextStepButtonProps {
  step: NextGitStep
  busy: boolean
  onPress: () => void
}

/**
 * Keeps its label while busy and swaps only the icon for a spinner. The blur is as tall as the
 * dock offset, the button and the extra space together, which matches the padding of the list
 * without a gap below it.
 */
function NextStepButton({ step: { icon, label }, busy, onPress }: NextStepButtonProps) {
  const { paper, ink } = useColors()
  const { dockBottom } = useSessionInsets()
  return (
    <>
      <GradualBlur edge="bottom" height={dockBottom + ACTION_HEIGHT + space.xl} color={paper} />
      <View style={[styles.dock, { bottom: dockBottom }]}>
        <LiquidView
          accessibilityLabel={label}
          disabled={busy}
          onPress={onPress}
          innerStyle={{ height: ACTION_HEIGHT, gap: space.md, paddingHorizontal: space.xxl }}
        >
          {busy ? <ActivityIndicator size="small" color={ink} /> : <Icon name={icon} color={ink} />}
          <AppText variant="uiMedium" tone="ink">
            {label}
          </AppText>
        </LiquidView>
      </View>
    </>
  )
}

/**
 * The dock spans the full width to center the button, so `box-none` is needed to let touches on
 * either side of it reach the list.
 */
const styles = StyleSheet.create({
  dock: { position: 'absolute', right: 0, left: 0, alignItems: 'center', pointerEvents: 'box-none' },
})
