// What the bar of controls has no room for.
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import type { RemoteMode } from '@/tarn/remote/session/remoteView'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import { radii, space } from '@/ui/theme/theme'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import { StageButton } from '../stage/StageButton'
import { StageField } from '../stage/StageField'
import { type StageGestures, ZOOMED } from '../stage/stageGestures'
import { EmergencyStopButton } from './EmergencyStopButton'

/**
 * Builds the sheet of further actions from the session, the stage's zoom and the kind of remote
 * view. Rows that don't apply are `false` in the list and are filtered out before the sheet gets
 * them. For a browser, a row of navigation controls is put above the list, with its own draft of
 * the address. The emergency stop sits in the header and goes to the caller through `onStop`.
 */
interface MoreSheetProps {
  open: boolean
  onClose: () => void
  mode: RemoteMode
  session: RemoteSessionValue
  stage: StageGestures
  canAnnotate: boolean
  onRightClick: () => void
  onAnnotate: () => void
  onStop: () => void
}

export function MoreSheet(props: MoreSheetProps) {
  const { open, onClose, mode, session, stage, canAnnotate, onRightClick, onAnnotate, onStop } = props
  const t = useT()
  const isBrowser = mode === 'browser'
  // A browser always offers copying; elsewhere the row waits until the remote clipboard text isn't
  // empty. The zoom is read once per render, without a subscription, and only while the sheet is
  // open, so the reset row reflects the zoom at the last render.
  const rows: (ChoiceItem | false)[] = [
    { icon: 'copy', label: t('Paste to computer'), onPress: session.pastePhoneClipboardToRemote },
    (isBrowser || session.remoteClipboardText !== '') && {
      icon: 'copy',
      label: t('Copy to phone'),
      onPress: session.copyRemoteClipboardToPhone,
    },
    { icon: 'preview', label: t('Right click'), onPress: onRightClick },
    { icon: 'edit', label: t('Send to Tarn'), disabled: !canAnnotate, onPress: onAnnotate },
    open &&
      stage.snapshot().zoom > ZOOMED && { icon: 'refresh', label: t('Reset view'), onPress: stage.resetView },
  ]
  let above: ReactNode = null
  // The key changes from `false` to `true` on opening, which mounts the navigation anew. Without
  // it, the address field would keep its old draft instead of starting from the active tab's URL.
  if (isBrowser) above = <Navigation key={String(open)} session={session} onClose={onClose} />
  return (
    <ChoiceSheet
      open={open}
      onClose={onClose}
      title={t('More')}
      above={above}
      // In sight wherever the list is scrolled to.
      headerRight={<EmergencyStopButton onPress={onStop} />}
      sections={[rows.filter(row => row !== false)]}
    />
  )
}

/** The browser's own navigation leaves alone what is being typed. */
function Navigation({ session, onClose }: { session: RemoteSessionValue; onClose: () => void }) {
  const t = useT()
  // Used only on mounting: a page that loads later doesn't replace the draft.
  const [address, setAddress] = useState(session.activeTab?.url ?? '')
  // Wraps an action so that the sheet closes right after it is called, without waiting for a
  // result.
  const then = (go: () => void) => () => {
    go()
    onClose()
  }
  return (
    <View style={styles.navigation}>
      <StageButton bare icon="back" label={t('Back')} onPress={then(() => session.browserHistory(-1))} />
      <StageButton
        bare
        icon="chevronRight"
        label={t('Forward')}
        onPress={then(() => session.browserHistory(1))}
      />
      <StageButton bare icon="refresh" label={t('Reload')} onPress={then(session.browserReload)} />
      <StageField
        value={address}
        onChangeText={setAddress}
        placeholder={t('Open URL…')}
        aria-label={t('Open URL…')}
        autoCapitalize="none"
        autoCorrect={false}
        inputMode="url"
        returnKeyType="go"
        selectTextOnFocus
        submitBehavior="submit"
        onSubmitEditing={() => {
          // A refused address leaves the sheet open with the text still in the field, ready to be
          // corrected.
          if (session.navigateBrowser(address)) onClose()
        }}
        style={styles.address}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  navigation: { flexDirection: 'row', gap: space.sm },
  address: { flex: 1, borderRadius: radii.pill },
})
