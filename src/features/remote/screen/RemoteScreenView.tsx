// Shows the computer's screen or an agent's browser, with all controls to operate it.
import { useRef, useState, useSyncExternalStore } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useBackButtonHandler } from '@/features/shell/useBackButtonHandler'
import { useT } from '@/i18n'
import { normToRemotePoint, type RemotePoint } from '@/tarn/remote/control/remoteScreenGeometry'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import { radii, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { isLandscape } from '@/ui/windowShape'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import type { AnnotatedScreenshot } from '../stage/AnnotateOverlay'
import type { RemotePointerMode } from '../stage/remoteScreenGestures'
import { TouchCanvas, useStageGestures } from '../stage/TouchCanvas'
import { RemoteControlBar } from './RemoteControlBar'
import { RemoteJavaScriptDialog } from './RemoteJavaScriptDialog'
import { REMOTE_KEYBOARD_BAR_HEIGHT, RemoteKeyboardBar } from './RemoteKeyboardBar'
import { RemoteScreenActionsSheet } from './RemoteScreenActionsSheet'
import { RemoteScreenHeader } from './RemoteScreenHeader'
import { RemoteScreenPlaceholder } from './RemoteScreenPlaceholder'
import { TabOrWindowPickerSheet } from './TabOrWindowPickerSheet'

interface RemoteScreenViewProps {
  mode: RemoteScreenMode
  session: RemoteSessionControls
  onClose: () => void
  /** Returns false if the annotated picture couldn't be added to a chat. The user can then still change it. */
  onAnnotated: (annotated: AnnotatedScreenshot) => boolean
}

type OpenPanel = 'keyboard' | 'annotating' | 'more' | 'picker' | null

export function RemoteScreenView({ mode, session, onClose, onAnnotated }: RemoteScreenViewProps) {
  const t = useT()
  const isPortrait = !isLandscape(useWindowDimensions())
  const { top } = useSafeAreaInsets()
  const [pointerMode, setPointerMode] = useState<RemotePointerMode>('touch')
  const [openPanel, setOpenPanel] = useState<OpenPanel>(null)
  const close = () => setOpenPanel(null)
  const { frames, remoteSize, leaseState, toast, warningText } = session
  const hasFrame = useSyncExternalStore(frames.subscribe, () => frames.snapshot() !== null)
  const isBrowser = mode === 'browser'
  const isControlling = leaseState.mode === 'controlling'
  // Close the keyboard when the user no longer controls the computer, because typing has no effect any more.
  if (openPanel === 'keyboard' && !isControlling) close()

  useBackButtonHandler(openPanel === 'keyboard' || openPanel === 'annotating', close)

  /** Position of the last touch. Stored in a ref, because a change needs no rendering. */
  const lastPointRef = useRef<RemotePoint | null>(null)
  const annotating = openPanel === 'annotating'
  const stage = useStageGestures({
    remoteSize,
    mode: pointerMode,
    interactive: session.canInteract,
    annotating,
    input: session.canvasHandlers,
    onPointerChange: point => {
      lastPointRef.current = point
    },
    onBlockedTap: () => session.showToast(session.blockedText),
  })

  /** Called for the menu item, which has no position of its own. */
  const rightClick = () => {
    const { cursor } = stage.snapshot()
    const lastTouch = pointerMode === 'touch' ? lastPointRef.current : null
    session.canvasHandlers.onRightClick({
      point: lastTouch ?? normToRemotePoint(cursor.x, cursor.y, remoteSize),
      sentAtMs: Date.now(),
    })
  }
  const switchPointerMode = () => {
    const next = pointerMode === 'touch' ? 'trackpad' : 'touch'
    setPointerMode(next)
    session.showToast(
      next === 'touch'
        ? t('Touch mode: tap to click, press and hold to right-click')
        : t('Trackpad mode: slide to move cursor, tap to click'),
    )
  }
  const openPicker = () => {
    session.refreshWindows()
    setOpenPanel('picker')
  }
  const stopAgents = () => {
    session.emergencyStop()
    close()
  }
  const canStop =
    session.isStopNeeded ||
    session.stop.state === 'stopping' ||
    session.stop.state === 'unconfirmed' ||
    (isBrowser && session.tabs.some(({ loading }) => loading))
  return (
    <View style={styles.screen}>
      {/* Shrink the picture to make room for the phone's keyboard and the row of keys above it, so that the user sees what they type. */}
      <KeyboardAvoid behavior="padding" enabled={openPanel === 'keyboard'} style={styles.stage}>
        <TouchCanvas
          stage={stage}
          frames={frames}
          remoteSize={remoteSize}
          label={isBrowser ? t('Agent browser') : t('Computer screen')}
          showsCursor={pointerMode === 'trackpad'}
          placeholder={
            <RemoteScreenPlaceholder notice={session.emptyNotice} onRetry={session.retryBrowser} />
          }
          annotating={annotating}
          onAnnotated={annotated => {
            const isAccepted = onAnnotated(annotated)
            if (isAccepted) close()
            return isAccepted
          }}
          onAnnotateCancel={close}
        />
        {openPanel === 'keyboard' && <View style={styles.room} />}
      </KeyboardAvoid>
      {/* The controls are drawn on top of the dialog, because the user has to take control before answering it. The dialog is hidden while the user annotates the picture. */}
      {session.dialog && !annotating && (
        // Start with a new component for each dialog, so that text typed for one question isn't submitted for the next.
        <RemoteJavaScriptDialog
          key={session.dialog.id}
          session={session}
          dialog={session.dialog}
          isPortrait={isPortrait}
        />
      )}
      {openPanel !== 'annotating' && openPanel !== 'keyboard' && (
        <RemoteControlBar
          session={session}
          pointerMode={pointerMode}
          isPortrait={isPortrait}
          canAnnotate={hasFrame}
          onOpenKeyboard={() => {
            session.resetLiveInput()
            setOpenPanel('keyboard')
          }}
          onSwitchPointerMode={switchPointerMode}
          onOpenMenu={() => setOpenPanel('more')}
          onAnnotate={() => setOpenPanel('annotating')}
        />
      )}
      {openPanel === 'keyboard' && <RemoteKeyboardBar session={session} onClose={close} />}
      {/* Drawn on top of the controls and the dialog, so that the buttons to leave and to stop are never covered. */}
      <RemoteScreenHeader
        mode={mode}
        session={session}
        canStop={canStop}
        onClose={() => {
          session.handBack()
          onClose()
        }}
        onOpenPicker={annotating ? undefined : openPicker}
        onStop={stopAgents}
      />
      <View style={[styles.notices, { top: top + 64 }]} aria-live="polite">
        {warningText && <Notice text={warningText} isWarning />}
        {toast && <Notice text={toast} />}
      </View>
      <RemoteScreenActionsSheet
        open={openPanel === 'more'}
        onClose={close}
        mode={mode}
        session={session}
        stage={stage}
        canAnnotate={hasFrame}
        onRightClick={rightClick}
        onAnnotate={() => setOpenPanel('annotating')}
        onStop={stopAgents}
      />
      <TabOrWindowPickerSheet
        open={openPanel === 'picker'}
        onClose={close}
        title={isBrowser ? t('Tabs') : t('Windows')}
        options={session.pickerOptions}
        // Reset the zoom: the zoomed area has no meaning in the picture of another tab or window.
        onSelectionChange={stage.resetView}
        onStop={canStop ? stopAgents : undefined}
      />
    </View>
  )
}

function Notice({ text, isWarning = false }: { text: string; isWarning?: boolean }) {
  return (
    <View style={[styles.notice, isWarning && styles.grave]}>
      <AppText variant="secondary" style={styles.words}>
        {text}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: VIEWER_COLORS.background },
  stage: { flex: 1 },
  room: { height: REMOTE_KEYBOARD_BAR_HEIGHT },
  notices: {
    position: 'absolute',
    // Full width with centered content: a long notice that is centered by itself appears at the right edge in Safari.
    left: 0,
    right: 0,
    alignItems: 'center',
    gap: space.md,
    pointerEvents: 'none',
  },
  notice: {
    maxWidth: '88%',
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.card,
    backgroundColor: 'rgba(60, 60, 60, 0.92)',
  },
  grave: { backgroundColor: 'rgba(168, 32, 28, 0.96)' },
  words: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
