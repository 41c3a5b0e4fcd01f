// Menu with the actions that have no room in the control bar.
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { radii, space } from '@/ui/theme/theme'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { RemoteScreenOverlayButton } from '../stage/RemoteScreenOverlayButton'
import { RemoteScreenTextInput } from '../stage/RemoteScreenTextInput'
import { MIN_ZOOM_TO_PAN, type RemoteScreenGestures } from '../stage/remoteScreenGestures'
import { EmergencyStopButton } from './EmergencyStopButton'

interface RemoteScreenActionsSheetProps {
  open: boolean
  onClose: () => void
  mode: RemoteScreenMode
  session: RemoteSessionControls
  stage: RemoteScreenGestures
  /**
   * RemoteScreenView passes true once there is a picture. Otherwise the row for annotating stays
   * visible but disabled.
   */
  canAnnotate: boolean
  onRightClick: () => void
  onAnnotate: () => void
  onStop: () => void
}

/**
 * Builds the list of actions again on each render, and adds the browser's navigation above it in
 * browser mode. The sheet stays mounted while closed, so anything that has to start fresh on
 * opening must depend on `open`.
 */
export function RemoteScreenActionsSheet(props: RemoteScreenActionsSheetProps) {
  const { open, onClose, mode, session, stage, canAnnotate, onRightClick, onAnnotate, onStop } = props
  const t = useT()
  const isBrowser = mode === 'browser'
  // A row that doesn't apply is `false` and is filtered out before it reaches ChoiceSheet. Copying
  // to the phone is offered in browser mode without a look at `remoteClipboardText`; in desktop
  // mode it depends on that text. The zoom is read only while the menu is open, and it must be
  // above MIN_ZOOM_TO_PAN: at exactly that value, the row for resetting the view is left out.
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
      stage.snapshot().zoom > MIN_ZOOM_TO_PAN && {
        icon: 'refresh',
        label: t('Reset view'),
        onPress: stage.resetView,
      },
  ]
  let above: ReactNode = null
  // The `key` creates a new component when the menu opens, so that the address field contains the current address.
  if (isBrowser) above = <BrowserNavigation key={String(open)} session={session} onClose={onClose} />
  return (
    <ChoiceSheet
      open={open}
      onClose={onClose}
      title={t('More')}
      above={above}
      // The button is in the header, so that it stays visible while the list scrolls.
      headerRight={<EmergencyStopButton onPress={onStop} />}
      sections={[rows.filter(row => row !== false)]}
    />
  )
}

/**
 * Buttons and the address field of the agent's browser. The text in the address field doesn't change if the browser
 * opens another page while the user is typing.
 */
function BrowserNavigation({ session, onClose }: { session: RemoteSessionControls; onClose: () => void }) {
  const t = useT()
  // The initial value is read only when the component mounts. The parent's `key` changes from
  // "false" to "true" on opening and back on closing, so text that was typed but not submitted is
  // dropped with the old component.
  const [address, setAddress] = useState(session.activeTab?.url ?? '')
  // Wraps a navigation step in a press handler that closes the menu afterwards, so that the user
  // sees the page change. The result isn't checked: the menu closes whatever the step returns,
  // unlike with the address field below.
  const andClose = (navigate: () => void) => () => {
    navigate()
    onClose()
  }
  // The history buttons pass a relative step: -1 goes one page back and 1 goes one page forward.
  return (
    <View style={styles.navigation}>
      <RemoteScreenOverlayButton
        iconOnly
        icon="back"
        label={t('Back')}
        onPress={andClose(() => session.browserHistory(-1))}
      />
      <RemoteScreenOverlayButton
        iconOnly
        icon="chevronRight"
        label={t('Forward')}
        onPress={andClose(() => session.browserHistory(1))}
      />
      <RemoteScreenOverlayButton
        iconOnly
        icon="refresh"
        label={t('Reload')}
        onPress={andClose(session.browserReload)}
      />
      <RemoteScreenTextInput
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
          // Close the menu only if the session accepts the address. Otherwise the menu stays open
          // with the typed text, and `submitBehavior` keeps the field focused, so the user can
          // correct it right away.
          if (session.navigateBrowser(address)) onClose()
        }}
        style={styles.address}
      />
    </View>
  )
}

/**
 * The three buttons keep their own size, and the address field fills the rest of the row.
 */
const styles = StyleSheet.create({
  navigation: { flexDirection: 'row', gap: space.sm },
  address: { flex: 1, borderRadius: radii.pill },
})
