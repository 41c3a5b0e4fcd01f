// The form on the "General" tab of a hub's settings, with all changes that aren't saved yet.
import { useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { EditableFormStore } from '@/features/sessions/editableFormStore'
import { createDraftStore, currentComputerFieldDraftKey } from '@/features/sessions/fieldDrafts'
import { editsShape, useEditableForm } from '@/features/sessions/useEditableForm'
import { type TextKey, t } from '@/i18n'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import type { HubSettingsChanges } from '@/tarn/methods/projectHubMethods'
import { firstChars } from '@/tarn/tools/payloadValues'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ProjectSettingsData } from './toProjectSettingsData'

export interface HubGeneralSettings extends Required<Omit<HubSettingsChanges, 'modelSelection' | 'goal'>> {
  goal: string
}
type GeneralEdits = Partial<HubGeneralSettings>

export const MAX_HUB_GOAL_LENGTH = 8000

const TEXT_FIELD_TITLES = new Map<keyof HubGeneralSettings, TextKey>([
  ['name', 'Project name'],
  ['goal', 'Project goal'],
])

const draftShape = editsShape('name', 'goal')

export interface HubGeneralSettingsForm {
  /** Values to show in the form instead of those on the computer. */
  shown: GeneralEdits
  /** Changes that aren't saved yet. */
  touched: GeneralEdits
  isSaving: boolean
  edit: (fields: GeneralEdits) => void
  /** Saves all changes. */
  save: () => void
  /** For controls that save at once, such as switches. */
  editAndSave: (fields: GeneralEdits) => void
}

/** `savedSettings` has the settings on the computer, or is null while they are unknown. */
export function useHubGeneralSettingsForm(
  isOpen: boolean,
  savedSettings: ProjectSettingsData | null,
  onUpdated: () => Promise<void>,
): HubGeneralSettingsForm {
  const hubId = savedSettings?.hubId ?? ''
  const { command } = useConnection()
  const refreshHub = useStableCallback(onUpdated)
  const key = currentComputerFieldDraftKey(`hub:${hubId}`)
  const formStore = useMemo(() => {
    const send = async ({ name, goal, ...otherChanges }: GeneralEdits, seenSettings: GeneralEdits) => {
      if (name !== undefined && !name.trim()) {
        tell(t('Project name required'), t('Enter a name before saving.'))
        return false
      }
      const textChanges = {
        ...(name !== undefined && { name: name.trim() }),
        ...(goal !== undefined && {
          goal: { text: firstChars(goal, MAX_HUB_GOAL_LENGTH), seen: seenSettings.goal },
        }),
      }
      try {
        await command('projectHubs.configure', { hubId, ...otherChanges, ...textChanges })
      } catch (failure) {
        // If the computer refuses the changes, the goal may have changed there. Load it, so that the user can choose
        // which one to keep.
        if (deliveryStatus(failure) === 'refused') await refreshHub()
        reportFailure(t('Couldn’t save project settings'), failure)
        return false
      }
      haptics.success()
      await refreshHub()
      return true
    }
    return new EditableFormStore<HubGeneralSettings>({
      send,
      textFields: [...TEXT_FIELD_TITLES.keys()],
      draft: createDraftStore(key, draftShape),
    })
  }, [command, hubId, refreshHub, key])
  const { touched, shown, isSaving, save } = useEditableForm(formStore, {
    isOpen,
    savedValues: savedSettings,
    titles: TEXT_FIELD_TITLES,
  })
  return {
    touched,
    shown,
    isSaving,
    edit: formStore.edit,
    save,
    editAndSave(fields) {
      formStore.edit(fields)
      void formStore.save({ all: false })
    },
  }
}
