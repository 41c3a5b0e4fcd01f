// Collapsible section with a task's project or Tarnbot, model, permissions and memory.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { useState } from 'react'
import { View } from 'react-native'
import { useModelName } from '@/features/models/useModelName'
import { permissionModeWords } from '@/features/sessions/choice/agentAccessModes'
import { useLanguage, useT } from '@/i18n'
import type { TaskTarget } from '@/tarn/methods/automationMethods'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { formatTaskPageText, taskTargetKindLabel, toPermissionMode, toSingleLine } from './taskTexts'

/**
 * Shows a single row that expands into the details of how a task runs. All values come from the
 * parent, and tapping the memory row goes back to it through a callback; just the expanded state
 * is kept here. The labels and the permission mode go through the helpers in `taskTexts`, so an
 * unknown mode is shown as full access.
 */
interface TaskRunSettingsProps {
  task: AutomationTask
  /**
   * While this is undefined, the row stays, with a dash as its value and the label for a project.
   */
  target: TaskTarget | undefined
  /**
   * An empty string leaves out the memory row, so `onOpenMemory` can't be called then.
   */
  memory: string
  onOpenMemory: () => void
}

export function TaskRunSettings({ task, target, memory, onOpenMemory }: TaskRunSettingsProps) {
  const t = useT()
  const language = useLanguage()
  const [open, setOpen] = useState(false)
  // A task without a count shows 0. With 3 runs and a limit of 10 the row reads "3 of 10"; if the
  // limit is missing or 0, it is just "3".
  const { iterationCount = 0, maxIterations, runtimeMode } = task
  // Called even while the section is collapsed, because React needs the same hooks in the same
  // order on every render.
  const model = useModelName(task.modelSelection)
  return (
    <>
      <View style={{ marginTop: space.xxl }}>
        <SettingsCard>
          <SettingsRow
            label={t('Advanced settings')}
            value={formatTaskPageText(language, open ? 'hide' : 'show')}
            showChevron={false}
            onPress={() => {
              haptics.selection()
              setOpen(!open)
            }}
          />
        </SettingsCard>
      </View>
      {open && (
        <>
          <SettingsHeading>{t('How it runs')}</SettingsHeading>
          <SettingsCard inset={space.xl}>
            <SettingsRow
              label={taskTargetKindLabel(target?.kind, formatTaskPageText(language, 'assistant'))}
              value={target?.name ?? '—'}
            />
            <SettingsRow label={t('Model')} value={model} />
            <SettingsRow
              label={t('Permissions')}
              value={permissionModeWords(toPermissionMode(runtimeMode), language).label}
            />
            <SettingsRow
              label={t('Runs so far')}
              value={
                maxIterations
                  ? t('{count} of {limit}', { count: iterationCount, limit: maxIterations })
                  : String(iterationCount)
              }
            />
            {memory ? (
              <SettingsRow
                label={formatTaskPageText(language, 'memory')}
                value={toSingleLine(memory)}
                onPress={onOpenMemory}
              />
            ) : null}
          </SettingsCard>
        </>
      )}
    </>
  )
}
