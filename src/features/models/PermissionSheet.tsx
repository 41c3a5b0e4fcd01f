// A sheet to change what a chat's agent may do without asking.
import { useRef } from 'react'
import type { AccessMode } from '@/features/sessions/choice/agentAccessModes'
import { useT } from '@/i18n'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
import { haptics } from '@/ui/haptics'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { PermissionPicker } from './PermissionPicker'

interface PermissionSheetProps {
  open: boolean
  onClose: () => void
  /** Missing until the current mode is known. */
  value?: RuntimePermissionMode
  /** Not called for the current mode. Resolves to false if the user cancels the warning about full access. */
  onSelect: (mode: RuntimePermissionMode) => Promise<boolean>
}

export function PermissionSheet({ open, onClose, value, onSelect }: PermissionSheetProps) {
  const t = useT()
  const isChoosing = useRef(false)
  const choose = async ({ id }: AccessMode) => {
    if (isChoosing.current) return
    isChoosing.current = true
    if (id === 'full-access' && id !== value) haptics.warning()
    const isChosen = id === value || (await onSelect(id))
    isChoosing.current = false
    if (!isChosen) return
    haptics.selection()
    onClose()
  }
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={t('Permissions')}
      maxHeight="76%"
      testID="permission-bottom-sheet"
    >
      <PermissionPicker value={value} onChoose={mode => void choose(mode)} />
    </ScrollableSheet>
  )
}
