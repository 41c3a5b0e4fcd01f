// The computer's screen, or an agent's browser, with everything that operates it.
import { useRef, useState, useSyncExternalStore } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useBackButtonHandler } from '@/features/shell/useBackButtonHandler'
import { useT } from '@/i18n'
import { normToRemotePoint, type RemotePoint } from '@/tarn/remote/control/geometry'
import type { RemoteViewMode } from '@/tarn/remote/session/remoteView'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import { radii, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { isLandscape } from '@/ui/windowShape'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import type { AnnotatedScreenshot } from '../stage/AnnotateOverlay'
import type { RemotePointerMode } from '../stage/remoteScreenGestures'
import { TouchCanvas, useStageGestures } from '../stage/TouchCanvas'
import { MoreControlsSheet } from './MoreControlsSheet'
import { RemoteControlBar } from './RemoteControlBar'
import { RemoteJavaScriptDialog } from './RemoteJavaScriptDialog'
import { REMOTE_KEYBOARD_BAR_HEIGHT, RemoteKeyboardBar } from './RemoteKeyboardBar'
import { RemoteScreenHeader } from './RemoteScreenHeader'
import { RemoteScreenPlaceholder } from './RemoteScreenPlaceholder'
import { TabOrWindowPickerSheet } from './TabOrWindowPickerSheet'

interface RemoteScreenViewProps {
  mode: RemoteViewMode
  session: RemoteSessionControls
  onClose: () => void
  /** False when it could not be handed on: it stays where it can be changed. */
  onAnnotated: (annotated: AnnotatedScreenshot) => boolean
}

type OpenPanel = 'keyboard' | 'annotating' | 'more' | 'picker' | null

export function RemoteScreenView({ mode, session, onClose, onAnnotated }: RemoteScreenViewProps) {
  const t = useT()
  const isPortrait = !isLandscape(useWindowDimensions())
  const { top } = useSafeAreaInsets()
  const [pointerMode, setPointerMode] = useState<RemotePointerMode>('touch')
  const [open, setOpen] = useState<OpenPanel>(null)
  const close = () => setOpen(null)
  const { frames, remoteSize, leaseState, toast, warningText } = session
  const hasFrame = useSyncExternalStore(frames.subscribe, () => frames.snapshot() !== null)
  const isBrowser = mode === 'browser'
  const isControlling = leaseState.mode === 'controlling'
  // Whatever ended control, nothing can be typed any more.
  if (open === 'keyboard' && !isControlling) close()

  useBackButtonHandler(open === 'keyboard' || open === 'annotating', close)

  /** Where the menu's right click acts. Nothing is drawn of it. */
  const lastPointRef = useRef<RemotePoint | null>(null)
  const annotating = open === 'annotating'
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
    setOpen('picker')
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
      {/* What is being typed has to be seen: the picture makes room for both keyboards. */}
      <KeyboardAvoid behavior="padding" enabled={open === 'keyboard'} style={styles.stage}>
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
        {open === 'keyboard' && <View style={styles.room} />}
      </KeyboardAvoid>
      {/* Below the controls: only who has taken over can answer it. It waits for whoever marks the picture. */}
      {session.dialog && !annotating && (
        // What is being typed for one question is no answer to the next.
        <RemoteJavaScriptDialog
          key={session.dialog.id}
          session={session}
          dialog={session.dialog}
          isPortrait={isPortrait}
        />
      )}
      {open !== 'annotating' && open !== 'keyboard' && (
        <RemoteControlBar
          session={session}
          pointerMode={pointerMode}
          isPortrait={isPortrait}
          canAnnotate={hasFrame}
          onOpenKeyboard={() => {
            session.resetLiveInput()
            setOpen('keyboard')
          }}
          onSwitchPointerMode={switchPointerMode}
          onOpenMenu={() => setOpen('more')}
          onAnnotate={() => setOpen('annotating')}
        />
      )}
      {open === 'keyboard' && <RemoteKeyboardBar session={session} onClose={close} />}
      {/* Nothing lies over the way out and the stop. */}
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
      <MoreControlsSheet
        open={open === 'more'}
        onClose={close}
        mode={mode}
        session={session}
        stage={stage}
        canAnnotate={hasFrame}
        onRightClick={() =>
          session.canvasHandlers.onRightClick({
            point: lastPointRef.current ?? normToRemotePoint(0.5, 0.5, remoteSize),
            sentAtMs: Date.now(),
          })
        }
        onAnnotate={() => setOpen('annotating')}
        onStop={stopAgents}
      />
      <TabOrWindowPickerSheet
        open={open === 'picker'}
        onClose={close}
        title={isBrowser ? t('Tabs') : t('Windows')}
        options={session.pickerOptions}
        // What was zoomed in on is no place in another picture.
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
    // Centred by itself, a long one would stand at the right edge in Safari.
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
