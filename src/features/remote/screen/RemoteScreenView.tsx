// The computer's screen, or an agent's browser, with everything that operates it.
import { useRef, useState, useSyncExternalStore } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useBackButton } from '@/features/shell/useBackButton'
import { useT } from '@/i18n'
import { normToRemotePoint, type RemotePoint } from '@/tarn/remote/control/geometry'
import type { RemoteMode } from '@/tarn/remote/session/remoteView'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import { radii, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { isLandscape } from '@/ui/windowShape'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import type { AnnotatedFrame } from '../stage/AnnotateOverlay'
import type { PointerMode } from '../stage/stageGestures'
import { TouchCanvas, useStage } from '../stage/TouchCanvas'
import { ControlCapsule } from './ControlCapsule'
import { EmptyStage } from './EmptyStage'
import { KEYBOARD_BAR_HEIGHT, KeyboardBar } from './KeyboardBar'
import { MoreSheet } from './MoreSheet'
import { PageDialog } from './PageDialog'
import { PickerSheet } from './PickerSheet'
import { TopRow } from './TopRow'

interface RemoteScreenViewProps {
  mode: RemoteMode
  session: RemoteSessionValue
  onClose: () => void
  /** False when it could not be handed on: it stays where it can be changed. */
  onAnnotated: (annotated: AnnotatedFrame) => boolean
}

type Open = 'keyboard' | 'annotating' | 'more' | 'picker' | null

export function RemoteScreenView({ mode, session, onClose, onAnnotated }: RemoteScreenViewProps) {
  const t = useT()
  const isUpright = !isLandscape(useWindowDimensions())
  const { top } = useSafeAreaInsets()
  const [pointer, setPointer] = useState<PointerMode>('touch')
  const [open, setOpen] = useState<Open>(null)
  const close = () => setOpen(null)
  const { frames, remoteSize, leaseState, toast, graveNotice } = session
  const hasFrame = useSyncExternalStore(frames.subscribe, () => frames.snapshot() !== null)
  const isBrowser = mode === 'browser'
  const isControlling = leaseState.mode === 'controlling'
  // Whatever ended control, nothing can be typed any more.
  if (open === 'keyboard' && !isControlling) close()

  useBackButton(open === 'keyboard' || open === 'annotating', close)

  /** Where the menu's right click acts. Nothing is drawn of it. */
  const pointed = useRef<RemotePoint | null>(null)
  const annotating = open === 'annotating'
  const stage = useStage({
    remoteSize,
    mode: pointer,
    interactive: session.canInteract,
    annotating,
    input: session.canvasHandlers,
    onPointerChange: point => {
      pointed.current = point
    },
    onBlockedTap: () => session.showToast(session.blockedText),
  })

  const switchPointer = () => {
    const next = pointer === 'touch' ? 'trackpad' : 'touch'
    setPointer(next)
    session.showToast(
      next === 'touch'
        ? t('Touch mode: tap to click, press and hold to right-click')
        : t('Trackpad mode: slide to move cursor, tap to click'),
    )
  }
  const pick = () => {
    session.refreshWindows()
    setOpen('picker')
  }
  const stop = () => {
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
          withCursor={pointer === 'trackpad'}
          placeholder={<EmptyStage notice={session.emptyNotice} onRetry={session.retryBrowser} />}
          annotating={annotating}
          onAnnotated={annotated => {
            const isTaken = onAnnotated(annotated)
            if (isTaken) close()
            return isTaken
          }}
          onAnnotateCancel={close}
        />
        {open === 'keyboard' && <View style={styles.room} />}
      </KeyboardAvoid>
      {/* Below the controls: only who has taken over can answer it. It waits for whoever marks the picture. */}
      {session.dialog && !annotating && (
        // What is being typed for one question is no answer to the next.
        <PageDialog key={session.dialog.id} session={session} dialog={session.dialog} isUpright={isUpright} />
      )}
      {open !== 'annotating' && open !== 'keyboard' && (
        <ControlCapsule
          session={session}
          pointer={pointer}
          isUpright={isUpright}
          canAnnotate={hasFrame}
          onKeyboard={() => {
            session.resetLiveInput()
            setOpen('keyboard')
          }}
          onPointer={switchPointer}
          onMore={() => setOpen('more')}
          onAnnotate={() => setOpen('annotating')}
        />
      )}
      {open === 'keyboard' && <KeyboardBar session={session} onClose={close} />}
      {/* Nothing lies over the way out and the stop. */}
      <TopRow
        mode={mode}
        session={session}
        canStop={canStop}
        onClose={() => {
          session.handBack()
          onClose()
        }}
        onPick={annotating ? undefined : pick}
        onStop={stop}
      />
      <View style={[styles.notices, { top: top + 64 }]} aria-live="polite">
        {graveNotice && <Notice text={graveNotice} isGrave />}
        {toast && <Notice text={toast} />}
      </View>
      <MoreSheet
        open={open === 'more'}
        onClose={close}
        mode={mode}
        session={session}
        stage={stage}
        canAnnotate={hasFrame}
        onRightClick={() =>
          session.canvasHandlers.onRightClick({
            point: pointed.current ?? normToRemotePoint(0.5, 0.5, remoteSize),
            sentAtMs: Date.now(),
          })
        }
        onAnnotate={() => setOpen('annotating')}
        onStop={stop}
      />
      <PickerSheet
        open={open === 'picker'}
        onClose={close}
        title={isBrowser ? t('Tabs') : t('Windows')}
        options={session.pickerOptions}
        // What was zoomed in on is no place in another picture.
        onPick={stage.resetView}
        onStop={canStop ? stop : undefined}
      />
    </View>
  )
}

function Notice({ text, isGrave = false }: { text: string; isGrave?: boolean }) {
  return (
    <View style={[styles.notice, isGrave && styles.grave]}>
      <AppText variant="secondary" style={styles.words}>
        {text}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: VIEWER_COLORS.background },
  stage: { flex: 1 },
  room: { height: KEYBOARD_BAR_HEIGHT },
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
