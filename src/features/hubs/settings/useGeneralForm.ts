// What the user changes of a hub's name, look and ways, for as long as its screen is there.
import { useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { EditedForm } from '@/features/sessions/editedForm'
import { keptValue, ownField } from '@/features/sessions/keptFields'
import { editsShape, useEditedForm } from '@/features/sessions/useEditedForm'
import { type TextKey, t } from '@/i18n'
import { deliveryAfter } from '@/tarn/link/failures'
import type { HubChanges } from '@/tarn/methods/projectHubs'
import { headOf } from '@/tarn/tools/payload'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ProjectSettingsData } from './settingsData'

export interface GeneralSettings extends Required<Omit<HubChanges, 'modelSelection' | 'goal'>> {
  goal: string
}
type Touched = Partial<GeneralSettings>

export const GOAL_MAX = 8000

const TYPED = new Map<keyof GeneralSettings, TextKey>([
  ['name', 'Project name'],
  ['goal', 'Project goal'],
])

const KEPT = editsShape('name', 'goal')

export interface General {
  /** Lies over what the computer says. */
  shown: Touched
  /** What of it isn't saved. */
  touched: Touched
  isSaving: boolean
  type: (fields: Touched) => void
  /** With everything else that was touched. */
  save: () => void
  /** For what needs no button. */
  choose: (fields: Touched) => void
}

/** `known` is what the computer says, if anything is known of the hub. */
export function useGeneralForm(
  isOpen: boolean,
  known: ProjectSettingsData | null,
  onUpdated: () => Promise<void>,
): General {
  const hubId = known?.hubId ?? ''
  const { command } = useConnection()
  const updated = useStableCallback(onUpdated)
  const key = ownField(`hub:${hubId}`)
  const form = useMemo(() => {
    const send = async ({ name, goal, ...chosen }: Touched, seen: Touched) => {
      if (name !== undefined && !name.trim()) {
        tell(t('Project name required'), t('Enter a name before saving.'))
        return false
      }
      const typed = {
        ...(name !== undefined && { name: name.trim() }),
        ...(goal !== undefined && { goal: { text: headOf(goal, GOAL_MAX), seen: seen.goal } }),
      }
      try {
        await command('projectHubs.configure', { hubId, ...chosen, ...typed })
      } catch (failure) {
        // Another goal shows before the user is asked which one holds.
        if (deliveryAfter(failure) === 'refused') await updated()
        reportFailure(t('Couldn’t save project settings'), failure)
        return false
      }
      haptics.success()
      await updated()
      return true
    }
    return new EditedForm<GeneralSettings>({
      send,
      typed: [...TYPED.keys()],
      kept: keptValue(key, KEPT),
    })
  }, [command, hubId, updated, key])
  const { touched, shown, isSaving, save } = useEditedForm(form, { isOpen, known, titles: TYPED })
  return {
    touched,
    shown,
    isSaving,
    type: form.touch,
    save,
    choose(fields) {
      form.touch(fields)
      void form.save({ all: false })
    },
  }
}
