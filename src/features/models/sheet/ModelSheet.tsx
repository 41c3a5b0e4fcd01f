// A sheet with the settings of a chat's agent: model, effort, access mode and account. For a chat that hasn't started
// yet, the choices also become the defaults for later chats.
import { useState } from 'react'
import { useT } from '@/i18n'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { type ModelPickerPanelId, PICKER_PANEL_TITLES } from '../panels/modelPickerPanels'
import { ModelSheetBody } from './ModelSheetBody'

interface ModelSheetProps {
  projectId: string
  /** The chat whose model is chosen. Missing for the project's next new chat. */
  sessionId?: string
  /** If missing, the content fills the surrounding page instead of opening as a sheet. */
  open?: boolean
  onClose?: () => void
  /** Called after the user has chosen a model. Default: `onClose`. */
  onChosen?: () => void
}

const noop = () => {}

export function ModelSheet({ projectId, sessionId, open, onClose = noop, onChosen }: ModelSheetProps) {
  const t = useT()
  const [panel, setPanel] = useState<ModelPickerPanelId>('main')
  const [query, setQuery] = useState('')
  // Reset the content when the sheet opens, not when it closes. Otherwise its height would change during the closing
  // animation.
  const [wasOpen, setWasOpen] = useState(open)
  if (wasOpen !== open) {
    setWasOpen(open)
    if (open) {
      setPanel('main')
      setQuery('')
    }
  }

  const chat = { projectId, sessionId, onChosen: onChosen ?? onClose }
  const state = { panel, setPanel, query, setQuery }
  if (open === undefined) {
    return (
      <KeyboardAvoid style={{ flex: 1 }}>
        <ModelSheetBody active embedded {...chat} {...state} />
      </KeyboardAvoid>
    )
  }
  const isMain = panel === 'main'
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t(PICKER_PANEL_TITLES[panel])}
      headerLeft={<BackOrCloseButton back={!isMain} onPress={isMain ? onClose : () => setPanel('main')} />}
      maxHeight="84%"
      testID="model-sheet"
    >
      <ModelSheetBody active={open} {...chat} {...state} />
    </BottomSheet>
  )
}
