// The sheet in which the agent work of a chat is set up: which agent and model, how hard it thinks, what it may do,
// who pays. For a chat that is about to start, its choices are also what later chats start with.
import { useState } from 'react'
import { useT } from '@/i18n'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { type ModelPickerPanelId, PICKER_PANEL_TITLES } from '../panels/modelPickerPanels'
import { ModelSheetBody } from './ModelSheetBody'

interface ModelSheetProps {
  projectId: string
  /** Absent for the project's next new chat. */
  sessionId?: string
  /** Without it the content fills the page around it. */
  open?: boolean
  onClose?: () => void
  /** After a model was chosen; `onClose` unless given. */
  onChosen?: () => void
}

const noop = () => {}

export function ModelSheet({ projectId, sessionId, open, onClose = noop, onChosen }: ModelSheetProps) {
  const t = useT()
  const [panel, setPanel] = useState<ModelPickerPanelId>('main')
  const [query, setQuery] = useState('')
  // It begins afresh when it opens: a sheet that is leaving keeps its height.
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
