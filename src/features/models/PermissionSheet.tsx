// Changes how much a chat's agent may do without asking.
import { useRef } from 'react'
import { type AccessMode, accessMode, accessSafetyPrompt } from '@/features/sessions/choice/accessModes'
import { useT } from '@/i18n'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { ask } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { PermissionList } from './PermissionList'

interface PermissionSheetProps {
  open: boolean
  onClose: () => void
  /** Absent shows as the most careful mode. */
  value?: RuntimeMode
  /** Not called for the mode that is set. */
  onSelect: (mode: RuntimeMode) => void
}

export function PermissionSheet({ open, onClose, value, onSelect }: PermissionSheetProps) {
  const t = useT()
  const asking = useRef(false)
  const choose = async ({ id }: AccessMode) => {
    if (asking.current) return
    if (id === accessMode(value).id) {
      haptics.selection()
      onClose()
      return
    }
    const question = accessSafetyPrompt(id)
    if (question) {
      asking.current = true
      haptics.warning()
      const confirmed = await ask(question)
      asking.current = false
      if (!confirmed) return
    }
    haptics.selection()
    onSelect(id)
    onClose()
  }
  return (
    <PageSheet
      open={open}
      onClose={onClose}
      title={t('Permissions')}
      maxHeight="76%"
      testID="permission-bottom-sheet"
    >
      <PermissionList value={value} onChoose={mode => void choose(mode)} />
    </PageSheet>
  )
}
