// Shows an artifact of a hub in a sheet over the hub's overview. Buttons in the sheet's header lead to the other
// artifacts.
import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { EmbeddedSpaceItemViewer } from '@/features/space/viewer/SpaceItemViewer'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { useStableCallback } from '@/ui/useStableCallback'
import type { HubArtifact } from './hubArtifacts'

const CONTENT_HEIGHT = 620
const MAX_WINDOW_SHARE = 0.92
const HANDLE_HEIGHT = 20

interface ArtifactSheetProps {
  artifacts: readonly HubArtifact[]
  /** Null while the sheet is closed. */
  openedId: string | null
  coordinatorThreadId: string
  onClose: () => void
  onSavedToSpace: () => void
}

export function ArtifactSheet(props: ArtifactSheetProps) {
  const { artifacts, openedId, coordinatorThreadId, onClose, onSavedToSpace } = props
  const window = useWindowDimensions()
  // Close the sheet when a file or link from it opens as a page, because the sheet would cover that page.
  const close = useStableCallback(onClose)
  useFocusEffect(useCallback(() => close, [close]))
  const opened = artifacts.find(({ id }) => id === openedId)
  return (
    <BottomSheet
      open={openedId !== null}
      onClose={onClose}
      label={opened?.title}
      maxHeight={`${100 * MAX_WINDOW_SHARE}%`}
    >
      {/* Shrinks when the keyboard opens below it. */}
      <View
        style={{
          height: Math.min(CONTENT_HEIGHT, window.height * MAX_WINDOW_SHARE - HANDLE_HEIGHT),
          flexShrink: 1,
        }}
      >
        {openedId !== null && (
          <EmbeddedSpaceItemViewer
            artifacts={artifacts}
            initialId={openedId}
            sourceThreadId={coordinatorThreadId || undefined}
            onClose={onClose}
            onSavedToSpace={onSavedToSpace}
          />
        )}
      </View>
    </BottomSheet>
  )
}
