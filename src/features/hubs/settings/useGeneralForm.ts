// The form of a hub's general settings, for as long as its screen is there.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { keptValue, ownField } from '@/features/sessions/keptFields'
import { t } from '@/i18n'
import type { HubChanges } from '@/tarn/methods/projectHubs'
import { optional, record, text } from '@/tarn/shapes/shapes'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useStableCallback } from '@/ui/useStableCallback'
import { GeneralForm, type Touched } from './generalForm'
import type { ProjectSettingsData } from './settingsData'

const typedShape = record({ name: optional(text), goal: optional(text) })

export interface General {
  /** Lies over what the computer says. */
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
    const send = async (changes: HubChanges) => {
      if (changes.name === '') {
        tell(t('Project name required'), t('Enter a name before saving.'))
        return false
      }
      try {
        await command('projectHubs.configure', { hubId, ...changes })
      } catch (failure) {
        reportFailure(t('Couldn’t save project settings'), failure)
        return false
      }
      haptics.success()
      await updated()
      return true
    }
    const typed = keptValue(key, typedShape)
    return new GeneralForm(send, typed.read() ?? {}, now =>
      typed.write(Object.keys(now).length > 0 ? now : null),
    )
  }, [command, hubId, updated, key])
  const { touched, isSaving } = useSyncExternalStore(form.subscribe, form.snapshot, form.snapshot)
  useEffect(() => {
    if (!isOpen) form.close()
  }, [isOpen, form])
  const type = (fields: Touched) => form.touch(fields, known ?? {})
  const save = () => void form.save()
  return {
    touched,
    isSaving,
    type,
    save,
    choose(fields) {
      type(fields)
      void form.save({ all: false })
    },
  }
}
