// The git screen of a folder: what changed, what of it is staged, the branch, and the next step.
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnected } from '@/features/connection/useConnection'
import type { PageReading } from '@/features/connection/useReading'
import { PageBottomBlur, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { WorkingFile, WorkingFolder } from '@/tarn/methods/git'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { BranchBar } from './BranchBar'
import { CommitSheet } from './CommitSheet'
import { FileChange } from './FileChange'
import { type NextStep, nextStep } from './nextStep'
import { Section } from './Section'
import { isStaged, useStaging } from './staging'
import { useProjectGit } from './useProjectGit'

const NO_FILES: WorkingFile[] = []
const NONE: ReadonlyMap<string, WorkingFile> = new Map()
const ACTION_HEIGHT = 50

interface ChangesViewProps {
  folder: WorkingFolder
  changes: PageReading<'project.changes'>
}

export function ChangesView({ folder, changes }: ChangesViewProps) {
  const t = useT()
  const { pageTop, dockBottom, bareBottom } = useSessionInsets()
  const { data } = changes
  const error = changes.error && plainFailure(changes.error)
  const git = useProjectGit(folder)
  const { files, rows, busy, stage, stageAll } = useStaging(
    data?.files ?? NO_FILES,
    !useConnected() || changes.error !== null,
    git.run,
    changes.refresh,
  )
  const [commits, setCommits] = useState(false)
  /** The files whose diffs were opened, as they were then. */
  const [read, setRead] = useState(NONE)
  const [staged, others] = [rows(true), rows(false)]
  // A file that was changed again after it was staged goes into the commit as it was then.
  const inCommit = files.filter(file => file.staged)
  // What is not known yet is not empty: nothing is offered that rests on it.
  const step = data && nextStep(files.length, inCommit.length, git.data)
  const reload = () => {
    setRead(NONE)
    return Promise.all([changes.refresh(), git.refresh()])
  }

  const drawn = (list: readonly WorkingFile[]) =>
    list.map(file => (
      <FileChange
        key={file.relative}
        file={file}
        onToggle={() => stage(file, !isStaged(file))}
        onOpen={() => setRead(new Map([...read, [file.relative, file]]))}
      />
    ))
  return (
    <View style={{ flex: 1 }}>
      <ScrollView
        contentContainerStyle={{
          gap: space.xl,
          paddingTop: pageTop + space.xxl,
          paddingBottom: step ? dockBottom + ACTION_HEIGHT + space.xl : bareBottom,
          ...PAGE_COLUMN,
        }}
      >
        {git.data && <BranchBar folder={folder} status={git.data} git={git} onSwitched={reload} />}
        {staged.length > 0 && (
          <Section
            title={t('Staged Changes')}
            count={staged.length}
            action={{ icon: 'minus', label: t('Unstage All'), onPress: () => stageAll(false) }}
          >
            {drawn(staged)}
          </Section>
        )}
        {others.length > 0 && (
          <Section
            title={t('Changes')}
            count={others.length}
            action={{ icon: 'add', label: t('Stage All'), onPress: () => stageAll(true) }}
          >
            {drawn(others)}
          </Section>
        )}
        {!data && error && <Missing reason={error} onRetry={reload} />}
        {files.length === 0 && (data || !error) && (
          <View>
            <Section title={t('Changes')} count={0} loading={!data} />
            {error && <SettingsNote>{error}</SettingsNote>}
          </View>
        )}
      </ScrollView>
      {step ? (
        <StepButton
          step={step}
          busy={busy}
          onPress={() => (step.stagesAll ? stageAll(true) : setCommits(true))}
        />
      ) : (
        <PageBottomBlur />
      )}
      {data && (
        <CommitSheet
          open={commits}
          onClose={() => setCommits(false)}
          draftScope={`${folder.projectId}:${folder.worktreePath ?? ''}`}
          git={git}
          staged={inCommit}
          changed={files}
          read={read}
          onChanged={reload}
        />
      )}
    </View>
  )
}

interface StepButtonProps {
  step: NextStep
  busy: boolean
  onPress: () => void
}

function StepButton({ step: { icon, label }, busy, onPress }: StepButtonProps) {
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

const styles = StyleSheet.create({
  dock: { position: 'absolute', right: 0, left: 0, alignItems: 'center', pointerEvents: 'box-none' },
})
